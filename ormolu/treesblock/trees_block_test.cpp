/*
 * Checks what a TreesBlock makes of NEXUS texts: the trees with their names, rooting and weights,
 * the translation table, and the messages for damaged input. The texts go through a NexusToken
 * into one block per test. They begin behind "begin trees", so an intact one starts with the ';'
 * that ends this command. Tables of cases supply the tree commands and the damaged blocks.
 */
#include "ormolu/treesblock/trees_block.hpp"

#include <sstream>

#include <gmock/gmock.h>

namespace ormolu {
namespace {

class TreesBlockTest : public testing::Test {
 protected:
  // What stands behind "begin trees".
  void Read(const std::string& text) {
    std::istringstream file(text);
    NexusToken token(file);
    // A test may read several texts into the same block, so what an earlier one left has to go
    // first.
    block_.Reset();
    block_.Read(token);
  }
  // Gives the message of the XNexus that reading throws, or "" when nothing is thrown. An
  // exception of another type is not caught here.
  std::string ErrorIn(const std::string& text) {
    try {
      Read(text);
    } catch (const XNexus& error) {
      return error.msg;
    }
    return "";
  }

  // Must stand in front of block_: members are initialized in the order of their declaration, and
  // block_ is constructed from this one.
  TaxaBlock taxa_;
  TreesBlock block_{taxa_};
};

struct TreeCase {
  std::string name, command;
  std::string treeName, description;
  bool rooted;
  float weight;
};
class TreeCommandTest : public TreesBlockTest, public testing::WithParamInterface<TreeCase> {};

TEST_P(TreeCommandTest, HasNameRootingAndWeight) {
  // An unrelated command, an empty one and a first tree stand in front, so the tree of the case is
  // the second and has index 1.
  Read("; title x;; tree first = (a,b);" + GetParam().command + "end;");
  ASSERT_EQ(block_.GetNumTrees(), 2);
  EXPECT_EQ(block_.GetTreeName(1), GetParam().treeName);
  EXPECT_EQ(block_.GetTreeDescription(1), GetParam().description);
  EXPECT_EQ(block_.IsRootedTree(1), GetParam().rooted);
  EXPECT_EQ(block_.GetTreeWeight(1), GetParam().weight);
}
// A name loses its quotes and gets blanks for underscores, while the description keeps both as
// written. The weight may be a fraction: 3/4 is 0.75; without a mark it is 1. Quoted labels may
// hold ';', and a '(' inside a comment opens nothing.
INSTANTIATE_TEST_SUITE_P(
    Commands, TreeCommandTest,
    testing::Values(
        TreeCase{"Plain", "tree my_tree = (a_b,'c)');", "my tree", "(a_b,'c)')", false, 1},
        TreeCase{"Rooted", "TREE t = [&r] ((a,b),c);", "t", "((a,b),c)", true, 1},
        TreeCase{"RootLength", "tree t = [&U] (a:1,b:2)x_y:-1e-05 [c];", "t", "(a:1,b:2)x_y:-1e-05",
                 false, 1},
        TreeCase{"RootLabel", "tree t = (a,b)'it''s 95/100':1;", "t", "(a,b)'it''s 95/100':1",
                 false, 1},
        TreeCase{"LabelLikeSums", "tree t = (a,b)'.5+x-1':.5;", "t", "(a,b)'.5+x-1':.5", false, 1},
        TreeCase{"LabelLikeAMark", "tree t = (a,b)';':1;", "t", "(a,b)';':1", false, 1},
        TreeCase{"Weight", "tree 'a b' = [&W 0.25] (a,b);", "a b", "(a,b)", false, 0.25},
        TreeCase{"Fraction", "tree t = [&R][&w3/4] (a,b);", "t", "(a,b)", true, 0.75},
        TreeCase{"OtherValues", "tree t[&B r] = [&R] [&clockrate=0.1] [&rate=1] (a[&r=(],b);", "t",
                 "(a[&r=(],b)", true, 1}),
    [](const auto& test) { return test.param.name; });

TEST_F(TreesBlockTest, KnowsTheDefaultTree) {
  Read("; tree a = (a,b); tree * b = (a,b); endblock;");
  EXPECT_TRUE(block_.IsDefaultTree(1));
  EXPECT_FALSE(block_.IsDefaultTree(0));
}

TEST_F(TreesBlockTest, TranslatesLabels) {
  Read("; translate 1 Homo_sapiens, two 'Pan'; end;");
  EXPECT_EQ(block_.GetTranslatedLabel("1"), "Homo sapiens");
  EXPECT_EQ(block_.GetTranslatedLabel("two"), "Pan");
  EXPECT_EQ(block_.GetTranslatedLabel("3"), "");
  // Reading a block without TRANSLATE must leave no table from the block before.
  Read("; end;");
  EXPECT_FALSE(block_.HasTranslationTable());
}

TEST_F(TreesBlockTest, TranslatesEachTaxon) {
  // With three taxa stored, TRANSLATE needs just three pairs: behind the second a ',' must follow,
  // behind the third a ';'.
  taxa_.SetNtax(3);
  for (const char* taxon : {"A", "B", "C"}) taxa_.AddTaxonLabel(taxon);
  EXPECT_EQ(ErrorIn("; translate 1 A, 2 B, 3 C; end;"), "");
  EXPECT_EQ(ErrorIn("; translate 1 A, 2 B; end;"),
            "Expecting ',' to terminate each number/name pair in TRANSLATE command, but found ; "
            "instead\nPerhaps there are fewer taxa in the tree file than in the stored data.");
  EXPECT_EQ(ErrorIn("; translate 1 A, 2 B, 3 C, 4 D; end;"),
            "Expecting ';' to terminate the TRANSLATE command, but found , instead");
}

struct DamagedBlockCase {
  std::string name, text, message;
};
class DamagedBlockTest : public TreesBlockTest,
                         public testing::WithParamInterface<DamagedBlockCase> {};

TEST_P(DamagedBlockTest, HasAMessage) { EXPECT_EQ(ErrorIn(GetParam().text), GetParam().message); }
// In OpenTree one '(' stays open, so the tree takes in the rest of the text and the token found is
// empty, which leaves two blanks in the message.
INSTANTIATE_TEST_SUITE_P(
    Blocks, DamagedBlockTest,
    testing::Values(
        DamagedBlockCase{"Name", "x;", "Expecting ';' after TREES block name, but found x instead"},
        DamagedBlockCase{"Translation", "; translate 1 A 2 B;",
                         "Expecting ',' or ';' in TRANSLATE command, but found 2 instead."},
        DamagedBlockCase{"NoEquals", "; tree t (a,b);",
                         "Expecting '=' after tree name in TREE command, but found ( instead"},
        DamagedBlockCase{"NoTree", "; tree t = [&R];",
                         "Expecting command comment or tree description in TREE command, but found "
                         "; instead"},
        DamagedBlockCase{"Comment", "; tree t = [&X] (a,b);",
                         "[&X] is not a valid command comment in a TREE command"},
        DamagedBlockCase{"OpenTree", "; tree t = ((a,b); end;",
                         "Expecting ';' to terminate the TREE command, but found  instead"},
        DamagedBlockCase{"End", "; end x",
                         "Expecting ';' to terminate the END command, but found x instead"},
        DamagedBlockCase{"NoEnd", "; tree t = (a,b);", "Unexpected end of file encountered"},
        DamagedBlockCase{"OtherCommand", "; title x", "Unexpected end of file encountered"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace ormolu
