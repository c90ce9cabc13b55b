/*
 * Checks that report lines reach the screen and the info file alike, and that a file which this
 * run didn't create stays untouched.
 */
#include "tarpan/base/console.hpp"

#include <gmock/gmock.h>

#include "common/testing/folder_test.hpp"
#include "tarpan/base/run_end.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;

class InfoFileTest : public common::FolderTest {
 protected:
  InfoFileTest() { infoFile = {.infoFileName = Path("Tarpan_info.r")}; }
  // `infoFile` is global, so it is reset to an empty name and later tests don't write to this
  // folder.
  ~InfoFileTest() override { infoFile = {}; }
};

TEST_F(InfoFileTest, KeepsEveryLine) {
  testing::internal::CaptureStdout();
  printBothOpen("tree %d\n", 1);
  // The percent sign comes in as an argument, so it would show if the finished text were formatted
  // again.
  printBothOpen("%s\n", "100% done");
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "tree 1\n100% done\n");
  EXPECT_EQ(Read("Tarpan_info.r"), "tree 1\n100% done\n");
}

TEST_F(InfoFileTest, IsNotSharedWithAnotherRun) {
  Write("Tarpan_info.r", "theirs\n");
  testing::internal::CaptureStdout();
  EXPECT_THROW(printBothOpen("ours\n"), RunEnd);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("Another run has just created"));
  EXPECT_EQ(Read("Tarpan_info.r"), "theirs\n");
}

}  // namespace
}  // namespace tarpan
