/*
 * Checks the header and the tree lines as exact text, then has the result read back as a NEXUS
 * file. Start runs a data block of four taxa with the commands of the test, and Line puts a given
 * topology into the chain's tree before printing it. That tree stays in place, so later calls of
 * PrintTree in the same test print it again under other settings.
 */
#include "kestrel/samples/tree_lines.hpp"

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/user_trees.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/samples/testing/nexus_reader.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/newick_reader.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

class TreeLinesTest : public KestrelTest {
 protected:
  void Start(const std::string& commands) {
    ASSERT_EQ(
        Execute(DataBlock({"ape ACGACA", "bat-2 ACTAGA", "cat AAGACA", "dog ACGTCA"}) + commands),
        NO_ERROR)
        << printed;
    // Numbers with two decimals and a fixed stamp make the output the same in each run, so whole
    // strings can be compared.
    settings.scientific = NO;
    settings.precision = 2;
    stamp = "0123456789";
  }

  static std::string Line(const Param& param, const char* newick) {
    BinaryTree& tree = GetTree(param, 0, 0);
    EXPECT_EQ(ResetTopology(tree, newick), NO_ERROR);
    // All branches get the same length, so the expected lines differ just in their order and
    // comments.
    InitBrlens(tree, 0.5);
    return PrintTree(param, {0, 0}, 20);
  }
};

TEST_F(TreeLinesTest, UnrootedTrees) {
  Start("");
  const Param& brlens = *PrintedTrees().at(0);
  EXPECT_EQ(TreeFileHeader(brlens),
            "#NEXUS\n[ID: 0123456789]\n[Param: tree]\nbegin trees;\n   translate\n"
            "       1 ape,\n       2 'bat-2',\n       3 cat,\n       4 dog;\n");
  EXPECT_EQ(Line(brlens, "((4,2),3,1)"),
            "   tree gen.20 = [&U] ((4:0.50,2:0.50):0.50,3:0.50,1:0.50);\n");
  // Tips 4 and 2 change places, as 2 is the lower number. Their parent then counts as 2 and
  // already stands before 3.
  chainParams.orderTaxa = YES;
  EXPECT_EQ(PrintTree(brlens, {0, 0}, 20),
            "   tree gen.20 = [&U] ((2:0.50,4:0.50):0.50,3:0.50,1:0.50);\n");
  chainParams.orderTaxa = NO;
  // With the option off again the old order shows, which proves that the ordered printing has put
  // the children back.
  EXPECT_THAT(PrintTree(brlens, {0, 0}, 20), HasSubstr("((4:"));
}

TEST_F(TreeLinesTest, ClockTrees) {
  Start("outgroup cat; prset brlenspr=clock:uniform clockvarpr=igr;");
  const Param& brlens = *PrintedTrees().at(0);
  // A known value for all branches, which the comments behind the lengths must repeat as 0.25.
  std::ranges::fill(GetParamSubVals(*modelSettings[0].igrBranchRatesParam, 0, 0), 0.25);
  chainParams.orderTaxa = YES;
  const std::string branch = ":0.50[&B Igrbranchlens 0.25]";
  // The outgroup cat is tip 3. It goes before 4 within its pair, and the pair then goes before
  // (1,2), although 1 is the lowest number.
  EXPECT_EQ(Line(brlens, "((1,2),(4,3))"), "   tree gen.20[&B Igrbranchlens] = [&R] ((3" + branch +
                                               ",4" + branch + ")" + branch + ",(1" + branch +
                                               ",2" + branch + ")" + branch + ");\n");
  GetTree(brlens, 0, 0).isCalibrated = YES;
  EXPECT_THAT(PrintTree(brlens, {0, 0}, 20), HasSubstr(" = [&R] [&clockrate=1.00] (("));
}

TEST_F(TreeLinesTest, OtherProgramsReadTheFile) {
  Start("prset brlenspr=clock:uniform clockvarpr=cpp;");
  const Param& brlens = *PrintedTrees().at(0);
  GetTree(brlens, 0, 0).isCalibrated = YES;
  // PrintTree leaves the block open, so "end;" has to be added to make a whole file.
  const std::string text = TreeFileHeader(brlens) + Line(brlens, "((4,2),(3,1))") +
                           PrintTree(brlens, {0, 0}, 40) + "end;\n";
  const NexusTrees nexus = ReadNexusTrees(text);
  EXPECT_THAT(nexus.taxa, testing::ElementsAre("ape", "bat-2", "cat", "dog"));
  ASSERT_EQ(nexus.trees.size(), 2);
  EXPECT_EQ(nexus.trees[1].name, "gen.40");
  EXPECT_TRUE(nexus.trees[1].isRooted);

  // The same text also runs as commands of the program itself, which must store both trees as user
  // trees.
  ASSERT_EQ(Execute(text), NO_ERROR) << printed;
  EXPECT_EQ(numUserTrees(), 2);
}

TEST_F(TreeLinesTest, DivisionsThatShareATree) {
  Start(
      "partition thirds = 3: 1-2, 3-4, 5-6; set partition=thirds;\n"
      "unlink brlens=(2) topology=(2);\n"
      "report applyto=(2) tree=topology;");
  const std::vector<const Param*> trees = PrintedTrees();
  ASSERT_EQ(trees.size(), 2);
  EXPECT_THAT(TreeFileHeader(*trees[0]), HasSubstr("[Param: tree{2}]"));
  // Line has set lengths of 0.5, but a report of the topology leaves them out.
  EXPECT_EQ(Line(*trees[0], "((4,2),3,1)"), "   tree gen.20 = [&U] ((4,2),3,1);\n");
  EXPECT_THAT(TreeFileHeader(*trees[1]), HasSubstr("[Param: tree{1,3}]"));
  EXPECT_EQ(TopologyParams().size(), 2);
}

}  // namespace
}  // namespace kestrel
