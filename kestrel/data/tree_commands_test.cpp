/*
 * Feeds trees blocks to Execute and checks the stored trees as text, the refusals by their
 * messages and the drawings by their tip lines. The fixture first reads a matrix of four taxa, so
 * labels exist and the tips 1 to 4 stand for ape, bat, cat and dog. ExecuteTrees opens and closes
 * a block of its own with each call, while the trees read by earlier calls stay.
 */
#include "kestrel/data/tree_commands.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/user_trees.hpp"
#include "kestrel/trees/testing/poly_tree_text.hpp"

namespace kestrel {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

class TreeCommandsTest : public KestrelTest {
 protected:
  void SetUp() override {
    ASSERT_EQ(Execute(DataBlock({"ape A", "bat C", "cat G", "dog T"})), NO_ERROR) << printed;
  }
  Status ExecuteTrees(const std::string& commands) {
    return Execute("begin trees;\n" + commands + "\nend;");
  }
};

TEST_F(TreeCommandsTest, KeepUserTreesByName) {
  ASSERT_EQ(ExecuteTrees("translate 1 ape, 2 bat, 3 cat, 4 dog;\n"
                         "tree one = ((1,2),3,4);\n"
                         "tree two = [&U] ((1:1,3:2[&x=\"\xC3\xBC\"]):3,\n 2:4,4:5);"),
            NO_ERROR)
      << printed;
  // This block has no translate command: taxon names and taxon numbers both serve as tips. One
  // differs from one by case and is added at the end; one replaces the tree of the first block and
  // keeps its place 0.
  ASSERT_EQ(ExecuteTrees("tree One = ((ape,dog),bat,cat); tree one = ((1,2),(3,4)) [last];"),
            NO_ERROR)
      << printed;
  EXPECT_THAT(printed, HasSubstr("      Successfully read tree 'One'\n"
                                 "      Overwriting tree 'one'.\n"
                                 "      Successfully read tree 'one'\n"));
  ASSERT_EQ(numUserTrees(), 3);
  EXPECT_EQ(TextOf(*userTree[0]), "((ape,bat),(cat,dog))");
  EXPECT_EQ(TextOf(*userTree[1], Lengths::kShown), "((ape:1,cat:2):3,bat:4,dog:5)");
  EXPECT_EQ(TextOf(*userTree[2]), "((ape,dog),bat,cat)");
}

TEST_F(TreeCommandsTest, ReadSummariesOfTrees) {
  // Comments stand after the tree's name, the tips, the lengths and the closing parentheses, and a
  // star precedes the second name. The lengths expected below come from the numbers behind the
  // colons, not from the l values.
  ASSERT_EQ(ExecuteTrees(
                "translate 1 ape, 2 bat, 3 cat, 4 dog;\n"
                "tree tree_1 [p = 0.7, P = 0.7] = [&W 0.7] ((1,2),(3,4));\n"
                "tree * con = [&U] ((1[&p=1]:1[&l=1],2[&p=1]:2[&l=2])[&p=\"1\",q={0,1}]:3[&l=3],\n"
                "3[&p=1]:4,4:5)[&p=1][&l=0];"),
            NO_ERROR)
      << printed;
  ASSERT_EQ(numUserTrees(), 2);
  EXPECT_EQ(TextOf(*userTree[0]), "((ape,bat),(cat,dog))");
  EXPECT_EQ(TextOf(*userTree[1], Lengths::kShown), "((ape:1,bat:2):3,cat:4,dog:5)");
}

TEST_F(TreeCommandsTest, KeepTheFormerTreeWhenTheNewOneFails) {
  ASSERT_EQ(ExecuteTrees("tree t = ((1,2),3,4);"), NO_ERROR) << printed;
  // Taxon 1 comes twice here, and in the next tree a parenthesis isn't closed.
  EXPECT_EQ(ExecuteTrees("tree t = ((1,2),3,1);"), ERROR);
  EXPECT_EQ(ExecuteTrees("tree t = ((1,3),2,4;"), ERROR);
  ASSERT_EQ(numUserTrees(), 1);
  EXPECT_EQ(TextOf(*userTree[0]), "((ape,bat),cat,dog)");
}

// One case: a suffix for the test's name, the input, and the message without its indent and line
// end.
struct RefusedTree {
  std::string name, commands, message;
};
class RefusedTreesTest : public TreeCommandsTest,
                         public testing::WithParamInterface<RefusedTree> {};

TEST_P(RefusedTreesTest, HaveTheirMessage) {
  EXPECT_EQ(Execute(GetParam().commands), ERROR);
  // Inside a block messages are indented by six spaces, outside by three; three fit both as a part
  // of the text.
  EXPECT_THAT(printed, HasSubstr("   " + GetParam().message + "\n"));
  EXPECT_EQ(numUserTrees(), 0);
}
// The keys a and A clash since case is ignored. TooManyEntries fails at the fifth key for four
// taxa, although a to e aren't taxa, because names are compared with the taxa when the command
// ends. Three branches at the outer level are read in other tests, but four there or three at an
// inner level are refused.
INSTANTIATE_TEST_SUITE_P(
    Commands, RefusedTreesTest,
    testing::Values(
        RefusedTree{"TreeOutsideBlock", "tree t = (1,2);",
                    "You must be in a trees block to read a tree"},
        RefusedTree{"TranslateOutsideBlock", "translate 1 ape;",
                    "You must be in a trees block to read a translate command"},
        RefusedTree{"SecondTable", "begin trees; translate 1 ape; translate 1 ape;",
                    "A translation has already been defined for this tree block"},
        RefusedTree{"RepeatedToken", "begin trees; translate a ape, A bat;",
                    "Already found name (A) in list"},
        RefusedTree{"RepeatedTaxon", "begin trees; translate 1 ape, 2 ape;",
                    "Already found name (ape) in list"},
        RefusedTree{"TooManyEntries", "begin trees; translate 1 a, 2 b, 3 c, 4 d, 5 e;",
                    "Too many entries in translation table. Maximum number of taxon names to "
                    "translate is 4"},
        RefusedTree{"Polytomy", "begin trees; tree t = (1,2,3,4);", "Taxa missing in tree"},
        RefusedTree{"InnerPolytomy", "begin trees; tree t = (1,(2,3,4));", "Taxa missing in tree"},
        RefusedTree{"CommentAfterName", "begin trees; tree t = (ape[&x],bat);",
                    "Expecting ': or , or )'"},
        RefusedTree{"EventsWithoutPlaces", "begin trees; tree t [&E e] = [&R] (1:1[&E e 2],2:1);",
                    "Expecting ':'"},
        RefusedTree{"Usertree", "usertree = ((ape:1,2),cat,dog);",
                    "Usertree command deprecated. Define the tree in a treeblock and use "
                    "'Startvals' instead."}),
    [](const auto& test) { return test.param.name; });

TEST_F(TreeCommandsTest, ARefusedTranslateCommandCanBeRepeated) {
  // Fails at the second key 1, with 1 and ape already in the table; the next translate command
  // starts by emptying it. The tree then names two of the four taxa, which is enough.
  EXPECT_EQ(ExecuteTrees("translate 1 ape, 1 bat;"), ERROR);
  EXPECT_EQ(ExecuteTrees("translate 1 ape, 2 bat; tree t = (1,2);"), NO_ERROR) << printed;
}

TEST_F(TreeCommandsTest, ShowUserTreesDrawsThem) {
  ASSERT_EQ(Execute("showusertrees;"), NO_ERROR);
  EXPECT_EQ(printed, "   No user trees have been defined\n");
  ASSERT_EQ(ExecuteTrees("tree t = ((1,2),3,4);"), NO_ERROR) << printed;
  ASSERT_EQ(Execute("showusertrees;"), NO_ERROR);
  EXPECT_THAT(printed, HasSubstr("\n   Tree #1 -- 't':\n\n"));
  for (const char* tip : {"ape (1)\n", "bat (2)\n", "cat (3)\n"}) {
    EXPECT_THAT(printed, HasSubstr(tip));
  }
  // The second line break is the one that DoShowUserTrees prints after each tree.
  EXPECT_THAT(printed, EndsWith("dog (4)\n\n"));
}

}  // namespace
}  // namespace kestrel
