/*
 * Reads trees from memory and checks what is built, what is written back and which message ends a
 * bad one. The two tables of texts go through TestTree's own Read, while the tests of lengths,
 * labels and roots call ReadTree with the switches they need.
 */
#include "tarpan/trees/newick_reader.hpp"

#include <gmock/gmock.h>

#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;

// The stream reads from the string itself, so `text` must outlive the file.
File Open(std::string& text) { return File(fmemopen(text.data(), text.size(), "r")); }

struct TextCase {
  std::string name, text, written;
};
class NewickTextTest : public testing::TestWithParam<TextCase> {};

TEST_P(NewickTextTest, IsReadAndWritten) {
  TestTree tree({"A", "B", "a b", "it's", "E"});
  tree.Read(GetParam().text);
  EXPECT_EQ(tree.Text(), GetParam().written);
}
// Covers text before the first bracket, nested comments, doubled apostrophes and a negative
// length. The last tree takes four inner nodes for five taxa, so its root shows by their number.
INSTANTIATE_TEST_SUITE_P(
    Texts, NewickTextTest,
    testing::Values(
        TextCase{"Plain", "((A,B),('a b','it''s'),E);", "('it''s',(E,(A,B)),'a b');\n"},
        TextCase{"WhiteSpaceAndComments", "tree 1 = [a[b]c] (A , B\r\n,[x]\t(E,'a b' ) ) ;",
                 "((E,'a b'),A,B);\n"},
        TextCase{"LabelsAndLengths", "((A:1,B:2e-3)0.95:.5[7],E:-1,it's:0)top:0.0;",
                 "('it''s',(A,B),E);\n"},
        TextCase{"RootOfAllTaxa", "((A,B),((E,it's),'a b'));", "(('a b',(A,B)),E,'it''s');\n"}),
    [](const auto& test) { return test.param.name; });

struct BadTextCase {
  std::string name, text, message;
};
class BadNewickTextTest : public testing::TestWithParam<BadTextCase> {};

TEST_P(BadNewickTextTest, EndsTheRun) {
  TestTree tree({"A", "B", "C", "D"});
  testing::internal::CaptureStdout();
  EXPECT_THROW(tree.Read(GetParam().text), RunEnd);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr(GetParam().message));
}
// With four taxa, the larger tree runs out of nodes at (X,Y), and the unknown name must still be
// what is reported. The line break before D comes out as one blank. Two taxa pass the count of
// nodes and fail for being fewer than three.
INSTANTIATE_TEST_SUITE_P(
    Texts, BadNewickTextTest,
    testing::Values(
        BadTextCase{"NoTree", "A,B;", "found the end of the file"},
        BadTextCase{"UnknownTaxon", "(A,B,X);", "ERROR: Cannot find tree species: X\n"},
        BadTextCase{"UnknownTaxaInALargerTree", "(A,B,(C,(D,(X,Y))));",
                    "ERROR: Cannot find tree species: X\n"},
        BadTextCase{"TaxonTwice", "(A,B,(A,C));", "Taxon A appears twice"},
        BadTextCase{"FourBranchesAtTheTop", "(A,B,C,\n  D);",
                    "ERROR: Expecting ')' in tree; found:, D);\nTarpan may be expecting"},
        BadTextCase{"CutOff", "(A,(B,C)", "ERROR: Expecting ')' in tree; found:End-of-File\n"},
        BadTextCase{"BadLength", "(A:1,B:1x,C);", "Problem reading branch length\n1x,C);\n"},
        BadTextCase{"TwoTaxa", "(A,B);", "at least three taxa"},
        BadTextCase{"OpenComment", "(A,B [,C);", "found:End-of-File\n"}),
    [](const auto& test) { return test.param.name; });

TEST(NewickReaderTest, JoinsTheBranchesOfARoot) {
  std::string text = "((A:1,B:1):0.5,(C:1,D:1):0.25);(A:3,B:1,C:1);";
  const File file = Open(text);
  TestTree tree({"A", "B", "C", "D"});
  ReadTree(file.get(), tree.tr, true, false);
  EXPECT_TRUE(tree.tr.inputWasRooted);
  EXPECT_FALSE(tree.tr.rooted);
  // The node of (C,D) has taken the root's place in `nodep`, so rightRootNode must have moved with
  // it.
  ASSERT_EQ(tree.tr.leftRootNode->back, tree.tr.rightRootNode);
  EXPECT_EQ(tree.tr.leftRootNode->z[0], 0.75);
  EXPECT_EQ(tree.tr.rightRootNode->z[0], 0.75);
  EXPECT_EQ(tree.tr.leftRootNode->next->back->number, 1);

  ReadTree(file.get(), tree.tr, true, false);  // another tree, which lacks a taxon
  EXPECT_FALSE(tree.tr.inputWasRooted);
  EXPECT_EQ(tree.tr.ntips, 3);
  EXPECT_EQ(tree.tr.nodep[1]->z[0], 3.0);
  // D had a neighbour in the first tree and must have none after the second.
  EXPECT_EQ(tree.tr.nodep[4]->back, nullptr);
}

TEST(NewickReaderTest, KeepsWholeNumbersAsSupport) {
  std::string text = "((A,B)95:1,C,(D,E)0.5);";
  const File file = Open(text);
  TestTree tree({"A", "B", "C", "D", "E"});
  const NodeLabels labels = ReadTree(file.get(), tree.tr, false, true);
  EXPECT_EQ(labels.numbers, 1);
  EXPECT_EQ(labels.others, 1);
  const nodeptr node = tree.tr.nodep[2]->back->next;  // its neighbour is A or the rest
  const nodeptr branch = node->back->number == 1 ? node->next : node;
  EXPECT_EQ(branch->support, 95);
  EXPECT_EQ(branch->back->support, 95);
}

TEST(NewickReaderTest, ReadsTreesThatAreAsDeepAsTheyCanBe) {
  constexpr int kTaxa = 100'000;
  TestTree tree(kTaxa);
  // One bracket for each of the n - 2 inner nodes, nested in one another. A reader that called
  // itself at each level could run out of stack here.
  std::string text(kTaxa - 2, '(');
  text += "t1,t2";
  for (int i = 3; i < kTaxa; ++i) text += "),t" + std::to_string(i);
  text += ",t" + std::to_string(kTaxa) + ");";
  tree.Read(text);
  EXPECT_EQ(tree.tr.ntips, kTaxa);
  // The order may differ, but the same names and brackets are written, and a line break is added.
  EXPECT_EQ(tree.Text().size(), text.size() + 1);
}

}  // namespace
}  // namespace tarpan
