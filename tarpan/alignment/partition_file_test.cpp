/*
 * Checks parsePartitions and parseProteinModel on small texts, for the records they fill and for
 * the message and status with which they refuse input. The partition tests go through
 * ReadPartitions, which supplies the text and the number of sites. The refusal tests call the
 * parser through OutputOf and then look at `status_`, which is 0 after success and -1 after a
 * refusal. ProteinModel makes a valid matrix in which a case can spoil one entry.
 */
#include "tarpan/alignment/partition_file.hpp"

#include <gmock/gmock.h>

#include "tarpan/alignment/testing/alignment_test.hpp"

namespace tarpan {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class PartitionFileTest : public AlignmentTest {
 protected:
  // The number of sites must be set before the call, because parsePartitions sizes its table by it
  // and checks ranges against it. Returns what was printed, which is empty for a successful run.
  std::string ReadPartitions(const std::string& text, int sites) {
    GivePartitions(text);
    tr_.rdta.sites = sites;
    return OutputOf([&] { parsePartitions(tr_); });
  }
};

// `model` is the spelling in the file, and the last three fields are what SetModel should store
// for it.
struct ModelCase {
  std::string name, model;
  int dataType, protModels;
  bool usePredefinedProtFreqs;
};
class PartitionModelTest : public PartitionFileTest,
                           public testing::WithParamInterface<ModelCase> {};

TEST_P(PartitionModelTest, IsReadFromItsName) {
  // The blanks in "gene 1" are there on purpose: the name is expected without them.
  EXPECT_EQ(ReadPartitions(GetParam().model + ", gene 1 = 1-2", 2), "");
  // Stops here on a refusal, as there may be no entry 0 to look at.
  ASSERT_EQ(status_, 0);
  EXPECT_EQ(tr_.partitionData[0].partitionName, "gene1");
  EXPECT_EQ(tr_.partitionData[0].dataType, GetParam().dataType);
  EXPECT_EQ(tr_.partitionData[0].protModels, GetParam().protModels);
  EXPECT_EQ(tr_.partitionData[0].usePredefinedProtFreqs, GetParam().usePredefinedProtFreqs);
}
// The spellings mix upper and lower case because names are compared in upper case. WAG and WAGF
// give the same `protModels` and differ only in whether the predefined frequencies are used.
INSTANTIATE_TEST_SUITE_P(Names, PartitionModelTest,
                         testing::Values(ModelCase{"Dna", "dna", DNA_DATA, -1, false},
                                         ModelCase{"Binary", "Bin", BINARY_DATA, -1, false},
                                         ModelCase{"MultiState", "MULTI", GENERIC_32, -1, false},
                                         ModelCase{"Protein", "wag", AA_DATA, WAG, true},
                                         ModelCase{"OwnFrequencies", "WAGF", AA_DATA, WAG, false},
                                         ModelCase{"Estimated", "GTR", AA_DATA, GTR, false}),
                         [](const auto& test) { return test.param.name; });

TEST_F(PartitionFileTest, GivesEveryColumnItsPartition) {
  // Partition a gets 3, 6 and 9 from the stride, whose upper bound 30 exceeds the 9 sites, and
  // then 1. Partition b gets the other five columns. The empty line, the "\r\n" and the line of
  // blanks must not count as partitions.
  ReadPartitions("\nDNA, a = 3 - 30 \\ 3 ,1\r\n  \t\nDNA,b=2,4-5,7-8", 9);
  EXPECT_EQ(status_, 0);
  // The first element is the unused slot 0, so the element at index 3 belongs to column 3.
  EXPECT_THAT(tr_.columnPartition, ElementsAre(-1, 0, 1, 0, 1, 1, 0, 1, 1, 0));
}

struct RefusedPartitionCase {
  std::string name, text, message;
};
class RefusedPartitionTest : public PartitionFileTest,
                             public testing::WithParamInterface<RefusedPartitionCase> {};

TEST_P(RefusedPartitionTest, EndsTheRunWithItsMessage) {
  // All cases use 9 sites, which is why "1-10" is too long and a lone "1-9" covers everything.
  EXPECT_THAT(ReadPartitions(GetParam().text, 9), HasSubstr(GetParam().message));
  EXPECT_EQ(status_, -1);
}
// Each text breaks one rule and the messages show which check caught it. An empty file passes the
// line loop and fails only in the final search for free columns. "Overlap" names model 1 as the
// newcomer and model 0 as the holder of column 7.
INSTANTIATE_TEST_SUITE_P(
    Texts, RefusedPartitionTest,
    testing::Values(
        RefusedPartitionCase{"Empty", "", "Position 1 has not been assigned any model\n"},
        RefusedPartitionCase{"NoIdentifier", " = 1-9",
                             "Identifier missing prior to '=' in  = 1-9\n"},
        RefusedPartitionCase{"NoComma", "DNA = 1-9", "Error, model file must have format"},
        RefusedPartitionCase{"NoEqualsSign", "DNA, a 1-9", "Error, model file must have format"},
        RefusedPartitionCase{"UnknownModel", "DNA,a=1-8\nGTRF,b=9",
                             "ERROR: you specified the unknown model GTRF for partition 1\n"},
        RefusedPartitionCase{"OneBracket", "[file, a = 1-9", "you specified: [file\n"},
        RefusedPartitionCase{"NoSuchFile", "[/no/file], a = 1-9",
                             "custom protein substitution file [/no/file] you want"},
        RefusedPartitionCase{"NoNumber", "DNA, a = x", "x Number expected in DNA, a = x\n"},
        RefusedPartitionCase{"NoRanges", "DNA, a =", " Number expected in DNA, a =\n"},
        RefusedPartitionCase{"StrideOfOneColumn", "DNA, a = 1\\3", "'-' or ',' expected in"},
        RefusedPartitionCase{"TextBehind", "DNA, a = 1-9;", "',' or end of line expected in"},
        RefusedPartitionCase{"Backwards", "DNA, a = 9-1",
                             "Upper bound 1 smaller than lower bound 9 for this partition"},
        RefusedPartitionCase{"ColumnZero", "DNA, a = 0-9", "0 is neither a column nor a step"},
        RefusedPartitionCase{"StrideZero", "DNA, a = 1-9\\0", "0 is neither a column nor a step"},
        RefusedPartitionCase{"HugeNumber", "DNA, a = 1-99999999999", "neither a column nor a step"},
        RefusedPartitionCase{"TooLong", "DNA, a = 1-10", "the alignment has only 9 columns"},
        RefusedPartitionCase{"Overlap", "DNA, a = 1-9\nDNA, b = 7",
                             "ERROR trying to assign model 1 to position 7 \n"
                             "while already model 0 has been assigned to this position\n"},
        RefusedPartitionCase{"MissingColumn", "DNA, a = 1-4, 6-9",
                             "ERROR: Alignment Position 5 has not been assigned any model\n"},
        RefusedPartitionCase{"PathAsName", "GTR, a/b = 1-9", "can't have a '/'"}),
    [](const auto& test) { return test.param.name; });

// A valid protein model: rate i + j between states i and j. One entry can be another text.
std::string ProteinModel(int count = 420, int place = -1, const std::string& other = "") {
  std::string text;
  for (int i = 0; i < count; ++i) {
    // Row i / 20 and column i % 20 add up to the same value when swapped, so the matrix is
    // symmetric. Twenty frequencies of 0.05 sum to 1.
    const std::string valid = i < 400 ? std::to_string(i / 20 + i % 20) : "0.05";
    // The default place -1 matches no entry, so nothing is replaced. A line ends after 20 entries.
    text += (i == place ? other : valid) + (i % 20 == 19 ? "\n" : " ");
  }
  return text;
}

TEST_F(PartitionFileTest, ReadsProteinModels) {
  adef_.modelCode = 5;
  // Makes DefaultPartition choose the protein file, as no partition file is given.
  adef_.userProteinFile = true;
  runFiles.proteinModelFileName = WriteInput("model", ProteinModel());
  // Runs the whole reader, since the matrix is stored in the partition there and not by
  // parseProteinModel.
  ReadAlignment("4 2\na AR\nb AR\nc AR\nd AR\n");
  ASSERT_EQ(status_, 0);
  EXPECT_EQ(tr_.partitionData[0].protModels, PROT_FILE);
  // Row 3, column 4 holds 3 + 4 = 7. The frequencies start at index 400.
  EXPECT_EQ(tr_.partitionData[0].userProteinMatrix[20 * 3 + 4], 7.0);
  EXPECT_EQ(tr_.partitionData[0].userProteinMatrix[400], 0.05);
}

// Uses the same case type as the partition tests, but here `text` is the content of a protein
// model file.
class RefusedProteinModelTest : public PartitionFileTest,
                                public testing::WithParamInterface<RefusedPartitionCase> {};

TEST_P(RefusedProteinModelTest, EndsTheRunWithItsMessage) {
  const std::string path = WriteInput("model", GetParam().text);
  EXPECT_THAT(OutputOf([&] { parseProteinModel(path); }), HasSubstr(GetParam().message));
  EXPECT_EQ(status_, -1);
}
// Place 61 is row 3, column 1, and changes from 4 to 5. The check goes row by row and so meets the
// mismatch first at row 1, column 3, which is place 23. In "Sum" one 0.05 becomes 0.06, so the
// total is 1.01. The message counts entries from 1, so place 7 is entry 8.
INSTANTIATE_TEST_SUITE_P(
    Texts, RefusedProteinModelTest,
    testing::Values(
        RefusedPartitionCase{"Short", ProteinModel(419), "Reached End of File after 419 entries\n"},
        RefusedPartitionCase{"NoNumber", ProteinModel(420, 7, "x7"), "entry 8 of protein model"},
        RefusedPartitionCase{"Infinite", ProteinModel(420, 401, "inf"), "is not a number: inf"},
        RefusedPartitionCase{"Asymmetric", ProteinModel(420, 61, "5"),
                             "Entry P[1][3]=4.000000 at position 23 is not equal to "
                             "P[3][1]=5.000000 at position 61\n"},
        RefusedPartitionCase{"ZeroFrequency", ProteinModel(420, 403, "0"), "is not positive"},
        RefusedPartitionCase{"Sum", ProteinModel(420, 403, "0.06"), "the sum is 1.01"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan
