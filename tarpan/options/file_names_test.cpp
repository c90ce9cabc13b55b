/*
 * Checks the names that makeFileNames builds and the two cases in which it refuses a run. Each
 * test works in a folder of its own, with the run name and directory put straight into the globals
 * instead of through get_args.
 */
#include "tarpan/options/file_names.hpp"

#include <fstream>

#include <gmock/gmock.h>

#include "common/testing/folder_test.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

// The run name r.1 has a dot, so the tests also cover a name that must not be cut at its own dot.
class FileNamesTest : public common::FolderTest {
 protected:
  void SetUp() override {
    runFiles.run_id = "r.1";
    runFiles.workdir = folder_;
  }
  // Both are global and would carry over into the next test.
  void TearDown() override {
    runFiles = {};
    infoFile = {};
  }
  // EXPECT_THROW catches the RunEnd, so the captured text is fetched in any case.
  static std::string MessageOfRefusal() {
    testing::internal::CaptureStdout();
    EXPECT_THROW(makeFileNames(), RunEnd);
    return testing::internal::GetCapturedStdout();
  }

  // Initialised before SetUp, which copies it. The tests and PathOf both append file names to it
  // directly.
  std::string folder_ = Path("");
};

TEST_F(FileNamesTest, EndInTheNameOfTheRun) {
  makeFileNames();
  EXPECT_EQ(infoFile.infoFileName, folder_ + "Tarpan_info.r.1");
  EXPECT_EQ(runFiles.permFileName, folder_ + "Tarpan_parsimonyTree.r.1");
}

// The content of the file doesn't matter, only that it exists.
TEST_F(FileNamesTest, BelongToOneRun) {
  std::ofstream(folder_ + "Tarpan_info.r.1") << "old\n";
  EXPECT_EQ(MessageOfRefusal(),
            "Tarpan output files with the run ID <r.1> already exist \nin directory " + folder_ +
                " ...... exiting\n");
}

// None of these inputs is created, since the names alone decide. bestTree is no kind that
// makeFileNames sets, but it has the form of a result. In the second loop, "r" is too short,
// "r.10" has a digit too many and the last lacks the prefix; a RunEnd there would fail the test.
TEST_F(FileNamesTest, AreNotReadByTheSameRun) {
  for (const char* own : {"Tarpan_bestTree.r.1", "Tarpan_result.r.1.RUN.3", "./Tarpan_log.r.1"}) {
    runFiles.bootStrapFile = folder_ + own;
    EXPECT_THAT(MessageOfRefusal(), testing::HasSubstr("would be overwritten")) << own;
  }
  for (const char* other : {"Tarpan_bestTree.r", "Tarpan_bestTree.r.10", "r.1"}) {
    runFiles.bootStrapFile = folder_ + other;
    makeFileNames();
  }
}

}  // namespace
}  // namespace tarpan
