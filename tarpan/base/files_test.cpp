#include "tarpan/base/files.hpp"

#include <filesystem>
#include <fstream>
#include <iterator>

#include <gtest/gtest.h>

namespace tarpan {
namespace {

TEST(AppendResultTest, ReplacesOnlyWhatAnEarlierRunWrote) {
  const std::string path = testing::TempDir() + "tarpan_append_result";
  std::ofstream(path) << "old tree\n";
  AppendResult(path, "tree 0\n");
  AppendResult(path, "tree 1\n");
  std::ifstream file(path);
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}), "tree 0\ntree 1\n");
  std::filesystem::remove(path);
}

}  // namespace
}  // namespace tarpan
