#include "tarpan/base/console.hpp"

#include <filesystem>
#include <fstream>
#include <sstream>

#include <gmock/gmock.h>

#include "tarpan/base/run_end.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;

class InfoFileTest : public testing::Test {
 protected:
  void SetUp() override {
    folder_ = testing::TempDir() + "tarpan_info_file";
    std::filesystem::remove_all(folder_);
    std::filesystem::create_directories(folder_);
    infoFile = {.infoFileName = folder_ + "/Tarpan_info.r"};
  }
  void TearDown() override {
    infoFile = {};
    std::filesystem::remove_all(folder_);
  }
  static std::string Content() {
    std::ostringstream text;
    text << std::ifstream(infoFile.infoFileName).rdbuf();
    return text.str();
  }

  std::string folder_;
};

TEST_F(InfoFileTest, KeepsEveryLine) {
  testing::internal::CaptureStdout();
  printBothOpen("tree %d\n", 1);
  printBothOpen("%s\n", "100% done");
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "tree 1\n100% done\n");
  EXPECT_EQ(Content(), "tree 1\n100% done\n");
}

TEST_F(InfoFileTest, IsNotSharedWithAnotherRun) {
  std::ofstream(infoFile.infoFileName) << "theirs\n";
  testing::internal::CaptureStdout();
  EXPECT_THROW(printBothOpen("ours\n"), RunEnd);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("Another run has just created"));
  EXPECT_EQ(Content(), "theirs\n");
}

}  // namespace
}  // namespace tarpan
