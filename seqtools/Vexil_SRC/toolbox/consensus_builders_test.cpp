/*
 * Covers the sequence edits and the column builders. Single columns go through a table of cases
 * that feeds the same records to the consensus, the majority at two thresholds and the score. A
 * separate test checks which columns and names the result gets for a group.
 */
#include "seqtools/Vexil_SRC/toolbox/consensus_builders.hpp"

#include <vector>

#include <gtest/gtest.h>

#include "seqtools/Vexil_SRC/toolbox/sequence_edits.hpp"

namespace vexil {
namespace {

VexilRecord Row(const std::string& sequence, std::int64_t offset = 0, int group = 0) {
  VexilRecord record;
  record.name = "row";
  record.sequence = sequence;
  record.offset = offset;
  record.group_number = group;
  return record;
}

TEST(SequenceEditsTest, ComplementsKeepTheCase) {
  // U is complemented like T, and P like R. Characters without a code, here '.', '*' and a byte
  // beyond ASCII, become gaps.
  VexilRecord record = Row("ACGTacgtNnRY-UuP.*\xff");
  SeqComp(record);
  EXPECT_EQ(record.sequence, "TGCAtgcaNnYR-AaY---");
  EXPECT_EQ(record.direction, -1);
  EXPECT_EQ(record.strandedness, 2);
  record.strandedness = 3;
  SeqComp(record);
  EXPECT_EQ(record.strandedness, 0);
}

TEST(SequenceEditsTest, ReversesAStretchOfColumns) {
  VexilRecord record = Row("ACGT", 5);
  SeqRev(record, 5, 8);
  EXPECT_EQ(record.sequence, "TGCA");
  EXPECT_EQ(record.direction, -1);
  // Column c goes to 8 - c, so T moves from 5 to 3 and G from 6 to 2. C and A in 7 and 8 stay, and
  // gaps fill 4 to 6.
  SeqRev(record, 2, 6);  // the first two bases move to the columns 3 and 2
  EXPECT_EQ(record.sequence, "GT---CA");
  EXPECT_EQ(record.offset, 2);
}

struct ColumnCase {
  std::string name;
  std::vector<std::string> elements;  // of one column each
  std::string consensus, majority60, majority70, score;
};
class ColumnBuildersTest : public testing::TestWithParam<ColumnCase> {};

// An 'A' at both ends keeps the column inside all records.
TEST_P(ColumnBuildersTest, JudgesAColumn) {
  std::vector<VexilRecord> records;
  for (const std::string& element : GetParam().elements)
    records.push_back(Row("A" + element + "A"));
  VexilRecord result;
  // Takes the middle column, between the two added 'A's.
  const auto column = [&result] { return result.sequence.substr(1, 1); };
  testing::internal::CaptureStderr();
  EXPECT_EQ(MakeConsensus(records, result, 0), 1);
  EXPECT_EQ(column(), GetParam().consensus);
  EXPECT_EQ(MajorityCons(records, result, 0, 60), 1);
  EXPECT_EQ(column(), GetParam().majority60);
  EXPECT_EQ(MajorityCons(records, result, 0, 70), 1);
  EXPECT_EQ(column(), GetParam().majority70);
  EXPECT_EQ(MakeScore(records, result, 0), 1);
  EXPECT_EQ(column(), GetParam().score);
  // The two MajorityCons() calls and MakeConsensus() each look up the code of '?' once.
  // MakeScore() uses no codes and stays silent.
  const std::string message = "Character ? is not IUPAC coded.\n";
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            GetParam().name == "WithoutCode" ? message + message + message : "");
}
// In TwoOfThree, 'a' has 66 percent and wins at 60; at 70 the union of a and c, 'm', is left. In
// MostlyGaps the gap itself wins at 60. In WithoutCode the score leaves '?' out of the total, so 2
// * 14 / 2 gives E.
INSTANTIATE_TEST_SUITE_P(
    Columns, ColumnBuildersTest,
    testing::Values(ColumnCase{"Unanimous", {"A", "A", "A", "A"}, "A", "A", "A", "E"},
                    ColumnCase{"TwoBases", {"A", "G"}, "r", "r", "r", "7"},
                    ColumnCase{"LowerCase", {"A", "a"}, "a", "a", "a", "E"},
                    ColumnCase{"TwoOfThree", {"A", "A", "C"}, "m", "a", "m", "9"},
                    ColumnCase{"OneGap", {"A", "A", "-"}, "a", "a", "a", "F"},
                    ColumnCase{"MostlyGaps", {"-", "T", "-"}, "t", "-", "t", "F"},
                    ColumnCase{"WithoutCode", {"A", "?", "A"}, "a", "a", "a", "E"}),
    [](const auto& test) { return test.param.name; });

TEST(ColumnBuildersTest, SpansOnlyTheRecordsOfTheGroup) {
  // The first record is in group 0 and must not widen the result. The others hold A and C in
  // columns 2 and 3 and G in 6 and 7, so the result starts at 2.
  std::vector<VexilRecord> records = {Row("TTTTTTTT", -3), Row("GG", 6, 2), Row("--AC", 0, 2)};
  VexilRecord result;
  EXPECT_EQ(MakeConsensus(records, result, 2), 1);
  EXPECT_EQ(result.sequence, "AC--GG");
  EXPECT_EQ(result.offset, 2);
  EXPECT_EQ(result.name, "cons.row");
  // The contig of the first record names the result although that record is outside the group.
  records[0].contig = "c7";
  EXPECT_EQ(MakeScore(records, result, 2), 1);
  // No record reaches columns 4 and 5, which therefore score 0.
  EXPECT_EQ(result.sequence, "EE00EE");
  EXPECT_EQ(result.name, "c7.");
  EXPECT_EQ(result.contig, "c7");
  EXPECT_EQ(MakeScore(records, result, 3), 0);
}

}  // namespace
}  // namespace vexil
