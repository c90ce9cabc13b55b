/*
 * Tests the file lock and the one-line export on real files in the test folder.
 */
#include "seqtools/Vexil_SRC/toolbox/file_lock.hpp"

#include <stdexcept>

#include <gtest/gtest.h>

#include "common/testing/program_test.hpp"
#include "seqtools/Vexil_SRC/toolbox/iq_export.hpp"

namespace vexil {
namespace {

using FileLockTest = common::ProgramTest;
using IqExportTest = common::ProgramTest;

TEST_F(FileLockTest, OnlyOneHolderAtATime) {
  Write("data", "text");
  const std::string path = Folder() / "data";
  const auto noPause = std::chrono::milliseconds(0);
  EXPECT_EQ(Lock(path, noPause), 1);
  EXPECT_FALSE(Exists("data"));
  EXPECT_EQ(Read("data.locked"), "text");

  testing::internal::CaptureStderr();
  // The file now has its locked name, so all 30 tries fail; without a pause they take hardly any
  // time.
  EXPECT_EQ(Lock(path, noPause), 0);
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "File " + path + " not available,  Try later.\n\n");

  Unlock(path);
  EXPECT_EQ(Read("data"), "text");
  EXPECT_FALSE(Exists("data.locked"));
}

TEST_F(IqExportTest, WritesOneLine) {
  VexilRecord record;
  VexiltoIQ(Folder() / "iq", record);
  // Even an empty record leaves the two separating blanks and the line end.
  EXPECT_EQ(Read("iq"), "  \n");
  record.comments = "note";
  record.sequence = "ACGT";
  VexiltoIQ(Folder() / "iq", record);
  EXPECT_EQ(Read("iq"), "note  ACGT\n");
  EXPECT_THROW(VexiltoIQ(Folder() / "missing" / "iq", record), std::runtime_error);
  // This device can be opened but refuses the data, which reaches the error check behind the
  // writing rather than the one behind the opening.
  EXPECT_THROW(VexiltoIQ("/dev/full", record), std::runtime_error);
}

}  // namespace
}  // namespace vexil
