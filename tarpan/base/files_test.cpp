/*
 * Checks that AppendResult drops old content at its first write only, and that a failed write
 * leaves the file as it was.
 */
#include "tarpan/base/files.hpp"

#include "common/testing/folder_test.hpp"
#include "common/testing/full_disk.hpp"
#include "tarpan/base/run_end.hpp"

namespace tarpan {
namespace {

class AppendResultTest : public common::FolderTest {};

TEST_F(AppendResultTest, ReplacesOnlyWhatAnEarlierRunWrote) {
  // Written without AppendResult, so it counts as left by an earlier run.
  Write("trees", "old tree\n");
  AppendResult(Path("trees"), "tree 0\n");
  AppendResult(Path("trees"), "tree 1\n");
  EXPECT_EQ(Read("trees"), "tree 0\ntree 1\n");
}

TEST_F(AppendResultTest, LeavesNoHalfTreeOnAFullDisk) {
  AppendResult(Path("trees"), "tree 0\n");
  {
    const common::FullDisk disk(10);
    EXPECT_THROW(AppendResult(Path("trees"), "tree 1\n"), RunEnd);
  }
  EXPECT_EQ(Read("trees"), "tree 0\n");
}

}  // namespace
}  // namespace tarpan
