/*
 * Reads records from strings, writes them back, and compares texts, fields, results and messages.
 * kFullRecord is at once input and expected output, so a change of the written layout has to be
 * made in it too. Read checks the result of ReadRecord: 1 for a good record, 0 for a damaged one,
 * -1 when no more comes.
 */
#include <sstream>

#include <gtest/gtest.h>

#include "seqtools/Vexil_SRC/record_reader.hpp"
#include "seqtools/Vexil_SRC/record_writer.hpp"

namespace vexil {
namespace {

VexilRecord Read(const std::string& text, int expectedResult = 1) {
  std::istringstream stream(text);
  VexilRecord record;
  EXPECT_EQ(ReadRecord(stream, record), expectedResult) << text;
  return record;
}

std::string Written(const VexilRecord& record) {
  std::ostringstream stream;
  WriteRecord(stream, record);
  return stream.str();
}

std::string CapturedErrors(const std::string& text, int expectedResult) {
  testing::internal::CaptureStderr();
  Read(text, expectedResult);
  return testing::internal::GetCapturedStderr();
}

// Every field with a value, in the layout of a written file.
const std::string kFullRecord =
    "{\n"
    "type\t\t\"DNA\"\n"
    "status\t\t\"two words\"\n"
    "name\t\t\"rec\"\n"
    "sequence-ID\t\"id\"\n"
    "sequence\t\"ACGTACGTACGTACGTACGTACGTACGTACGTACGTACGTACGTACGTACGTACGTACGT\n"
    "N\"\n"
    "creation-date\t12/25/95  22:30:15\n"
    "creator\t\t\"me\"\n"
    "film\t\t\"f\"\n"
    "membrane\t\"m\"\n"
    "laneset\t\t3\n"
    "source-ID\t\"s\"\n"
    "contig\t\t\"c\"\n"
    "strandedness\t2\n"
    "direction\t-1\n"
    "offset\t\t-7\n"
    "comments\t\"\n"
    "first line\n"
    "  second {line}\"\n"
    "gel\t\"some } text\"\n"
    "run 17\n"
    "group-number\t4\n"
    "barcode\t\t\"P-123\"\n"
    "orig_direction\t1\n"
    "orig_strand\t2\n"
    "probing-date\t1/2/101  \n"
    "autorad-date\t1/3/96  0:0:0\n"
    "group-ID\t5\n"
    "walk\t\t\"TRUE\"\n"
    "}\n";

TEST(RecordFilesTest, ARecordComesBackAsItWasWritten) {
  EXPECT_EQ(Written(Read(kFullRecord)), kFullRecord);
  // substr(2) drops the "{\n", which the text in front replaces: what stands before the brace is
  // skipped.
  EXPECT_EQ(Written(Read("some text\n\n  seq {\n" + kFullRecord.substr(2))), kFullRecord);
}

TEST(RecordFilesTest, LineEndsOfOtherSystemsMakeNoDifference) {
  std::string text;
  for (const char character : kFullRecord)
    text += character == '\n' ? "\r\n" : std::string(1, character);
  EXPECT_EQ(Written(Read(text)), kFullRecord);
}

TEST(RecordFilesTest, InitialValuesThatAreWritten) {
  // Only the name is given; the other lines show the fields that are written with their initial
  // values, even an empty sequence.
  EXPECT_EQ(Written(Read("{\nname x\n}")),
            "{\ntype\t\t\"DNA\"\nname\t\t\"x\"\nsequence\t\"\"\nstrandedness\t1\ndirection\t1\n"
            "offset\t\t0\ngroup-ID\t0\nwalk\t\t\"FALSE\"\n}\n");
}

TEST(RecordFilesTest, WritesChosenFieldsInTheirOrder) {
  const VexilRecord record = Read(kFullRecord);
  std::ostringstream stream;
  // 14 is offset and 2 is name in the field table. The order of the numbers decides, not that of
  // the table.
  EXPECT_EQ(WriteRecord(stream, record, std::array{14, 2}), 1);
  EXPECT_EQ(stream.str(), "{\noffset\t\t-7\nname\t\t\"rec\"\n}\n");
  EXPECT_EQ(WriteRecord(stream, VexilRecord(), std::array{2, 4}), 0);
}

TEST(RecordFilesTest, CutsLongTexts) {
  const VexilRecord record =
      Read("{\nname " + std::string(40, 'n') + "\nbarcode \"" + std::string(20, 'b') + "\"\n}\n");
  // A TextField holds 31 characters unless the field table says otherwise, as it does for barcode
  // with 15.
  EXPECT_EQ(record.name, std::string(31, 'n'));
  EXPECT_EQ(record.barcode, std::string(15, 'b'));
}

TEST(RecordFilesTest, ABraceBehindTheLastFieldClosesTheRecord) {
  EXPECT_EQ(Read("{\noffset 5}\n").offset, 5);
  EXPECT_EQ(Read("{\nname abc}\n").name, "abc");
  EXPECT_EQ(Read("{\nsequence \"ACGT\" },\n").sequence, "ACGT");
  // Neither brace may be written back: it would close the record in front of later fields.
  EXPECT_EQ(Read("{\ngel 4 }\n").baggage, "gel 4 \n");
  // gel is no key of the field table, so its line goes to the baggage; the brace's own line adds
  // nothing there.
  EXPECT_EQ(Read("{\ngel 4\n  }\n").baggage, "gel 4\n");
}

TEST(RecordFilesTest, LongTextsMayRunOverSeveralLines) {
  // A second sequence replaces the first, while a second comments field is appended. Line breaks
  // vanish from a sequence; comments keep them but lose blank lines.
  const VexilRecord record = Read(
      "{\n"
      "sequence \"old\"\n"
      "sequence \"AC\n\nGT\n-A\" \n"
      "comments \"one {brace}\n   \ntwo\"\n"
      "comments \"three\"\n"
      "}\n");
  EXPECT_EQ(record.sequence, "ACGT-A");
  EXPECT_EQ(record.comments, "one {brace}\ntwothree");
}

TEST(RecordFilesTest, AWrongDateCostsOnlyTheDate) {
  testing::internal::CaptureStderr();
  const VexilRecord record = Read("{\ncreation-date 13/1/95\nsequence \"ACGT\"\n}\n");
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "invalid month 13/1/95\n\n");
  // strToDate has already stored month 13 when it refuses, but none of that may stay in the
  // record.
  EXPECT_EQ(record.creation_date, Date());
  EXPECT_EQ(record.sequence, "ACGT");
}

TEST(RecordFilesTest, TellsDamagedRecordsFromTheEnd) {
  const std::string incomplete = "ReadRecord(): incomplete record.\n";
  EXPECT_EQ(CapturedErrors("{\nname a\nsequence \"ACGT\nAC", 0), incomplete);
  // The result -1 also comes at the plain end, so here only the message tells that a record was
  // begun.
  EXPECT_EQ(CapturedErrors("{\nname a\n\n", -1), incomplete);
  // The number would fit the 64-bit member, but the reader's limit is lower.
  EXPECT_EQ(CapturedErrors("{\noffset 99999999999\n}\n", 0), "invalid number 99999999999\n");
  EXPECT_EQ(CapturedErrors("no record here\n", -1), "");
}

}  // namespace
}  // namespace vexil
