/*
 * Compares whole drawings of four-taxon trees with text put together line by line. A line has a
 * margin of three, 59 characters of drawing, a blank and the name, so a row without a tip ends in
 * a blank.
 */
#include "kestrel/trees/tree_drawing.hpp"

#include <gmock/gmock.h>

#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

std::string Draw(const TreePtr& tree) {
  const std::vector<std::string> names = {"ape", "bee", "cat", "a_dog_with_a_very_long_name"};
  for (int i = 0; i < 4; ++i) tree->nodes[i].label = names[i];
  testing::internal::CaptureStdout();
  ShowTree(*tree);
  return testing::internal::GetCapturedStdout();
}

std::string Dashes(int count) { return std::string(count, '-'); }
std::string Blanks(int count) { return std::string(count, ' '); }

TEST(ShowTreeTest, DrawsRootedTrees) {
  // There are two levels, so the inner nodes stand at column 30, and 30 blanks, a corner and 28
  // dashes fill the 59. The long name appears in full.
  EXPECT_EQ(Draw(TreeFrom("((1,2),(3,4))")),
            "   " + Blanks(30) + "/" + Dashes(28) + " ape\n" +  //
                "   /" + Dashes(29) + "+" + Blanks(28) + " \n" + "   |" + Blanks(29) + "\\" +
                Dashes(28) + " bee\n" + "   +" + Blanks(58) + " \n" +  //
                "   |" + Blanks(29) + "/" + Dashes(28) + " cat\n" + "   \\" + Dashes(29) + "+" +
                Blanks(28) + " \n" + "   " + Blanks(30) + "\\" + Dashes(28) +
                " a_dog_with_a_very_long_name\n");
}

TEST(ShowTreeTest, HangsTheRootOfUnrootedTreesAtTheEnd) {
  // The top node is at row (1 + 4) / 2 = 2. Its line runs down past tip 3, which gets a '+'
  // instead of a corner, to tip 4 below the grid, whose name is cut.
  EXPECT_EQ(Draw(TreeFrom("((1,2),3,4)")),
            "   " + Blanks(30) + "/" + Dashes(28) + " ape\n" +  //
                "   /" + Dashes(29) + "+" + Blanks(28) + " \n" + "   |" + Blanks(29) + "\\" +
                Dashes(28) + " bee\n" + "   |" + Blanks(58) + " \n" +  //
                "   +" + Dashes(58) +
                " cat\n"  //
                "   |\n" +
                "   \\" + Dashes(58) + " a_dog_with_a_very_l\n");
}

}  // namespace
}  // namespace kestrel
