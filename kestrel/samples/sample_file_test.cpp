/*
 * Checks what is on the disk after each Write, while the SampleFile is still open, both in normal
 * use and when a write fails halfway.
 */
#include "kestrel/samples/sample_file.hpp"

#include <gmock/gmock.h>

#include "common/testing/full_disk.hpp"
#include "common/testing/program_test.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/settings.hpp"

namespace kestrel {
namespace {

class SampleFileTest : public common::ProgramTest {
 protected:
  SampleFileTest() { settings.workingDir = Folder().string() + "/"; }
  ~SampleFileTest() override { settings.workingDir.clear(); }
};

TEST_F(SampleFileTest, IsClosedAtAnyTime) {
  Write("a.t", "before\n");
  SampleFile file(OpenOwnFile("a.t"), "a.t", "end;\n");
  EXPECT_EQ(file.Write("one\n"), NO_ERROR);
  EXPECT_EQ(Read("a.t"), "before\none\nend;\n");
  EXPECT_EQ(file.Write("two\n"), NO_ERROR);
  EXPECT_EQ(Read("a.t"), "before\none\ntwo\nend;\n");
  EXPECT_EQ(file.Close(), NO_ERROR);
}

TEST_F(SampleFileTest, KeepsWholeTextsOnAFullDisk) {
  SampleFile file(OpenTextFileW("a.t"), "a.t", "end;\n");
  EXPECT_EQ(file.Write("tree 1;\n"), NO_ERROR);
  {
    // The file has 8 + 5 = 13 bytes by now. The next text starts at 8 and would end with its
    // closing text at 21, beyond the 16 given here, so the write breaks off and the old end has to
    // be restored.
    const common::FullDisk fullDisk(16);
    EXPECT_EQ(file.Write("tree 2;\n"), ERROR);
  }
  EXPECT_EQ(Read("a.t"), "tree 1;\nend;\n");
  EXPECT_EQ(file.Write("tree 3;\n"), NO_ERROR);
  EXPECT_EQ(Read("a.t"), "tree 1;\ntree 3;\nend;\n");
}

}  // namespace
}  // namespace kestrel
