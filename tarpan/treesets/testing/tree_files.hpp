#pragma once

#include <string>

#include <gmock/gmock.h>

#include "common/testing/folder_test.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {

// Runs of analyses that read and write tree files, in a folder of their own.
class TreeFilesTest : public common::FolderTest {
 protected:
  void SetUp() override;
  void TearDown() override;

  // Writes a file and returns its path.
  std::string Write(const std::string& name, const std::string& text) const;
  // The text of a result file, which is named Tarpan_KIND.r.
  std::string Result(const std::string& kind) const;

  // What analysis(tr, path, adef) prints, for a file with these trees.
  template <class Analysis>
  std::string Run(TestTree& tree, const Analysis& analysis, const std::string& trees) const {
    const std::string path = Write("trees", trees);
    testing::internal::CaptureStdout();
    analysis(tree.tr, path, tree.adef);
    return testing::internal::GetCapturedStdout();
  }
  // The same for trees that it refuses.
  template <class Analysis>
  std::string RunRefused(TestTree& tree, const Analysis& analysis, const std::string& trees) const {
    const std::string path = Write("trees", trees);
    testing::internal::CaptureStdout();
    EXPECT_THROW(analysis(tree.tr, path, tree.adef), RunEnd);
    return testing::internal::GetCapturedStdout();
  }
};

}  // namespace tarpan
