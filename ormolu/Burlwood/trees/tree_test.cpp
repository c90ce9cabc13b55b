/*
 * Checks parsing, error messages, counting, walking and copying of trees, mostly by writing them
 * back as Newick text or joining their labels. The two parameterised tests take their cases from
 * tables, while the others build one tree each and look at its nodes.
 */
#include "ormolu/Burlwood/trees/tree.hpp"

#include <gmock/gmock.h>

#include "ormolu/Burlwood/trees/node_iterator.hpp"
#include "ormolu/Burlwood/trees/testing/newick_of.hpp"

namespace ormolu {
namespace {

struct DescriptionCase {
  std::string name, description, written;
};
class DescriptionTest : public testing::TestWithParam<DescriptionCase> {};

TEST_P(DescriptionTest, IsReadAndWritten) {
  Tree tree;
  ASSERT_EQ(tree.Parse(GetParam().description), 0) << tree.GetErrorMsg();
  EXPECT_EQ(NewickOf(tree), GetParam().written);
  // A copy must give the same text, which shows that links, labels, lengths and flags came along.
  EXPECT_EQ(NewickOf(Tree(tree)), GetParam().written);
}
// Once one length is given, the writer is expected to show one for each node, with 0 where none
// was read: hence `:0` at the root in Lengths. Labels that don't begin with an ASCII letter come
// back in quotes, even a plain 5.
INSTANTIATE_TEST_SUITE_P(
    Trees, DescriptionTest,
    testing::Values(
        DescriptionCase{"Plain", "((A,B),C);", "((A,B),C);"},
        DescriptionCase{"Lengths", "((A:1,B:2)x:0.5,\n C:1e-3);", "((A:1,B:2)x:0.5,C:0.001):0;"},
        DescriptionCase{"OneLeaf", "(A);", "(A);"},
        DescriptionCase{"Names", "(Homo_sapiens,'it''s','a_b',12S_rRNA);",
                        "(Homo_sapiens,'it''s',a_b,'12S rRNA');"},
        DescriptionCase{"NamesOutsideAscii", "(Müller,Ähre,2ö_1);", "('Müller','Ähre','2ö 1');"},
        DescriptionCase{"NamesLikeNumbers", "(7E,B,-,1.2.3,5);", "('7E',B,'-','1.2.3','5');"},
        DescriptionCase{"PositiveExponent", "(A:1.5e+01,B:2E2);", "(A:15,B:200):0;"},
        DescriptionCase{"NoLeadingZero", "((A:.5,B:-.5):+.5,C: 1): .25;",
                        "((A:0.5,B:-0.5):0.5,C:1):0.25;"},
        DescriptionCase{"TextAsLength", "(A:x,B);", "(A:0,B:0):0;"}),
    [](const auto& test) { return test.param.name; });

struct BrokenCase {
  std::string name, description, message;
};
class BrokenDescriptionTest : public testing::TestWithParam<BrokenCase> {};

TEST_P(BrokenDescriptionTest, HasAMessage) {
  Tree tree;
  EXPECT_NE(tree.Parse(GetParam().description), 0);
  EXPECT_EQ(tree.GetErrorMsg(), GetParam().message);
}
// The message depends on where the reader stands. In Open the semicolon comes one level below the
// root; in ClosedTwice the second parenthesis comes at the root, which has no parent to go back
// to.
INSTANTIATE_TEST_SUITE_P(
    Trees, BrokenDescriptionTest,
    testing::Values(BrokenCase{"NameOnly", "A;", "Syntax error"},
                    BrokenCase{"NoSemicolon", "(A,B)", "Expecting a semicolon"},
                    BrokenCase{"ClosedTwice", "(A,B));", "Unbalance parentheses"},
                    BrokenCase{"Open", "((A,B);", "Stack not empty"},
                    BrokenCase{"NeverOpened", "A,B);", "Missing '('"},
                    BrokenCase{"Comment", "(A,[x]B);", "Syntax error"},
                    BrokenCase{"OpenQuote", "(A,'B", "Syntax error"},
                    BrokenCase{"ChildrenOfALeaf", "(A:1(B,C),D);", "Syntax error"}),
    [](const auto& test) { return test.param.name; });

TEST(TreeTest, CountsItsNodes) {
  Tree tree;
  // 95 is a number token, but behind a parenthesis it is taken as the label of the inner node.
  ASSERT_EQ(tree.Parse("((A,B)95,C,D)Root;"), 0);
  EXPECT_EQ(tree.GetNumLeaves(), 4);
  EXPECT_EQ(tree.GetNumInternals(), 2);
  EXPECT_TRUE(tree.GetHasInternalLabels());
  EXPECT_FALSE(tree.GetHasEdgeLengths());

  Tree copy(tree);  // weights and degrees are counted anew
  copy.Update();
  copy.MakeNodeList();
  EXPECT_EQ(copy[0]->GetLabel(), "A");
  EXPECT_EQ(copy[3]->GetLabel(), "D");
  // The leaves take 0 to 3 and the inner node 95 takes 4, which leaves 5 for the root.
  EXPECT_EQ(copy[5], copy.GetRoot());
  EXPECT_EQ(copy.GetRoot()->GetWeight(), 4);
  EXPECT_EQ(copy.GetRoot()->GetDegree(), 3);
}

template <class Iterator>
std::string LabelsAlong(const Tree& tree) {
  std::string labels;
  Iterator nodes(tree.GetRoot());
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) labels += node->GetLabel();
  return labels;
}

TEST(TreeTest, IsWalkedInBothOrders) {
  Tree tree;
  ASSERT_EQ(tree.Parse("((A,B)X,C)R;"), 0);
  EXPECT_EQ(LabelsAlong<NodeIterator>(tree), "ABXCR");
  EXPECT_EQ(LabelsAlong<PreorderIterator>(tree), "RXABC");
}

// A recursive walk or destructor could exhaust the stack at this depth.
TEST(TreeTest, CanBeVeryDeepOrWide) {
  constexpr int kDepth = 400'000;
  Tree deep;
  EXPECT_NE(deep.Parse(std::string(kDepth, '(') + "A;"), 0);
  std::string ladder = "A";
  std::string rungs;
  // Each rung adds one leaf and closes one parenthesis, so with A there are kDepth + 1 leaves and
  // the text balances.
  for (int i = 0; i < kDepth; ++i) rungs += ",B)";
  Tree tree;
  ASSERT_EQ(tree.Parse(std::string(kDepth, '(') + ladder + rungs + ";"), 0);
  Tree copy(tree);
  copy.Update();
  EXPECT_EQ(copy.GetNumLeaves(), kDepth + 1);
}

}  // namespace
}  // namespace ormolu
