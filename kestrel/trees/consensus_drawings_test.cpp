/*
 * Compares drawings of small trees, written as text, with the expected characters. A null file
 * sends them to standard output, where the fixture's Drawn captures them. Together the tests cover
 * support values, cladograms in parts, both kinds of scale and the labels.
 */
#include "kestrel/trees/consensus_drawings.hpp"

#include <gmock/gmock.h>

#include "kestrel/records/taxa.hpp"
#include "kestrel/records/user_trees.hpp"
#include "kestrel/trees/testing/poly_tree_text.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;
using testing::Not;

class ConsensusDrawingsTest : public testing::Test {
 protected:
  // Labels depend on these globals, so names or flags set by one test must not reach the next.
  ~ConsensusDrawingsTest() override {
    taxa = {};
    translateTable = {};
  }

  // Captures only what `draw` prints, so the tree can be built and changed outside.
  template <class Draw>
  static std::string Drawn(Draw draw) {
    testing::internal::CaptureStdout();
    draw();
    return testing::internal::GetCapturedStdout();
  }
};

TEST_F(ConsensusDrawingsTest, CladogramsShowSupport) {
  const PolyTreePtr tree = PolyTreeFrom("((1,(2,3)),4,5)");
  tree->nodes[5].support = 0.666;
  tree->nodes[6].support = 1.0;
  // The labels take 5 columns and a blank, which leaves 30 for the tree. Tips take rows 0, 2, 4, 6
  // and 8, so clade (2,3) stands in row 3, the clade around it in row 2 and the root in row 5.
  EXPECT_EQ(Drawn([&] { ShowConTree(nullptr, *tree, 36, YES); }),
            "             /------------------- 1 (1)\n"
            "             |                         \n"
            "   /---100---+        /---------- 2 (2)\n"
            "   |         \\---67---+                \n"
            "   |                  \\---------- 3 (3)\n"
            "   +                                   \n"
            "   |----------------------------- 4 (4)\n"
            "   |                                   \n"
            "   \\----------------------------- 5 (5)\n");
}

TEST_F(ConsensusDrawingsTest, DeepCladogramsComeInParts) {
  // Four levels fit. The polytomy has a child of each level below its own.
  const PolyTreePtr tree = PolyTreeFrom("(((((1,2),3),4),((5,6),7),(8,9),10),11)");
  // Labels of 7 leave 22 columns, and 22 / 5 gives the limit of 4. The polytomy reaches it, and
  // its clades come out as nodes 16, 15 and 13, the shallowest first. After that the rest fits.
  const std::string drawing = Drawn([&] { ShowConTree(nullptr, *tree, 30, NO); });
  for (int tip = 1; tip <= 11; ++tip) {
    const std::string label = " " + std::to_string(tip) + " (" + std::to_string(tip) + ")";
    const std::size_t at = drawing.find(label);
    EXPECT_NE(at, std::string::npos) << label;
    EXPECT_EQ(drawing.find(label, at + 1), std::string::npos) << label;
  }
  EXPECT_THAT(drawing, HasSubstr("   Subtree rooted at node 15:\n\n"));
  EXPECT_THAT(drawing, HasSubstr("-- (15)"));
  EXPECT_THAT(drawing, HasSubstr("   Root part of tree:\n\n"));
}

TEST_F(ConsensusDrawingsTest, PhylogramsAreToScale) {
  const PolyTreePtr tree = PolyTreeFrom("((1:0.1,2:0.02):0.1,3:0,4:0.05)");
  // Tip 1 is 0.2 from the root and has 20 columns, so a column is 0.01. Tip 3 has no length and
  // shares the root's row, where its label follows the '+'.
  EXPECT_EQ(Drawn([&] { ShowConPhylogram(nullptr, *tree, 27); }),
            "             /---------- 1 (1)\n"
            "   /---------+                \n"
            "   |         \\-- 2 (2)        \n"
            "   |                          \n"
            "   + 3 (3)                    \n"
            "   |                          \n"
            "   \\----- 4 (4)               \n"
            "   |---------| 0.100 expected changes per site\n\n");
}

TEST_F(ConsensusDrawingsTest, ClockTreesHaveATimeAxis) {
  const PolyTreePtr tree = PolyTreeFrom("((1:1,2:1):1,3:2)");
  tree->isClock = YES;
  GetPolyDepths(*tree);
  const auto draw = [&] { ShowConPhylogram(nullptr, *tree, 37); };
  // Height 2 over 30 columns makes the unit 1, or 15 columns, so the ticks are at 0, 15 and 30.
  EXPECT_THAT(Drawn(draw), HasSubstr("   |--------------|--------------|\n"
                                     "   2.00         1.00           0.00\n"
                                     "\n"
                                     "   [Expected changes per site]\n\n"));
  // With a clock rate the axis shows ages: depth 2 at rate 0.01 is 200, which needs no decimals.
  tree->clockRate = 0.01;
  tree->clockRateGiven = YES;
  GetPolyAges(*tree);
  EXPECT_THAT(Drawn(draw), HasSubstr("   200           100             0\n"
                                     "\n"
                                     "   [User-defined time units]\n\n"));
}

TEST_F(ConsensusDrawingsTest, TreesWithoutLengthsAreDrawn) {
  // Distances of 0 give no scale, so one unit per column is used and all tips stand at column 0.
  EXPECT_THAT(Drawn([] { ShowConPhylogram(nullptr, *PolyTreeFrom("(1,2,3)"), 40); }),
              HasSubstr("   \\ 3 (3)"));
}

TEST_F(ConsensusDrawingsTest, LabelsBearTheNumberOfTheTaxon) {
  PolyNode tip;
  tip.label = "Archaeopteryx";
  tip.index = 6;
  EXPECT_EQ(Label(tip, YES, 20), "Archaeopteryx (7)");
  EXPECT_EQ(Label(tip, NO, 13), "Archaeopteryx");
  EXPECT_EQ(Label(tip, NO, 12), "Archaeopter~");
  taxa.taxaNames.resize(105);
  taxa.taxaNames[104] = "archaeopteryx";
  // The taxon is found in spite of its small first letter, and its number leaves 6 characters for
  // the name. Once isTranslateDiff is set, the index 6 counts instead and gives 7.
  EXPECT_EQ(Label(tip, YES, 12), "Archa~ (105)");
  translateTable.isTranslateDiff = YES;
  EXPECT_EQ(Label(tip, YES, 20), "Archaeopteryx (7)");
}

}  // namespace
}  // namespace kestrel
