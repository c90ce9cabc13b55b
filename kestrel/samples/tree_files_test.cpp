/*
 * Writes small NEXUS files and checks which trees come out of them, or which message does. The
 * fixture defines four taxa first, because labels in the trees are matched against them, and then
 * holds standard output in a capture for the whole test. Printed() hands over what has been
 * captured so far, so each message is seen once.
 */
#include "kestrel/samples/tree_files.hpp"

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/polytomous_tree.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

class TreeFileTest : public KestrelTest {
 protected:
  void SetUp() override {
    ASSERT_EQ(Execute(DataBlock({"ape A", "bat-2 A", "cat A", "dog A"})), NO_ERROR) << printed;
    tree = AllocatePolyTree(taxa.numTaxa);
    // Starts after the data block has run, so the output of that command doesn't mix with the
    // messages under test.
    testing::internal::CaptureStdout();
  }
  void TearDown() override { testing::internal::GetCapturedStdout(); }

  static std::string Printed() {
    std::string text = testing::internal::GetCapturedStdout();
    // Taking the text ends the capture; a new one must run for later messages and for TearDown,
    // which ends it.
    testing::internal::CaptureStdout();
    return text;
  }

  TreeFile file;
  PolyTreePtr tree;
  Status status = NO_ERROR;
};

TEST_F(TreeFileTest, ReadsTheLastTreesBlock) {
  // The file holds traps for the scan: a Param comment in front of the taxa block, an older trees
  // block, and a semicolon inside a comment, which must not end the tree statement.
  Write("a.t",
        "#NEXUS\n[ID: 1]\n[Param: tree{1,3}]\nbegin taxa; dimensions ntax=4; end;\n"
        "begin trees; tree old = (ape,cat,dog); end;\n"
        "begin trees;\n translate 1 cat,\n 2 'bat-2', 3 dog, 4 ape;\n"
        " tree * a [it; goes on] = [&U] ((1:1,2:1):1,\n 3:1,4:1);\n"
        " tree b = [&U] ((1:1,3:1):2,2:1,4:1);\n tree c = [&U] ((1:1,4:1):3,2:1,3:1);\nEnd;\n");
  ASSERT_EQ(file.Open("a.t"), NO_ERROR) << Printed();
  EXPECT_EQ(file.NumTreeBlocks(), 2);
  EXPECT_EQ(file.NumTrees(), 3);
  EXPECT_EQ(file.ParamName(), "tree{1,3}");
  EXPECT_TRUE(file.HasBrlens());
  // The table lists the same four taxa in another order, which doesn't count as a difference.
  EXPECT_FALSE(file.Translation().isTranslateDiff);
  ASSERT_TRUE(file.Next(*tree, status)) << Printed();
  EXPECT_EQ(tree->name, "a");
  EXPECT_EQ(tree->allDownPass[1]->label, "bat-2");
  // Label 2 stands for bat-2, the second taxon of the data block, whose index counted from 0 is 1.
  EXPECT_EQ(tree->allDownPass[1]->index, 1);
  file.Skip(1);
  ASSERT_TRUE(file.Next(*tree, status));
  EXPECT_EQ(tree->name, "c");
  EXPECT_FALSE(file.Next(*tree, status));
  EXPECT_EQ(status, NO_ERROR);
}

TEST_F(TreeFileTest, TellsOfATreeThatCannotBeRead) {
  Write("a.t", "#NEXUS\nbegin trees; tree a = (ape,cat,emu); end;\n");
  // Open counts the tree statements without parsing them, so the unknown taxon comes to light in
  // Next.
  ASSERT_EQ(file.Open("a.t"), NO_ERROR) << Printed();
  EXPECT_FALSE(file.Next(*tree, status));
  EXPECT_EQ(status, ERROR);
  EXPECT_THAT(Printed(), HasSubstr("Could not find taxon 'emu' in list of taxa\n"));
}

TEST_F(TreeFileTest, RefusesFilesWithoutWholeBlocks) {
  struct Case {
    const char* text;
    const char* message;
  };
  const std::vector<Case> cases = {
      {"begin trees; tree a = (ape,cat,dog);\n", "Unterminated tree block in file a.t."},
      {"begin trees; tree a = (ape,cat,dog); end;\n[end", "Unterminated comment in file a.t\n"},
      {"begin trees; tree a = (ape,cat,dog); end; end;", "inappropriate \"End\" statement"},
      {"tree a = (ape,cat,dog);", "\"Tree\" statement that is not in a tree block\n"},
      {"begin trees; end;", "No trees were found in last tree block of file a.t\n"},
      {"begin trees; translate 1 ape, 1 cat; end;", "Already found name (1) in list\n"},
      {"begin trees; translate 1, 2 cat; end;", "need a label and a taxon name\n"},
      {"begin trees; translate 1 ape, 2; end;", "need a label and a taxon name\n"},
  };
  // All cases go through the same `file`, so Open must also start cleanly after a failure.
  for (const auto& [text, message] : cases) {
    Write("a.t", std::string("#NEXUS\n") + text);
    EXPECT_EQ(file.Open("a.t"), ERROR) << text;
    EXPECT_THAT(Printed(), HasSubstr(message));
  }
}

}  // namespace
}  // namespace kestrel
