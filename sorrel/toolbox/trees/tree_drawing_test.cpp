/*
 * Draws small trees as PostScript and compares the page, the screen output and the distances left
 * in the tree with worked values. Draw returns the page as text and keeps what was printed in
 * `screen`. One test lets the drawing add the root, another adds it beforehand.
 */
#include "sorrel/toolbox/trees/tree_drawing.hpp"

#include <string>

#include <gtest/gtest.h>

#include "common/testing/program_test.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/base/files.hpp"
#include "sorrel/trees/newick_reader.hpp"

namespace sorrel {
namespace {

class TreeDrawingTest : public common::ProgramTest {
 protected:
  std::string Draw(Phylo_Tree& tree) {
    std::string name = (Folder() / "tree.ps").string();
    FileStream stream = Openfile(name, kOpenToWrite);
    testing::internal::CaptureStdout();
    DR_Print_Tree_Postscript(1, stream.get(), tree);
    screen = testing::internal::GetCapturedStdout();
    // The stream is closed before the file is read, so that no output is still in its buffer.
    CloseOutput(stream);
    return Read("tree.ps");
  }
  std::string screen;
};

// The root lies in the middle of the edge to the first tip, 0.5 from both ends. The page has 501
// points for the longest way, 3.5, and three rows of 256.
TEST_F(TreeDrawingTest, DrawsToScale) {
  const auto tree = Read_Tree("(a:1,b:1,c:3)");
  // Set after reading, because a ')' in the text would end the name. The page must show it with a
  // backslash.
  tree->nodes[1].name = ")";
  // A length of 1 is 501 / 3.5 points, cut to whole ones: 0.5 gives 71, 1.5 gives 214 and 3.5
  // gives 501.
  EXPECT_EQ(Draw(*tree),
            "%%Page: 1 1\nclipbox\nstroke\n50 50 translate\nnewpath\n"
            "71 512 mt\n0 512 lt\n0 128 lt\n71 128 lt\nstroke\n"
            "71 512 mt\n"
            "gsave\n71 512 mt\n71 384 lt\n214 384 lt\n(\\)) show \nstroke\ngrestore\n"
            "gsave\n71 512 mt\n71 640 lt\n501 640 lt\n(c) show \nstroke\ngrestore\n"
            "71 128 mt\n(a) show\n"
            "closepath\nstroke\nshowpage\n");
  EXPECT_EQ(screen,
            "\n. Adding root before rendering the tree."
            "\n. Add root on edge 0 left = 3 right = 0");
  EXPECT_EQ(tree->root_pos, 0.5);
}

TEST_F(TreeDrawingTest, KeepsTheRootWhereItIs) {
  const auto tree = Read_Tree("((a:1,b:1):2,c:1,d:1)");
  tree->root_pos = 0.25;
  testing::internal::CaptureStdout();
  Add_Root(&tree->edges[0], *tree);
  testing::internal::GetCapturedStdout();
  for (const Phylo_Node& node : tree->nodes) {
    // Going up leads from every node to the root.
    const Phylo_Node* up = &node;
    for (int steps = 0; up != tree->root_node.get(); ++steps) {
      // No way up takes more than two steps here; the limit stops a loop in the links.
      ASSERT_LT(steps, 4);
      up = up->anc;
    }
  }
  Draw(*tree);
  EXPECT_EQ(screen, "");
  // Edge 0 is 2 long, so 0.25 puts the root 0.5 from node 4: c has 0.5 + 1, and a has 1.5 + 1.
  EXPECT_EQ(tree->nodes[2].dist_to_root, 1.5);
  EXPECT_EQ(tree->nodes[0].dist_to_root, 2.5);
  EXPECT_EQ(tree->draw_info->max_dist_to_root, 2.5);
}

TEST_F(TreeDrawingTest, NeedsAFile) {
  testing::internal::CaptureStdout();
  EXPECT_THROW(DR_Print_Postscript_Header(1, nullptr), RunEnd);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "\n. Failed to open the postscript file.\n. Did you forget the '--ps' option ?.");
}

}  // namespace
}  // namespace sorrel
