/*
 * Runs the built programs on small sets of five-taxon trees and checks exit status and a piece of
 * the output. The fixture writes the tree files before each test. The parameterized cases then
 * pass through one serial and one threaded program without an alignment, and a last test feeds in
 * a set that must be refused.
 */
#include <string>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"

namespace {

using common::Outcome;
using testing::HasSubstr;

class TreeSetsTest : public common::ProgramTest {
 protected:
  void SetUp() override {
    // The splits ab and de are each in three of the four trees, hence the 75 and 0.75 expected
    // below.
    Write("set.tre", "((a,b),c,(d,e));\n((a,b),d,(c,e));\n((a,c),b,(d,e));\n((a,b),c,(d,e));\n");
    Write("best.tre", "((a:1,b:1):1,c:1,(d:1,e:1):1);\n");
  }
};

struct AnalysisCase {
  std::string name;
  std::vector<std::string> options;
  std::string file, text;
};
class TreeSetAnalysisTest : public TreeSetsTest,
                            public testing::WithParamInterface<AnalysisCase> {};

TEST_P(TreeSetAnalysisTest, NeedsNoAlignment) {
  for (const std::string program : {"tarpanHPC-SSE3", "tarpanHPC-PTHREADS-SSE3"}) {
    // The program's name is also the run name, which keeps the output files of the two programs
    // apart.
    std::vector<std::string> command = {program, "-m", "GTRCAT", "-z", "set.tre", "-n", program};
    if (program != "tarpanHPC-SSE3") command.insert(command.end(), {"-T", "3"});
    command.insert(command.end(), GetParam().options.begin(), GetParam().options.end());
    const Outcome run = Run(command);
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_THAT(Read("Tarpan_" + GetParam().file + "." + program), HasSubstr(GetParam().text));
  }
}
INSTANTIATE_TEST_SUITE_P(
    Analyses, TreeSetAnalysisTest,
    testing::Values(
        AnalysisCase{"Supports", {"-f", "b", "-t", "best.tre"}, "bipartitionsBranchLabels", "[75]"},
        AnalysisCase{"Distances", {"-f", "r"}, "RF-Distances", "1 2: 4 1.000000\n"},
        AnalysisCase{"Comparison",
                     {"-f", "m", "-t", "best.tre"},
                     "bipartitionFrequencies",
                     "0.750000 1.000000\n"},
        AnalysisCase{"Consensus",
                     {"-J", "MRE"},
                     "MajorityRuleExtendedConsensusTree",
                     "(a,b,(c,(d,e):1.0[75]):1.0[75]);\n"},
        AnalysisCase{"RogueTaxa", {"-J", "STRICT_DROP"}, "info", "> ALL dropped taxa: "},
        AnalysisCase{"Bootstopping", {"-I", "autoMR"}, "info", "did not converge after 4 trees"}),
    [](const auto& test) { return test.param.name; });

TEST_F(TreeSetsTest, ABrokenSetIsAFailure) {
  // The second tree lacks e, so it has 4 taxa where the first has 5.
  Write("set.tre", "((a,b),c,(d,e));\n((a,b),c,d);\n");
  const Outcome run =
      Run({"tarpanHPC-SSE3", "-m", "GTRCAT", "-J", "MR", "-z", "set.tre", "-n", "r"});
  EXPECT_EQ(run.status, 255);
  EXPECT_THAT(run.output, HasSubstr("at least one tree with 4 taxa though ... exiting\n"));
}

}  // namespace
