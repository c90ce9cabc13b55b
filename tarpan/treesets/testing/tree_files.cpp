/*
 * Points the shared runFiles at the test's own folder and resets it afterwards, so that no
 * settings leak into the next test.
 */
#include "tarpan/treesets/testing/tree_files.hpp"

#include <fstream>
#include <iterator>

#include "tarpan/records/run_files.hpp"

namespace tarpan {

void TreeFilesTest::SetUp() {
  runFiles.workdir = Path("");
  runFiles.run_id = std::string(1, 'r');
  // ResultPath builds on the folder and the run id, so both are set before.
  runFiles.bipartitionsFileName = ResultPath("bipartitions");
  runFiles.bipartitionsFileNameBranchLabels = ResultPath("bipartitionsBranchLabels");
}

void TreeFilesTest::TearDown() { runFiles = {}; }

std::string TreeFilesTest::Write(const std::string& name, const std::string& text) const {
  FolderTest::Write(name, text);
  return Path(name);
}

std::string TreeFilesTest::Result(const std::string& kind) const {
  std::ifstream file(ResultPath(kind));
  // A file that cannot be opened reads as an empty string.
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace tarpan
