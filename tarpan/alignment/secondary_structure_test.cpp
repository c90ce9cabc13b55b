/*
 * Checks the pairing of columns from the bracket text up to the merged codes. JoinPairs runs the
 * steps that the three state models share, and the tests then compare single rows. The other tests
 * cover a text without pairs and input that must end the run.
 */
#include "tarpan/alignment/secondary_structure.hpp"

#include <gmock/gmock.h>

#include "tarpan/alignment/testing/alignment_test.hpp"

namespace tarpan {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class SecondaryStructureTest : public AlignmentTest {
 protected:
  // Columns 1 and 4 pair, and so do 2 and 6, across them.
  void JoinPairs(int secondaryModel) {
    tr_.secondaryModel = secondaryModel;
    // The line break isn't a column, so the text means "([.).]". Columns 4 and 6 disappear into 1
    // and 2, which leaves 1, 2, 3 and 5, and the two merged ones move to partition 1.
    GiveStructure("([.)\n.]");
    ReadAlignment("4 6\na AACTGC\nb N-CNGN\nc GRCTGY\nd TTCGAA\n");
    EXPECT_THAT(tr_.secondaryStructurePairs, ElementsAre(0, 4, 6, 0, 1, 0, 2));
    EXPECT_TRUE(adef_.useMultipleModel);
    adaptRdataToSecondary(tr_);
    EXPECT_EQ(tr_.rdta.sites, 4);
    EXPECT_THAT(tr_.columnPartition, ElementsAre(0, 1, 1, 0, 0));
  }
};

TEST_F(SecondaryStructureTest, JoinsPairsAsSixteenStates) {
  JoinPairs(11);
  EXPECT_EQ(tr_.partitionData[1].dataType, SECONDARY_DATA);
  EXPECT_THAT(tr_.rdta.y[1], ElementsAre(0, 0x18, 0x12, 2, 4));
  // N and the gap are both code 15, so either pair of them becomes 0xff.
  EXPECT_THAT(tr_.rdta.y[2], ElementsAre(0, 0xff, 0xff, 2, 4));
}

// State bits: AT 1, CG 2, GC 4, GT 8, TA 16, TG 32.
TEST_F(SecondaryStructureTest, JoinsPairsAsSixStates) {
  JoinPairs(0);
  EXPECT_EQ(tr_.partitionData[1].dataType, SECONDARY_DATA_6);
  EXPECT_THAT(tr_.rdta.y[1], ElementsAre(0, 1, 1 | 4, 2, 4));  // AC: half of AT, half of GC
  EXPECT_THAT(tr_.rdta.y[2], ElementsAre(0, 63, 63, 2, 4));
  // Taxon d has T opposite G and T opposite A, both allowed pairs, so one bit remains for each.
  EXPECT_THAT(tr_.rdta.y[4], ElementsAre(0, 32, 16, 2, 1));
}

TEST_F(SecondaryStructureTest, JoinsPairsAsSevenStates) {
  JoinPairs(5);
  EXPECT_EQ(tr_.partitionData[1].dataType, SECONDARY_DATA_7);
  // A opposite C fits no allowed pair on both sides, which leaves only the mismatch bit.
  EXPECT_THAT(tr_.rdta.y[1], ElementsAre(0, 1, 64, 2, 4));
  EXPECT_THAT(tr_.rdta.y[2], ElementsAre(0, 63, 63, 2, 4));
  EXPECT_THAT(tr_.rdta.y[3], ElementsAre(0, 8, 1 | 4 | 8 | 64, 2, 4));  // A or G with C or T
}

TEST_F(SecondaryStructureTest, LeavesDataWithoutPairsAlone) {
  GiveStructure("..");
  ReadAlignment("4 2\na AA\nb CC\nc GG\nd TT\n");
  // Parsing cleared the pair table, so this call must change nothing and add no partition.
  adaptRdataToSecondary(tr_);
  EXPECT_EQ(tr_.NumberOfModels(), 1);
  EXPECT_EQ(tr_.rdta.sites, 2);
}

struct StructureCase {
  std::string name, structure, message;
};
class RefusedStructureTest : public AlignmentTest,
                             public testing::WithParamInterface<StructureCase> {};

TEST_P(RefusedStructureTest, EndsTheRunWithItsMessage) {
  // Column 5 is protein, which matters only to the case with a bracket there; a dot in that column
  // is accepted.
  GivePartitions("DNA, a = 1-4\nWAG, b = 5");
  GiveStructure(GetParam().structure);
  EXPECT_THAT(ReadAlignment("4 5\na AAAAA\nb AAAAA\nc AAAAA\nd AAAAA\n"),
              HasSubstr(GetParam().message));
  EXPECT_EQ(status_, -1);
}
// Position 3 in the first case counts without the line break. In "(.))." the bracket at 3 closes
// the one at 1, so the one at 4 has no partner. "((.)." leaves one open, which shows only in the
// counts at the end.
INSTANTIATE_TEST_SUITE_P(
    Texts, RefusedStructureTest,
    testing::Values(
        StructureCase{"OtherCharacter", "(.\nx).", "contains character x at position 3\n"},
        StructureCase{"Short", "(..)",
                      "Alignment length is: 5, secondary structure file has length 4\n"},
        StructureCase{"OpeningMissing", "(.)).", "at position 4 there is a closing bracket too"},
        StructureCase{"ClosingMissing", "((.).",
                      "Number of opening brackets 2 should be equal to number of closing brackets "
                      "1\n"},
        StructureCase{"ProteinColumn", "(...)", "I am at position 5 of the secondary structure"}),
    [](const auto& test) { return test.param.name; });

// A merged column keeps just the weight of its left half, so separate weights for the two halves
// would have no place.
TEST_F(AlignmentTest, RefusesWeightsWithASecondaryStructure) {
  GiveStructure("()");
  GiveWeights("1 1");
  EXPECT_THAT(ReadAlignment("4 2\na AA\nb CC\nc GG\nd TT\n"), HasSubstr("column weights can't"));
  EXPECT_EQ(status_, -1);
}

}  // namespace
}  // namespace tarpan
