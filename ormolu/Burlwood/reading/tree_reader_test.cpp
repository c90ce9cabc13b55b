/*
 * Runs text through Tokeniser and PHYLIPReader, writes the trees back as Newick and compares them
 * with the expected strings. TreesIn does the reading for both tests. What the reader throws
 * passes through it, so that damaged texts can be checked for message, line and column.
 */
#include "ormolu/Burlwood/reading/tree_reader.hpp"

#include <sstream>

#include <gmock/gmock.h>

#include "ormolu/Burlwood/trees/testing/newick_of.hpp"

namespace ormolu {
namespace {

using testing::ElementsAre;

std::vector<std::string> TreesIn(const std::string& text) {
  std::istringstream file(text);
  Tokeniser tokens(file);
  PHYLIPReader reader(tokens);
  std::vector<std::string> trees;
  while (true) {
    Tree tree;
    if (!reader.Read(&tree)) return trees;
    // The flag goes in front because the expected Newick text doesn't show it; among these inputs
    // it is expected just for the tree with two children at the root.
    trees.push_back((tree.IsRooted() ? "rooted " : "") + NewickOf(tree));
  }
}

TEST(PHYLIPReaderTest, ReadsTreeAfterTree) {
  // `0.95` follows the parenthesis without a colon, so it is expected as a label, in quotes
  // because it begins with a digit.
  EXPECT_THAT(TreesIn("((A,B),C);\r\n[a comment](Homo sapiens,'x_y',a_b)0.95;\n"),
              ElementsAre("rooted ((A,B),C);", "(Homo_sapiens,x_y,a_b)'0.95';"));
  EXPECT_THAT(TreesIn("(A:0.1,B:-0.2,C:1.5e+01[95]);"), ElementsAre("(A:0.1,B:0,C:15):0;"));
  EXPECT_THAT(TreesIn("([1,2] A b [&rate={0.1,0.2}]:1,B  :.5,'C d'[x)] );"),
              ElementsAre("(A_b:1,B:0.5,C_d:0):0;"));
  EXPECT_THAT(TreesIn("((A,B)95/99:1,(C,D)[x] clade_1-a,E)A+B ;"),
              ElementsAre("((A:0,B:0)'95/99':1,(C:0,D:0)'clade 1-a':0,E:0)'A+B':0;"));
  EXPECT_THAT(TreesIn("(7E,B,-);"), ElementsAre("('7E',B,'-');"));
  EXPECT_THAT(TreesIn(" \n"), ElementsAre());
}

struct DamagedFileCase {
  std::string name, text, message;
  int line, column;
};
class DamagedFileTest : public testing::TestWithParam<DamagedFileCase> {};

TEST_P(DamagedFileTest, SaysWhatAndWhere) {
  try {
    TreesIn(GetParam().text);
    FAIL() << "nothing is wrong";
  } catch (const XTokeniser& error) {
    EXPECT_EQ(error.msg, GetParam().message);
    EXPECT_EQ(error.line, GetParam().line);
    EXPECT_EQ(error.col, GetParam().column);
  }
}
// Columns count from 1 and lie one behind the token that stopped the reading: in the second line
// of ClosedTwice, `B))`, the extra parenthesis is the third character, so 4 is expected.
INSTANTIATE_TEST_SUITE_P(
    Files, DamagedFileTest,
    testing::Values(
        DamagedFileCase{"ClosedTwice", "(A,\nB))",
                        "Tree description unbalanced, this \")\" has no matching \"(\"", 2, 4},
        DamagedFileCase{"NeverOpened", "A)", "Tree description unbalanced (an extra \")\")", 1, 3},
        DamagedFileCase{"CutOff", "(A,B)", "Tree description unbalanced", 1, 6},
        DamagedFileCase{
            "OpenQuote", "(A,'B,C);",
            "Syntax error [GETNAME]: expecting a \"(\" or leaf name, got \"B,C);\" instead", 1, 10},
        DamagedFileCase{"WrongLength", "(A:-x,B);", "The token -x is not a valid number", 1, 6}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace ormolu
