/*
 * Checks heated chains from the outside through whole runs, and the draw of partners on its own.
 * The fixture loads a tiny alignment with a Jukes-Cantor model, for which the posterior can be
 * integrated directly. A faulty swap would pull the samples of the cold chain away from that
 * integral. The last test reads the printed swap table.
 */
#include "kestrel/mcmc/heat_swaps.hpp"

#include <sstream>

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/moves/testing/tree_integrals.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

const std::vector<std::string> kSequences = {"AACGTA", "AACGTC", "CACGTC", "CACGTA"};

class HeatSwapsTest : public KestrelTest {
 protected:
  HeatSwapsTest() {
    std::vector<std::string> rows;
    for (const std::string& sequence : kSequences) {
      rows.push_back("t" + std::to_string(rows.size()) + " " + sequence);
    }
    // One substitution rate and equal state frequencies match LnJukesCantor, which the expected
    // value is computed with.
    EXPECT_EQ(Execute(DataBlock(rows) + "lset nst=1;\nprset statefreqpr=fixed(equal);"), NO_ERROR);
  }

  // The mean of a column of a parameter file, from its first sample on.
  KesFlt MeanOf(const std::string& file, const std::string& name) const {
    std::istringstream lines(Read(file));
    std::string line;
    std::getline(lines, line);  // the stamp
    std::getline(lines, line);
    std::istringstream names(line);
    int column = 0;
    // Counts the names in front of the wanted one. For names Gen, LnL, TL the column of TL is 2,
    // so the loop below reads three values and keeps the last.
    for (std::string word; names >> word && word != name;) ++column;
    KesFlt sum = 0.0;
    int count = 0;
    for (; std::getline(lines, line); ++count) {
      std::istringstream words(line);
      KesFlt value = 0.0;
      for (int i = 0; i <= column; ++i) words >> value;
      sum += value;
    }
    return sum / count;
  }
};

struct HeatCase {
  std::string name, settings;
};
class ColdChainTest : public HeatSwapsTest, public testing::WithParamInterface<HeatCase> {};

TEST_P(ColdChainTest, KeepsToThePosterior) {
  // The short run only shows that the settings work; 2,000 generations are too few for a
  // comparison of means, which is skipped then.
  const int generations = MoveBench::kOnlyBooks ? 2'000 : 200'000;
  ASSERT_EQ(Execute("mcmcp nruns=1 samplefreq=10 printfreq=100000 filename=hot ngen=" +
                    std::to_string(generations) + " " + GetParam().settings + ";\nmcmc;"),
            NO_ERROR)
      << printed;
  if (MoveBench::kOnlyBooks) return;
  const TreeMoments posterior = IntegrateUnrootedTrees(
      [](const BinaryTree& tree) { return LnJukesCantor(tree, kSequences); });
  // The samples are correlated and finite in number, so the mean tree length may be off by 3
  // percent.
  EXPECT_NEAR(MeanOf("hot.p", "TL"), posterior.treeLength, 0.03 * posterior.treeLength);
}
// Covers heats from the formula, which are 1, 1/3 and 1/5 for temp=2, a list of heats with two
// swaps at a time, and chains whose likelihood changes with a swap because of their site weights.
INSTANTIATE_TEST_SUITE_P(Settings, ColdChainTest,
                         testing::Values(HeatCase{"Heat", "nchains=3 temp=2"},
                                         HeatCase{"ListOfHeats", "nchains=2 temp=(1,0.2) nswaps=2"},
                                         HeatCase{"OtherSiteWeights",
                                                  "nchains=2 temp=0.5 reweight=(40,40)"}),
                         [](const auto& test) { return test.param.name; });

TEST_F(HeatSwapsTest, PartnersAreDrawnEvenly) {
  chainParams.numChains = 3;
  IntegerMatrix counts(6);
  for (int i = 0; i < 60'000; ++i) {
    int a = 0;
    int b = 0;
    // Run 1 with 3 chains has the slots 3 to 5.
    GetSwappers(a, b, 1);
    ++counts[a][b];
  }
  for (int a = 3; a < 6; ++a) {
    // Six ordered pairs share 60,000 draws, so 10,000 are expected for each. The standard
    // deviation is about 91, which puts the limit of 400 beyond four of them. A slot paired with
    // itself must not occur at all.
    for (int b = 3; b < 6; ++b) EXPECT_NEAR(counts[a][b], a == b ? 0 : 10'000, a == b ? 0 : 400);
  }
}

TEST_F(HeatSwapsTest, TheReportCountsSwaps) {
  // At temp=0 both heats are 1, so the log ratio is 0 and every swap is accepted. 100 generations
  // with a swap at each tenth make 10 attempts at a rate of 1.00.
  ASSERT_EQ(Execute("mcmc nruns=1 nchains=2 ngen=100 swapfreq=10 temp=0;"), NO_ERROR);
  EXPECT_THAT(printed, HasSubstr("\n   Chain swap information:\n\n"
                                 "              1     2 \n"
                                 "        --------------\n"
                                 "      1 |        1.00 \n"
                                 "      2 |    10       \n\n"
                                 "   Upper diagonal:"));
  EXPECT_THAT(printed, HasSubstr("     ID -- Heat \n"
                                 "    -----------\n"
                                 "      1 -- 1.00  (cold chain)\n"
                                 "      2 -- 1.00 \n\n"
                                 "   Heat = 1 / (1 + T * (ID - 1))\n"));
  // A single generation with three chains leaves pairs that were not tried, and these have no
  // rate.
  ASSERT_EQ(Execute("mcmc nchains=3 ngen=1 swapfreq=1;"), NO_ERROR);
  EXPECT_THAT(printed, HasSubstr("  NA  "));
}

}  // namespace
}  // namespace kestrel
