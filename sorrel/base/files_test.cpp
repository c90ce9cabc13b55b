#include "sorrel/base/files.hpp"

#include <gtest/gtest.h>

#include "common/testing/program_test.hpp"
#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

struct BasenameCase {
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
  std::string name = (Folder() / "missing" / "out.txt").string();
  EXPECT_THROW(Openfile(name, kOpenToWrite), RunEnd);
  FileStream full(std::fopen("/dev/full", "w"));
  ASSERT_TRUE(full);
  EXPECT_THROW(Sorrel_Fprintf(full.get(), "%s", "text"), RunEnd);
}

TEST_F(FilesTest, AppendsAfterTheOldText) {
  std::string name = (Folder() / "out.txt").string();
  for (const Open_Mode mode : {kOpenToWrite, kOpenToAppend}) {
    FileStream stream = Openfile(name, mode);
    Sorrel_Fprintf(stream.get(), "%d\n", mode);
    CloseOutput(stream);
  }
  EXPECT_EQ(Read("out.txt"), "1\n2\n");
}

}  // namespace
}  // namespace sorrel
