/*
 * Checks the tools that read, relate, reorder and edit nodes, mostly by comparing the text that
 * Write gives for the tree afterwards. The fixture holds one tree; Parse fills it and builds the
 * node list that Find goes through. Edits leave that list out of date, so the tests look their
 * nodes up before they change the tree.
 */
#include <sstream>

#include <gmock/gmock.h>

#include "ormolu/toolbox/node_relations.hpp"
#include "ormolu/toolbox/thorne_order.hpp"
#include "ormolu/toolbox/tree_editing.hpp"
#include "ormolu/toolbox/tree_text.hpp"

namespace ormolu {
namespace {

class TreeToolsTest : public testing::Test {
 protected:
  void Parse(const std::string& description) {
    // A failed ASSERT_EQ leaves only this method; the test that called it goes on.
    ASSERT_EQ(tree_.Parse(description), 0);
    tree_.MakeNodeList();
  }
  Node* Find(const std::string& label) const {
    for (int i = 0; i < tree_.GetNumNodes(); ++i) {
      if (tree_[i]->GetLabel() == label) return tree_[i];
    }
    return nullptr;
  }
  static std::string TextOf(const Tree& tree) {
    std::ostringstream text;
    Write(tree, text);
    return text.str();
  }

  Tree tree_;
};

TEST_F(TreeToolsTest, WritesInnerLabelsInQuotes) {
  // The length of the root, 3, is read but not written.
  Parse("((A:1,B:2)it:1,C:1)x:3;");
  EXPECT_EQ(TextOf(tree_), "((A:1,B:2)'it':1,C:1)'x';");
}

TEST_F(TreeToolsTest, ReadsTreeAfterTree) {
  std::istringstream file("(A,B);\n(C,D); (E");
  for (const char* text : {"(A,B);", "(C,D);"}) {
    Tree tree;
    EXPECT_EQ(Read(tree, file), 0);
    EXPECT_EQ(TextOf(tree), text);
  }
  // The rest, (E, has no semicolon, and the parser has to report an error.
  Tree tree;
  EXPECT_NE(Read(tree, file), 0);
}

TEST_F(TreeToolsTest, AddsANode) {
  Parse("(A,B,C)R;");
  Node* const added = tree_.NewNode();
  added->SetLeaf(true);
  added->SetLabel("N");
  AddNodeBelow(tree_, added, Find("B"));
  EXPECT_EQ(TextOf(tree_), "(A,(N,B),C)'R';");
  // R, A, B, C, N and the inner node that joins N and B.
  EXPECT_EQ(tree_.GetNumNodes(), 6);

  Node* const outgroup = tree_.NewNode();
  outgroup->SetLeaf(true);
  outgroup->SetLabel("O");
  // Above the root, the new inner node becomes the root itself and the old one its second child.
  AddNodeBelow(tree_, outgroup, tree_.GetRoot());
  EXPECT_EQ(TextOf(tree_), "(O,(A,(N,B),C)'R');");
}

// `left` is the text of the tree after the removal, `neighbour` the label of the node that
// RemoveNode returns, empty for null.
struct RemovalCase {
  std::string name, description, node;
  std::string left, neighbour;
};
class RemovalTest : public TreeToolsTest, public testing::WithParamInterface<RemovalCase> {};

TEST_P(RemovalTest, KeepsTheOtherNodes) {
  Parse(GetParam().description);
  const Node* const neighbour = RemoveNode(tree_, Find(GetParam().node));
  EXPECT_EQ(TextOf(tree_), GetParam().left);
  EXPECT_EQ(neighbour == nullptr ? "" : neighbour->GetLabel(), GetParam().neighbour);
}
// JoinsEdges expects 2 + 3 = 5 for B. ChildOfTheRoot makes X the root, and OnlyChild takes X away
// together with B. Root changes nothing, because that tree has two leaves.
INSTANTIATE_TEST_SUITE_P(
    Nodes, RemovalTest,
    testing::Values(RemovalCase{"JoinsEdges", "((A:1,B:2)X:3,C:4);", "A", "(B:5,C:4);", "B"},
                    RemovalCase{"LastOfTwo", "(C,(A,B)X,D);", "B", "(C,A,D);", "A"},
                    RemovalCase{"ChildOfTheRoot", "((A,B)X,C)R;", "C", "(A,B)'X';", "X"},
                    RemovalCase{"FirstOfMany", "(A,B,C)R;", "A", "(B,C)'R';", "B"},
                    RemovalCase{"LastOfMany", "(A,B,(C,D)X)R;", "X", "(A,B)'R';", "B"},
                    RemovalCase{"OnlyChild", "(A,(B)X,C)R;", "B", "(A,C)'R';", "A"},
                    RemovalCase{"Root", "(A,B)R;", "R", "(A,B)'R';", ""},
                    RemovalCase{"RootOfOneLeaf", "(A)R;", "R", ";", ""}),
    [](const auto& test) { return test.param.name; });

TEST_F(TreeToolsTest, CopiesASubtree) {
  Parse("((A:1,B:2)X:3,C:4);");
  const Tree copy = CopyOfSubtree(tree_, Find("X"));
  EXPECT_EQ(TextOf(copy), "(A:1,B:2)'X';");
  EXPECT_EQ(copy.GetNumLeaves(), 2);
}

TEST_F(TreeToolsTest, KnowsHowNodesAreRelated) {
  Parse("((A:1,B:0.5)X:1,C:1e-7,A:1)R:1;");
  // The first and the last leaf are both called A, and the search runs from the end, so index 3 is
  // found. X is an inner node, which the search leaves out.
  EXPECT_EQ(GetLeafWithLabel(tree_, "A"), tree_[3]);
  EXPECT_EQ(GetLeafWithLabel(tree_, "X"), nullptr);
  EXPECT_TRUE(IsTheChild(Find("X")));
  EXPECT_EQ(LeftSiblingOf(Find("C")), Find("X"));
  EXPECT_TRUE(IsALeftDescendantOf(Find("B"), tree_.GetRoot()));
  EXPECT_FALSE(IsALeftDescendantOf(Find("C"), tree_.GetRoot()));

  GetNodeDepths(tree_);
  EXPECT_EQ(Find("B")->GetDepth(), 2);
  // The longest path is 1 + 1, to the A below X. The root's length isn't added, and the 1e-7 of C
  // counts as 0.
  EXPECT_EQ(getPathLengths(tree_), 2);
  EXPECT_EQ(Find("B")->GetPathLength(), 1.5);
  EXPECT_EQ(Find("C")->GetPathLength(), 0);

  NodeMarks marks;
  marks.MarkNodes(tree_, true);
  marks.SetMarked(Find("B"), false);
  EXPECT_TRUE(marks.IsMarked(tree_.GetRoot()));
  EXPECT_FALSE(marks.IsMarked(Find("B")));
}

TEST_F(TreeToolsTest, MovesTheOutgroupToTheEnd) {
  // A is the first child, B stands in the middle and C is last already, where Order has nothing to
  // do. The tree is parsed anew for each, because Order changes it.
  for (const char* outgroup : {"A", "B", "C"}) {
    tree_ = Tree();
    Parse("(A,B,C);");
    ThorneOrder order(&tree_);
    order.SetOutgroup(Find(outgroup));
    order.Order();
    const std::string others = outgroup[0] == 'A' ? "B,C" : outgroup[0] == 'B' ? "A,C" : "A,B";
    EXPECT_EQ(TextOf(tree_), "(" + others + "," + outgroup + ");");
  }
}

}  // namespace
}  // namespace ormolu
