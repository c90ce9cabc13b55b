#pragma once

#include <string>

#include <gmock/gmock.h>

#include "common/testing/folder_test.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {

// Runs of analyses that read and write tree files.
class TreeFilesTest : public common::FolderTest {
 protected:
  TreeFilesTest() {
    runFiles.workdir = Path("");
    runFiles.run_id = std::string(1, 'r');
    runFiles.bipartitionsFileName = ResultPath("bipartitions");
    runFiles.bipartitionsFileNameBranchLabels = ResultPath("bipartitionsBranchLabels");
  }
  ~TreeFilesTest() override { runFiles = {}; }

  std::string Result(const std::string& kind) const { return Read("Tarpan_" + kind + ".r"); }

  // What analysis(tr, path, adef) prints, for a file with these trees.
  template <class Analysis>
  std::string Run(TestTree& tree, const Analysis& analysis, const std::string& trees) const {
    Write("trees", trees);
    testing::internal::CaptureStdout();
    analysis(tree.tr, Path("trees"), tree.adef);
    return testing::internal::GetCapturedStdout();
  }
  // The same for trees that it refuses.
  template <class Analysis>
  std::string RunRefused(TestTree& tree, const Analysis& analysis, const std::string& trees) const {
    const auto refuse = [&](treeInstance& tr, const std::string& path, const analysisDef& adef) {
      EXPECT_THROW(analysis(tr, path, adef), RunEnd);
    };
    return Run(tree, refuse, trees);
  }
};

}  // namespace tarpan
