/*
 * Runs handleExcludeFile on small alignments and compares its messages, the status and the files
 * it writes. Exclude writes the list of regions and runs the step on the tr_ that ReadAlignment
 * filled before. Refused lists are covered by a table of cases, which must end the run without an
 * alignment file.
 */
#include "tarpan/alignment/exclusion_file.hpp"

#include <gmock/gmock.h>

#include "tarpan/alignment/testing/alignment_test.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;

class ExclusionTest : public AlignmentTest {
 protected:
  std::string Exclude(const std::string& regions) {
    runFiles.excludeFileName = WriteInput("out", regions);
    return OutputOf([&] { handleExcludeFile(tr_, adef_); });
  }
};

TEST_F(ExclusionTest, WritesWhatIsLeft) {
  GivePartitions("DNA, a = 1-4,9\nGTR, b = 5 - 6\nWAGF, c = 8\nMULTI, d = 7");
  GiveStructure("(()).....");
  ReadAlignment("4 9\na acgtRR1RA\nb ACGNAA0AN\nc ACGTAA0A-\nd ACGTAA0AX\n");
  // Blank, tab and newline separate regions alike. Column 3 is listed twice but counted once,
  // which makes 3 columns.
  const std::string output = Exclude("2-2\t3-3\n3-3 8-8");
  EXPECT_EQ(status_, 0);
  EXPECT_THAT(output, HasSubstr("Exclude regions 1 and 2 overlap at position 3 (already excluded 1 "
                                "times)\nYou have excluded 3 out of 9 columns\n"));
  EXPECT_EQ(Read("a.phy.out"), "4 6\na ATRR1A\nb A-AA0-\nc ATAA0-\nd ATAA0-\n");
  // Columns 1, 4, 5, 6, 7 and 9 become 1 to 6. Partition c had only column 8 and drops out.
  EXPECT_EQ(Read("parts.out"), "DNA, a = 1-2,6\nGTR, b = 3-4\nMULTI, d = 5\n");
  EXPECT_EQ(Read("structure.out"), "()....\n");
}

TEST_F(ExclusionTest, FreesTheColumnWhosePartnerGoes) {
  GiveStructure("(().)");
  ReadAlignment("4 5\na AAAAA\nb CCCCC\nc GGGGG\nd TTTTT\n");
  Exclude("1-1");
  EXPECT_EQ(Read("structure.out"), "()..\n");
}

TEST_F(ExclusionTest, AFileThatCantBeReadIsNoEmptyOne) {
  ReadAlignment("4 5\na AAAAA\nb CCCCC\nc GGGGG\nd TTTTT\n");
  // On Linux a folder can be opened for reading, but the read itself fails. Taken for an empty
  // list, it would exclude nothing and pass.
  runFiles.excludeFileName = Folder();
  EXPECT_THAT(OutputOf([&] { handleExcludeFile(tr_, adef_); }), HasSubstr("can not be read"));
  EXPECT_EQ(status_, -1);
}

struct ExclusionCase {
  // The name becomes part of the test's name, so it must be unique and have no blanks.
  std::string name, regions, message;
};
class RefusedExclusionTest : public ExclusionTest,
                             public testing::WithParamInterface<ExclusionCase> {};

TEST_P(RefusedExclusionTest, EndsTheRunWithItsMessage) {
  ReadAlignment("4 5\na AAAAA\nb CCCCC\nc GGGGG\nd TTTTT\n");
  EXPECT_THAT(Exclude(GetParam().regions), HasSubstr(GetParam().message));
  EXPECT_EQ(status_, -1);
  EXPECT_FALSE(Exists("a.phy.out"));
}
// Regions count from 0, so 4-2 is region 1. With five columns, 5-6 goes one too far, and 3-5 with
// 1-2 leaves nothing.
INSTANTIATE_TEST_SUITE_P(
    Texts, RefusedExclusionTest,
    testing::Values(ExclusionCase{"Blank", "1 -2", "exclude file must have format"},
                    ExclusionCase{"Unfinished", "1-2 3-", "exclude file must have format"},
                    ExclusionCase{"OneNumber", "1-2 3", "exclude file must have format"},
                    ExclusionCase{"Backwards", "1-1 4-2",
                                  "region 1\nlower bound 4 is greater than upper bound 2\n"},
                    ExclusionCase{"Zero", "0-2", "lower bound must be greater than 0"},
                    ExclusionCase{"Beyond", "5-6", "upper bound 6 must be smaller than 6\n"},
                    ExclusionCase{"Everything", "3-5 1-2", "You have excluded all sites"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan
