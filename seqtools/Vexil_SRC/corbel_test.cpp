/*
 * Runs the program Corbel on small record files and checks its exit status, its output, its
 * messages and the counts in .phylomask. RunOn writes the text to the file "records" and passes
 * that name to the program.
 */
#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"

namespace vexil {
namespace {

using testing::HasSubstr;
using testing::MatchesRegex;

class CorbelTest : public common::ProgramTest {
 protected:
  common::Outcome RunOn(const std::string& text) const {
    Write("records", text);
    return Run({"Corbel", "records"});
  }
};

// Without its outer gaps the first sequence covers the columns 2 to 11, the second 4 to 15. Of the
// 14 columns from 2 to 15 both cover 8, which gives 00111111110000 and the offset 2.
const std::string kTwoRecords =
    "{\ncontig \"c1\"\nsequence \"--ACGTUacgtu--\"\n}\n"
    "{\noffset 4\nsequence \"NRYSWKMBDHVn\"\n}\n";

TEST_F(CorbelTest, MasksTheColumnsThatAllRecordsCover) {
  const common::Outcome run = RunOn(kTwoRecords);
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.errors, "");
  EXPECT_THAT(run.output, MatchesRegex("\\{\n"
                                       "type\t\t\"MASK\"\n"
                                       "name\t\t\"Mask\"\n"
                                       "sequence-ID\t\"[^\"]*:0:[0-9]+\"\n"
                                       "sequence\t\"00111111110000\"\n"
                                       "contig\t\t\"c1\"\n"
                                       "strandedness\t1\n"
                                       "direction\t1\n"
                                       "offset\t\t2\n"
                                       "group-ID\t0\n"
                                       "walk\t\t\"FALSE\"\n"
                                       "\\}\n"));
  EXPECT_EQ(Read(".phylomask"), "Number of 1s in mask: 8\nNumber of 0s in mask: 6\n\n");
}

TEST_F(CorbelTest, OtherCharactersDoNotCoverAColumn) {
  // Only gaps at the ends are cut off, so the inner '-' stays a column and gets a 0 like the five
  // characters behind it.
  EXPECT_THAT(RunOn("{\nsequence \"AC-?*x.\xff"
                    "GT\"\n}\n")
                  .output,
              HasSubstr("sequence\t\"1100000011\"\n"));
}

TEST_F(CorbelTest, AWrongDateLeavesTheMaskAsItIs) {
  const common::Outcome run = RunOn("{\ncreation-date 13/1/95\nsequence \"ACGT\"\n}\n");
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.errors, "invalid month 13/1/95\n\n");
  EXPECT_THAT(run.output, HasSubstr("sequence\t\"1111\"\n"));
}

TEST_F(CorbelTest, AFileThatEndsInsideARecordIsNoSuccess) {
  const std::string message = "ReadRecord(): incomplete record.\n";
  for (const std::size_t cut : {1, 8}) {  // behind the last sequence and inside it
    // The 2 takes off the last brace and its line end. A cut of 1 also removes the line end before
    // them, a cut of 8 the quote and six letters as well.
    const common::Outcome run = RunOn(kTwoRecords.substr(0, kTwoRecords.size() - cut - 2));
    EXPECT_EQ(run.status, 1);
    EXPECT_EQ(run.errors, message);
    EXPECT_THAT(run.output, HasSubstr("\"MASK\""));
  }
}

TEST_F(CorbelTest, RefusesWhatHoldsNoMask) {
  EXPECT_EQ(Run({"Corbel", "missing"}).errors, "Can't open sequence-file missing.\n");
  EXPECT_EQ(RunOn("text\n").errors, "No record can be read from records.\n");
  // Two elements allow a span of 100000002 columns, and this one has 2000000001.
  EXPECT_EQ(RunOn("{\nsequence \"A\"\n}\n{\nsequence \"A\"\noffset 2000000000\n}\n").errors,
            "The records lie too far apart: they span the columns 0 to 2000000000.\n"
            "Failed to make consensus.\n");
  // The file "records" still holds the two distant records from the run above.
  for (const std::string argument : {"missing", "records", "."}) {
    EXPECT_EQ(Run({"Corbel", argument}).status, 1);
  }
  EXPECT_EQ(Run({"Corbel"}).status, 1);
}

}  // namespace
}  // namespace vexil
