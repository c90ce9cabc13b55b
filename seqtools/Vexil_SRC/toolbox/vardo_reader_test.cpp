/*
 * Feeds both Vardo readers from strings and checks the records they build.
 */
#include "seqtools/Vexil_SRC/toolbox/vardo_reader.hpp"

#include <sstream>
#include <vector>

#include <gtest/gtest.h>

namespace vexil {
namespace {

TEST(VardoReaderTest, ReadsAllSequences) {
  // Covers a line before the first header, blanks after '<', an empty line and a row of gaps
  // alone: "--" and "-T-" add 2 and 1 to the second offset.
  std::istringstream stream("ignored\n#first>\n--AC\nG\n#second<  \n\n--\n-T-\n");
  std::vector<VexilRecord> records;
  ASSERT_EQ(ReadVardotoVexil(stream, records), 2);
  EXPECT_EQ(records[0].sequence_id, "first");
  EXPECT_EQ(records[0].direction, 1);
  EXPECT_EQ(records[0].offset, 2);
  EXPECT_EQ(records[0].sequence, "ACG");
  EXPECT_EQ(records[1].direction, 2);
  EXPECT_EQ(records[1].offset, 3);
  EXPECT_EQ(records[1].sequence, "T-");
}

TEST(VardoReaderTest, ReadsOneSequence) {
  std::istringstream stream("sequence-ID  id7 x\n#name more\nACG\nT\n");
  VexilRecord record;
  EXPECT_EQ(ReadVardo(stream, record), -1);
  EXPECT_EQ(record.sequence_id, "id7");
  EXPECT_EQ(record.name, "name");
  EXPECT_EQ(record.sequence, "ACGT");

  // The record still holds ACGT from the first read, so the failure shows that a '#' line clears
  // the old sequence.
  std::istringstream empty("#name\n");
  testing::internal::CaptureStderr();
  EXPECT_EQ(ReadVardo(empty, record), 0);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "\nSequence is empty.\n");
}

}  // namespace
}  // namespace vexil
