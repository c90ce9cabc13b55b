/*
 * Checks which proposals a model gets, and their names and default settings. Each test starts from
 * a small data set with two partitions, entered as commands, and then inspects the global list of
 * moves. That list is rebuilt by further commands, by SetMoves, or bypassed by calling
 * AllocateMove directly.
 */
#include "kestrel/model/proposal_instances.hpp"

#include <algorithm>
#include <string>

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/move_records.hpp"

namespace kestrel {
namespace {

using testing::Contains;
using testing::Not;

class ProposalInstancesTest : public KestrelTest {
 protected:
  void SetUp() override {
    ASSERT_EQ(Execute(DataBlock({"ape ACGT", "bat ACGA", "cat AGGC"}) +
                      "partition two = 2: 1-2, 3-4;\nset partition=two;\n"),
              NO_ERROR)
        << printed;
  }
  // Copies the names, so the result stays valid when SetMoves clears the list.
  static std::vector<std::string> Names() {
    std::vector<std::string> names;
    for (const auto& move : moves) names.push_back(move->name);
    return names;
  }
};

TEST_F(ProposalInstancesTest, EveryParameterGetsItsKinds) {
  EXPECT_THAT(Names(), Contains("ExtSPR(Tau{all},V{all})"));
  EXPECT_THAT(Names(), Contains("Multiplier(V{all})"));
  EXPECT_THAT(Names(), Not(Contains("rSPR1(Tau{all},V{all})")));
  const auto spr = std::ranges::find_if(
      moves, [](const auto& move) { return move->name == "ExtSPR(Tau{all},V{all})"; });
  // Each chain has its own copy of the settings. The last one is checked to show that the defaults
  // reach all of them.
  ASSERT_EQ((*spr)->chains.size(), 8);
  EXPECT_EQ((*spr)->chains[7].relProposalProb, 5.0);
  EXPECT_EQ((*spr)->chains[7].tuningParam[0], 0.5);

  settings.userLevel = USERLEVEL_DEVELOPER;
  // The user level is only compared while the list is built, so a new level needs this call. It
  // destroys the old moves, and spr must not be used afterwards.
  SetMoves();
  EXPECT_THAT(Names(), Contains("rSPR1(Tau{all},V{all})"));
}

TEST_F(ProposalInstancesTest, LowRatesOfSpeciationAreMultiplied) {
  const auto probability = [](const std::string& name) {
    const auto found = std::ranges::find(moves, name, [](const auto& move) { return move->name; });
    // -1 marks a missing move, which a probability of 0 could not be told from.
    return found == moves.end() ? -1.0 : (*found)->chains[0].relProposalProb;
  };
  ASSERT_EQ(Execute("prset brlenspr=clock:birthdeath clockratepr=fixed(0.01);"), NO_ERROR);
  EXPECT_EQ(probability("Slider(Lambda-mu{all})"), 1.0);
  EXPECT_EQ(probability("Multiplier(Lambda-mu{all})"), 0.0);
  // 2e-9 is below the limit of 1e-5 in SuitLowRates and 0.01 above it, so the two proposals swap
  // their probabilities.
  ASSERT_EQ(Execute("prset clockratepr=fixed(2e-9);"), NO_ERROR);
  EXPECT_EQ(probability("Slider(Lambda-mu{all})"), 0.0);
  EXPECT_EQ(probability("Multiplier(Lambda-mu{all})"), 1.0);
}

TEST_F(ProposalInstancesTest, APartOfTheValuesHasItsOwnName) {
  Param omega;
  omega.name = "Omega{1,2}";
  // The std::string makes the search compare the text of the labels rather than their pointers.
  const auto type = std::ranges::find(moveTypes, std::string("Omega_pi"), &MoveType::valueLabel);
  ASSERT_NE(type, moveTypes.end());
  EXPECT_EQ(AllocateMove(*type, omega)->name, "Dirichlet(Omega_pi{1,2})");
  // Without a brace in the name there is no suffix to carry over.
  omega.name = "Omega";
  EXPECT_EQ(AllocateMove(*type, omega)->name, "Dirichlet(Omega_pi)");
}

}  // namespace
}  // namespace kestrel
