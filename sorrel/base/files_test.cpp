/*
 * Checks path splitting, failed output, the byte order mark and the life of an OutputFile, using
 * real files in the fixture's folder. The long test builds on one file step by step, so the order
 * of its steps matters.
 */
#include "sorrel/base/files.hpp"

#include <gtest/gtest.h>

#include "common/testing/program_test.hpp"
#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

struct BasenameCase {
  // `left` is what Basename leaves in the path it was given.
  std::string path, base, left;
};
class BasenameTest : public testing::TestWithParam<BasenameCase> {};

TEST_P(BasenameTest, CutsFoldersAndTrailingSlashes) {
  std::string path = GetParam().path;
  EXPECT_EQ(Basename(path), GetParam().base);
  EXPECT_EQ(path, GetParam().left);
}
INSTANTIATE_TEST_SUITE_P(Paths, BasenameTest,
                         testing::Values(BasenameCase{"a/b.phy", "b.phy", "a/b.phy"},
                                         BasenameCase{"a/b//", "b", "a/b"},
                                         BasenameCase{"b", "b", "b"}, BasenameCase{"//", "/", "/"},
                                         BasenameCase{"", ".", ""}));

class FilesTest : public common::ProgramTest {};

TEST_F(FilesTest, RefusesAnOutputFileThatCannotBeWritten) {
  EXPECT_THROW(OutputFile((Folder() / "missing" / "out.txt").string(), kOpenToWrite), RunEnd);
  // This device opens normally and refuses the text only when it is written out, so the flush in
  // Sorrel_Fprintf is what notices.
  FileStream full(std::fopen("/dev/full", "w"));
  ASSERT_TRUE(full);
  EXPECT_THROW(Sorrel_Fprintf(full.get(), "%s", "text"), RunEnd);
}

TEST_F(FilesTest, ReadsBehindAByteOrderMark) {
  // The literal is split because a hex escape takes in all hex digits that follow, the 3 included.
  Write("in.phy",
        "\xEF\xBB\xBF"
        "3 4");
  std::string name = Path("in.phy");
  EXPECT_EQ(std::fgetc(Openfile(name, kOpenToRead).get()), '3');
}

TEST_F(FilesTest, ReplacesAFileOnceThereIsSomethingToWrite) {
  const std::string name = (Folder() / "out.txt").string();
  const auto open = [&](Open_Mode mode) { return OutputFile(name, mode); };
  // The constructor creates the file to test it and must remove it again.
  open(kOpenToWrite);
  EXPECT_FALSE(Exists("out.txt"));
  Write("out.txt", "old\n");

  OutputFile appended = open(kOpenToAppend);
  Sorrel_Fprintf(appended.Stream(), "new\n");
  EXPECT_EQ(Read("out.txt"), "old\nnew\n");

  OutputFile replaced = open(kOpenToWrite);
  EXPECT_EQ(Read("out.txt"), "old\nnew\n");
  // The second line goes to the same open stream, so it doesn't wipe the first.
  for (const char* line : {"1\n", "2\n"}) Sorrel_Fprintf(replaced.Stream(), "%s", line);
  EXPECT_EQ(Read("out.txt"), "1\n2\n");
  replaced.ReplaceText("3\n");
  replaced.Close();
  EXPECT_EQ(Read("out.txt"), "3\n");

  OutputFile shared = open(kOpenToAppend);
  shared.ReplaceLast("", "tree\n");
  Sorrel_Fprintf(open(kOpenToAppend).Stream(), "other run\n");
  // The file has 36 characters by now, so the first search starts at 36 - (5 + 19) = 12. The old
  // text is at 2, before the other run's line, and only the second search finds it.
  shared.ReplaceLast("tree\n", "tree with supports\n");
  EXPECT_EQ(Read("out.txt"), "3\nother run\ntree with supports\n");

  open(kOpenToWrite).Close();  // the run had nothing to say, so what an older one said must go
  EXPECT_EQ(Read("out.txt"), "");
}

}  // namespace
}  // namespace sorrel
