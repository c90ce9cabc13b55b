/*
 * Feeds small alignments to checkSequences and WarnAboutNucleotides and compares the printed text,
 * the files written and the exit status. Partitions and weights are set before ReadAlignment,
 * whose result the check works on. Files stay between the steps of one test, and the test of
 * reduced files builds on that.
 */
#include "tarpan/alignment/alignment_check.hpp"

#include <gmock/gmock.h>

#include "tarpan/alignment/testing/alignment_test.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;
using testing::Not;

class AlignmentCheckTest : public AlignmentTest {
 protected:
  // A refusal doesn't end the test but shows in status_.
  std::string Check() {
    return OutputOf([&] { checkSequences(tr_, adef_); });
  }
};

TEST_F(AlignmentCheckTest, SaysNothingAboutGoodData) {
  ReadAlignment("4 2\na AC\nb CA\nc GA\nd TA\n");
  EXPECT_EQ(Check(), "");
  EXPECT_FALSE(Exists("a.phy.reduced"));
}

TEST_F(AlignmentCheckTest, WritesReducedFilesOnce) {
  GivePartitions("DNA, a = 1,4\nWAGF, b = 2-3");
  ReadAlignment("5 4\na AARA\nb NXAC\nc AARA\nd ??RA\ne AARA\n");
  EXPECT_EQ(Check(),
            "\n\nIMPORTANT WARNING: Sequences a and c are exactly identical\n"
            "\n\nIMPORTANT WARNING: Sequences a and e are exactly identical\n"
            "\nIMPORTANT WARNING\n"
            "Found 2 sequences that are exactly identical to other sequences in the alignment.\n"
            "Normally they should be excluded from the analysis.\n\n"
            "Just in case you might need it, an alignment file with \n"
            "sequence duplicates removed is printed to file " +
                Path("a.phy.reduced") + "\n");
  // N in DNA column 1 and X in protein column 2 are both undetermined, so NXAC comes out as --AC.
  EXPECT_EQ(Read("a.phy.reduced"), "3 4\na AARA\nb --AC\nd --RA\n");
  ReadAlignment("5 4\na AARA\nb NXAC\nc AARA\nd ??RA\ne AARA\n");
  EXPECT_THAT(Check(),
              HasSubstr("file with sequence duplicates removed has already\nbeen printed"));

  // Column 2 is now undetermined in each taxon. The earlier reduced alignment must stay as it was,
  // while parts.reduced is new: columns 1, 3 and 4 become 1, 2 and 3.
  ReadAlignment("4 4\na A-RA\nb NXAC\nc C?RA\nd ?*RA\n");
  const std::string output = Check();
  EXPECT_THAT(output, HasSubstr("Alignment column 2 contains only undetermined values"));
  EXPECT_THAT(output, HasSubstr("Found 1 column that contains only undetermined values"));
  EXPECT_THAT(output, HasSubstr("a.phy.reduced exists already, but its content differs"));
  EXPECT_EQ(Read("a.phy.reduced"), "3 4\na AARA\nb --AC\nd --RA\n");
  EXPECT_EQ(Read("parts.reduced"), "DNA, a = 1,3\nWAGF, b = 2\n");
}

TEST_F(AlignmentCheckTest, GoesOnWhenReducedFilesCannotBeWritten) {
  ReadAlignment("4 2\na AC\nb AC\nc GA\nd TA\n");
  // No file can be created in /proc, so the writing fails whatever rights the test has.
  runFiles.seq_file = "/proc/a.phy";
  EXPECT_THAT(Check(), HasSubstr("WARNING: The file /proc/a.phy.reduced could not be written\n"));
  EXPECT_EQ(status_, 0);
}

TEST_F(AlignmentCheckTest, RefusesEqualNamesAndSequencesWithoutData) {
  // Taxon 5 has no data either, but equal names end the run first.
  ReadAlignment("5 2\na AC\nb CA\na GA\nd TA\na --\n");
  EXPECT_EQ(Check(),
            "Sequence names of taxon 1 and 3 are identical, they are both called a\n"
            "Sequence names of taxon 1 and 5 are identical, they are both called a\n"
            "Sequence names of taxon 3 and 5 are identical, they are both called a\n"
            "ERROR: Found 3 taxa that had equal names in the alignment, exiting...\n");
  EXPECT_EQ(status_, -1);
  ReadAlignment("4 2\na AC\nb ?N\nc GA\nd TA\n");
  EXPECT_THAT(Check(), HasSubstr("ERROR: Sequence b consists entirely of undetermined values"));
  EXPECT_EQ(status_, -1);
  // The only known character of b stands in column 1, whose weight is 0.
  GiveWeights("0 1 2");
  ReadAlignment("4 3\na ACA\nb C??\nc G-A\nd TAC\n");
  EXPECT_THAT(Check(), HasSubstr("ERROR: Sequence b consists entirely of undetermined values in "
                                 "the columns whose weight isn't 0\nERROR: Found 1 "));
  EXPECT_EQ(status_, -1);
}

TEST_F(AlignmentCheckTest, WarnsAboutDnaThatIsReadAsProtein) {
  GivePartitions("GTR, a = 1-3\nWAG, b = 4-5\nDNA, c = 6");
  // R and N are nucleotide codes too, so a looks like DNA; the L in column 4 rules that out for b.
  ReadAlignment("4 6\na ACGACA\nb -NTAAC\nc TTRLAG\nd GT?AAT\n");
  const std::string output = OutputOf([&] { WarnAboutNucleotides(tr_); });
  EXPECT_THAT(output, HasSubstr("the partition a is read as protein data"));
  EXPECT_THAT(output, Not(HasSubstr("the partition b")));
}

}  // namespace
}  // namespace tarpan
