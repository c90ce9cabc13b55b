#include "tarpan/base/files.hpp"

#include "common/testing/folder_test.hpp"

namespace tarpan {
namespace {

class AppendResultTest : public common::FolderTest {};

TEST_F(AppendResultTest, ReplacesOnlyWhatAnEarlierRunWrote) {
  Write("trees", "old tree\n");
  AppendResult(Path("trees"), "tree 0\n");
  AppendResult(Path("trees"), "tree 1\n");
  EXPECT_EQ(Read("trees"), "tree 0\ntree 1\n");
}

}  // namespace
}  // namespace tarpan
