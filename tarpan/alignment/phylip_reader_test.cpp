/*
 * Checks getinput through whole alignment texts: layouts that must give the same result,
 * characters of several data types, refused alignments and weights, and the count of branch sets.
 * The fixture's ReadAlignment returns the printed output, and `status_` tells how the run ended.
 * Most cases are rows of a table, so a new layout or error usually needs just a new row.
 */
#include "tarpan/alignment/phylip_reader.hpp"

#include <gmock/gmock.h>

#include "tarpan/alignment/testing/alignment_test.hpp"

namespace tarpan {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

struct TextCase {
  std::string name, text;
};

class LayoutTest : public AlignmentTest, public testing::WithParamInterface<TextCase> {};

// All layouts hold the same four sequences, so one set of expectations serves for each of them.
TEST_P(LayoutTest, GivesTheSameAlignment) {
  EXPECT_EQ(ReadAlignment(GetParam().text), "");
  EXPECT_EQ(status_, 0);
  EXPECT_THAT(tr_.taxonNames, ElementsAre("", "one", "two", "three", "four"));
  EXPECT_EQ(tr_.taxonNameTable.at("three"), 3);
  EXPECT_EQ(Characters(1), "ACGTACGT");
  // The texts write the first and last character of this row as '?', N, X, O or '-', and all of
  // these come out as '-'.
  EXPECT_EQ(Characters(2), "-CGTACG-");
  EXPECT_EQ(Characters(3), "ARGTACYT");
  EXPECT_EQ(Characters(4), "ACGTTTTT");
  // Only the two ends of sequence 2 are undetermined, out of 4 * 8 characters.
  EXPECT_DOUBLE_EQ(adef_.undeterminedFraction, 2.0 / 32);
  EXPECT_EQ(tr_.nodep[7]->number, 7);
}
// Later blocks have no names, and lines of blanks between them don't matter. A name and its
// sequence may stand on separate lines, lower case is accepted and U is read as T. Characters
// beyond the announced 8 columns are dropped without a warning, even one like '!'.
INSTANTIATE_TEST_SUITE_P(
    Texts, LayoutTest,
    testing::Values(
        TextCase{"OneBlock", "4 8\none ACGTACGT\ntwo ?CGTACGN\nthree ARGTACYT\nfour ACGTTTTT\n"},
        TextCase{"SeveralBlocks",
                 "4 8\none ACG\ntwo ?CG\nthree ARG\nfour ACG\n\nTACG\nTACG\nTACY\nTTTT\n"
                 "\n \n\nT\nN\nT\nT"},
        TextCase{"WindowsLines",
                 "4 8\r\none ACG\r\ntwo ?CG\r\nthree ARG\r\nfour ACG\r\n\r\nTACGT\r\nTACGN\r\n"
                 "TACYT\r\nTTTTT\r\n"},
        TextCase{"OldMacLines", "4 8\rone ACGTACGT\rtwo -CGTACG-\rthree ARGTACYT\rfour ACGTTTTT\r"},
        TextCase{"BlanksAndCases",
                 "  4\t8\n one\tacgt acgt\ntwo\nXcgu\tacgo  \nthree ArGtAcYt\nfour ACGUUUUU"},
        TextCase{"MoreColumnsThanAnnounced",
                 "4 8\none ACGTACGTAAA\ntwo ?CGTACGNC!\nthree ARGTACYT\nfour ACGTTTTTGG"}),
    [](const auto& test) { return test.param.name; });

TEST_F(AlignmentTest, ReadsTheCharactersOfEveryDataType) {
  // The protein partition has two separate ranges around the multi-state one, so the data type has
  // to be looked up for each column and can't be taken from the one before.
  GivePartitions("BIN, b = 1-4\nWAG, p = 5-8,13-14\nMULTI, m = 9-12\n");
  ReadAlignment("4 14\na 01?-arx*0vV?bz\nb 01?-ARX*0VV-BZ\nc 01?-ARX*0VV-BZ\nd 01?-ARX*0VV-BZ");
  EXPECT_EQ(status_, 0);
  // Columns 1-4 turn "01?-" into "01--", 5-8 turn "arx*" into "AR--", 9-12 turn "0vV?" into
  // "0VV-", and 13-14 turn "bz" into "BZ".
  EXPECT_EQ(Characters(1), "01--AR--0VV-BZ");
  // Sequence 2 has the same content in upper case and with '-' in place of one '?'.
  EXPECT_EQ(Characters(2), Characters(1));
}

TEST_F(AlignmentTest, WarnsAboutTaxaBeyondTheAnnouncedOnes) {
  // The fifth taxon is more than the header announces. That is reported but doesn't end the run,
  // so the status stays 0.
  EXPECT_THAT(ReadAlignment("4 1\na A\nb C\nc G\nd T\ne T\n"), HasSubstr("goes on after the 4"));
  EXPECT_EQ(status_, 0);
}

struct RefusedCase {
  std::string name, text, message;
  // Refusals end with -1. The cases that set 1 are errors found while the sequences themselves are
  // read.
  int status = -1;
};

class RefusedAlignmentTest : public AlignmentTest,
                             public testing::WithParamInterface<RefusedCase> {};

TEST_P(RefusedAlignmentTest, EndsTheRunWithItsMessage) {
  EXPECT_THAT(ReadAlignment(GetParam().text), HasSubstr(GetParam().message));
  EXPECT_EQ(status_, GetParam().status);
}
// "ColumnsWithoutEnd" is caught by comparing the sites with the file size, before tables are sized
// by them. The number of taxa has no such check, so "TaxaWithoutEnd" has to stop at the first
// missing sequence, the fifth. In "LongName" the name of 255 characters passes, and the one of 256
// at taxon 2 is refused.
INSTANTIATE_TEST_SUITE_P(
    Texts, RefusedAlignmentTest,
    testing::Values(
        RefusedCase{"Empty", "", "ERROR: Problem reading number of species and sites"},
        RefusedCase{"HugeNumber", "4 99999999999", "ERROR: Problem reading number"},
        RefusedCase{"ThreeTaxa", "3 1\na A\nb A\nc A\n", "TOO FEW SPECIES"},
        RefusedCase{"NoColumns", "4 0\na\nb\nc\nd\n", "TOO FEW SITES"},
        RefusedCase{"ColumnsWithoutEnd", "4 2000000000\na A\nb A\nc A\nd A\n", "too short"},
        RefusedCase{"TaxaWithoutEnd", "2000000000 1\na A\nb A\nc A\nd A\n",
                    "ERROR: End-of-file at site 1 of sequence 5\nProblem reading alignment file",
                    1},
        RefusedCase{"LastColumnMissing", "4 3\na ACG\nb ACG\nc ACG\nd AC",
                    "ERROR: End-of-file at site 3 of sequence 4\n", 1},
        RefusedCase{"BadBase", "4 3\na ACG\nb AjG\nc ACG\nd ACG\n",
                    "ERROR: Bad base (J) at site 2 of sequence 2\n", 1},
        RefusedCase{"ShortRowInALaterBlock", "4 5\na AC\nb AC\nc AC\nd AC\n\nACG\nACG\nAC\nACG\n",
                    "ERROR: Sequences out of alignment\n"
                    "2 (instead of 3) residues read in sequence 3 c\n",
                    1},
        RefusedCase{"BracketInAName", "4 1\na A\nb(1) A\nc A\nd A\n",
                    "ERROR: Taxon Name \"b(1)\" is invalid at position 1, it contains illegal "
                    "character (\n"},
        RefusedCase{"LongName", "4 1\n" + std::string(255, 'a') + " A\n" + std::string(256, 'b'),
                    "Taxon Name to long at taxon 2, adapt constant nmlngth in\n"}),
    [](const auto& test) { return test.param.name; });

class RefusedWeightsTest : public AlignmentTest, public testing::WithParamInterface<RefusedCase> {};

TEST_P(RefusedWeightsTest, EndsTheRunWithItsMessage) {
  // The alignment itself is valid, so a refusal can only come from the weights.
  GiveWeights(GetParam().text);
  EXPECT_THAT(ReadAlignment("4 3\na ACG\nb ACG\nc ACG\nd ACG\n"), HasSubstr(GetParam().message));
  EXPECT_EQ(status_, -1);
}
// There are 3 columns, and every case but "TooMany" has 3 weights, so the count can't be what
// stops it. In "TooHeavy" each weight fits an int, but the sum 4000000001 doesn't.
INSTANTIATE_TEST_SUITE_P(
    Texts, RefusedWeightsTest,
    testing::Values(RefusedCase{"Fraction", "1 1.5 1", "error reading weight file"},
                    RefusedCase{"TooMany", "1 1 1 1",
                                "number 4 of weights not equal to number 3 of alignment columns\n"},
                    RefusedCase{"Negative", "2 -1 2", "weight 2 is negative: -1\n"},
                    RefusedCase{"AllZero", "0 0 0", "all weights are 0"},
                    RefusedCase{"TooHeavy", "2000000000 2000000000 1", "add up to more than"}),
    [](const auto& test) { return test.param.name; });

TEST_F(AlignmentTest, CountsBranchSetsOfPartitionsThatKeepColumns) {
  // Without this flag there could be a single branch set whatever the partitions are.
  adef_.perGeneBranchLengths = true;
  GivePartitions("DNA, a = 1-2\nDNA, b = 3\nDNA, c = 4\n");
  // Weight 0 removes column 3, the only one of partition b, so a and c remain.
  GiveWeights("1 1 0 1");
  ReadAlignment("4 4\na ACGT\nb ACGT\nc ACGT\nd ACGT\n");
  EXPECT_EQ(tr_.numBranches, 2);
  EXPECT_TRUE(tr_.multiBranch);
  // Now column 4 goes too. Only a keeps columns, and one set no longer counts as several.
  GiveWeights("1 1 0 0");
  ReadAlignment("4 4\na ACGT\nb ACGT\nc ACGT\nd ACGT\n");
  EXPECT_EQ(tr_.numBranches, 1);
  EXPECT_FALSE(tr_.multiBranch);
}

}  // namespace
}  // namespace tarpan
