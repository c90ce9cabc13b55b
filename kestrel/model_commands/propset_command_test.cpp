/*
 * Runs propset commands against the moves of a small clock analysis and checks what each chain's
 * copy of a move holds afterwards, along with the printed messages. SetUp reads the data and the
 * model, which fills the global list of moves; the tests then find moves by name and read their
 * chains. The chains of a move lie run by run: run 1 chain 1, run 1 chain 2, run 2 chain 1, run 2
 * chain 2.
 */
#include <set>

#include <gmock/gmock.h>

#include "common/format.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Two runs of two chains of a clock tree with birth and death.
class PropsetTest : public KestrelTest {
 protected:
  void SetUp() override {
    // Set before the block is read, so that the moves built from it get four chains each; the
    // tests index the chains on that footing.
    chainParams.numRuns = chainParams.numChains = 2;
    ASSERT_EQ(Execute(DataBlock({"a ACGT", "b ACGT", "c ACGT", "d ACGT"}) +
                      "prset brlenspr=clock:birthdeath; lset rates=gamma;"),
              NO_ERROR)
        << printed;
  }
  // Gathers one value from each chain of the moves with exactly this name. An unknown name gives
  // an empty list, which fails the comparison.
  template <class Get>
  static std::vector<KesFlt> OfChains(const std::string& name, Get get) {
    std::vector<KesFlt> values;
    for (const std::unique_ptr<McmcMove>& move : moves) {
      if (move->name != name) continue;
      for (const ChainMove& chain : move->chains) values.push_back(get(chain));
    }
    return values;
  }
  static std::vector<KesFlt> Probabilities(const std::string& name) {
    return OfChains(name, [](const ChainMove& chain) { return chain.relProposalProb; });
  }
};

TEST_F(PropsetTest, SetsTheChainsThatAreNamed) {
  // The settings apply in order, each over the last: 2,2,2,2, then 2,3,2,3 for chain 2 of both
  // runs, then 2,3,4,4 for run 2, then 1000,3,4,4. An empty index means all, and names may be
  // shortened or differ in case.
  ASSERT_EQ(Execute("propset multiplier(alpha)$prob=2 Multiplier(Alpha)$prob(,2)=3\n"
                    "multiplier(al$prob(2,)=4 multiplier(alpha)$prob(1,1)=1000\n"
                    "multiplier(alpha)$targetrate(2,2)=0.7;"),
            NO_ERROR)
      << printed;
  EXPECT_EQ(printed, "   Successfully set proposal parameters\n");
  EXPECT_THAT(Probabilities("Multiplier(Alpha)"), ElementsAre(1000.0, 3.0, 4.0, 4.0));
  EXPECT_THAT(OfChains("Multiplier(Alpha)", [](const ChainMove& move) { return move.targetRate; }),
              ElementsAre(0.25, 0.25, 0.25, 0.7));
}

// As a checkpoint writes it.
TEST_F(PropsetTest, TakesTuningValuesOfEveryProposal) {
  std::string text = "propset\n";
  for (const std::unique_ptr<McmcMove>& move : moves) {
    for (const Tuning& tuning : move->moveType->tuning) {
      text += "\t\t" + move->name + "$" + tuning.abbreviation +
              "(2,1)=" + common::Format("%.15e", tuning.maximum) + "\n";
    }
  }
  ASSERT_EQ(Execute(text + "\t;\n"), NO_ERROR) << printed;
  std::set<std::string> names;
  for (const std::unique_ptr<McmcMove>& move : moves) {
    names.insert(move->name);
    for (int i = 0; i < move->moveType->numTuning(); ++i) {
      const Tuning& tuning = move->moveType->tuning[i];
      // (2,1) is run 2 chain 1, at index 2. Index 1 is run 1 chain 2, which must keep its default.
      EXPECT_EQ(move->chains[2].tuningParam[i], tuning.maximum) << move->name;
      EXPECT_EQ(move->chains[1].tuningParam[i], tuning.defaultValue) << move->name;
    }
  }
  // Names have to be unique, or a setting written under a full name could not be traced to one
  // move.
  EXPECT_EQ(names.size(), moves.size());
  EXPECT_TRUE(names.contains("Slider(Mu/lambda)"));
}

TEST_F(PropsetTest, RefusesWhatItCannotFind) {
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"Nosuch(V)$prob=1", "Could not find move 'nosuch(v)'"},
      {"Multiplier$prob=1", "Several moves matched the abbreviated name 'multiplier'"},
      {"Multiplier(Alpha)$delta=1", "Could not find move parameter to change 'delta'"},
      {"Multiplier(Alpha)$prob(3,1)=1", "Run index is out of range (min=1; max=2)"},
      {"Multiplier(Alpha)$prob(,0)=1", "Chain index is out of range (min=1; max=2)"},
      {"Multiplier(Alpha)$prob=1000.1",
       "The value is out of range (min = 0.000000; max = 1000.000000)"},
      {"Multiplier(Alpha)$targetrate=0.05",
       "The value is out of range (min = 0.100000; max = 0.700000)"}};
  const std::vector<KesFlt> before = Probabilities("Multiplier(Alpha)");
  for (const auto& [setting, message] : cases) {
    EXPECT_EQ(Execute("propset " + setting + ";"), ERROR) << setting;
    EXPECT_THAT(printed, HasSubstr("   " + message + "\n")) << setting;
  }
  // None of the refused settings may have touched a chain, including those with a valid name and a
  // bad index or value.
  EXPECT_EQ(Probabilities("Multiplier(Alpha)"), before);
}

}  // namespace
}  // namespace kestrel
