#include "tarpan/treesets/testing/tree_files.hpp"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "tarpan/records/run_files.hpp"

namespace tarpan {

void TreeFilesTest::SetUp() {
  const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
  std::string name = std::string(test.test_suite_name()) + "_" + test.name();
  std::ranges::replace(name, '/', '_');
  folder_ = testing::TempDir() + "tarpan_" + name + "/";
  std::filesystem::remove_all(folder_);
  std::filesystem::create_directories(folder_);
  runFiles.workdir = folder_;
  runFiles.run_id = std::string(1, 'r');
  runFiles.bipartitionsFileName = ResultPath("bipartitions");
  runFiles.bipartitionsFileNameBranchLabels = ResultPath("bipartitionsBranchLabels");
}

void TreeFilesTest::TearDown() {
  runFiles = {};
  std::filesystem::remove_all(folder_);
}

std::string TreeFilesTest::Write(const std::string& name, const std::string& text) const {
  std::ofstream(folder_ + name) << text;
  return folder_ + name;
}

std::string TreeFilesTest::Result(const std::string& kind) const {
  std::ifstream file(ResultPath(kind));
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace tarpan
