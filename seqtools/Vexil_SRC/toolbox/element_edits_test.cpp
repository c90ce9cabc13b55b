/*
 * Applies an insertion and a replacement to equal records at columns before, inside and behind the
 * sequence, then checks how gaps outside it are treated.
 */
#include "seqtools/Vexil_SRC/toolbox/element_edits.hpp"

#include <gtest/gtest.h>

namespace vexil {
namespace {

struct EditCase {
  std::string name;
  std::int64_t column;
  std::string inserted;
  std::string afterInsertion;
  std::string afterReplacement;  // by the first inserted element
  // Expected after both edits; it differs from 5 only where the column lies before the sequence.
  std::int64_t offset;
};
class ElementEditsTest : public testing::TestWithParam<EditCase> {};

// The record holds "CG" in the columns 5 and 6.
TEST_P(ElementEditsTest, ReachesEveryColumn) {
  VexilRecord record;
  record.sequence = "CG";
  record.offset = 5;
  // Copied before the insertion, so that both edits start from "CG".
  VexilRecord replaced = record;

  InsertElems(record, GetParam().column, GetParam().inserted);
  EXPECT_EQ(record.sequence, GetParam().afterInsertion);
  EXPECT_EQ(record.offset, GetParam().offset);

  ReplaceElem(replaced, GetParam().column, GetParam().inserted[0]);
  EXPECT_EQ(replaced.sequence, GetParam().afterReplacement);
  EXPECT_EQ(replaced.offset, GetParam().offset);
}
// In Before, padding gives "--CG" from column 3. Inserting keeps both gaps behind "AT", while
// replacing uses up one of them. Column 7 is right behind the end and needs no gap; column 9 needs
// two.
INSTANTIATE_TEST_SUITE_P(Columns, ElementEditsTest,
                         testing::Values(EditCase{"Before", 3, "AT", "AT--CG", "A-CG", 3},
                                         EditCase{"First", 5, "AT", "ATCG", "AG", 5},
                                         EditCase{"Inside", 6, "AT", "CATG", "CA", 5},
                                         EditCase{"Behind", 7, "AT", "CGAT", "CGA", 5},
                                         EditCase{"FarBehind", 9, "AT", "CG--AT", "CG--A", 5}),
                         [](const auto& test) { return test.param.name; });

TEST(ElementEditsTest, AGapOutsideTheSequenceChangesNothing) {
  VexilRecord record;
  ReplaceElem(record, 7, '-');
  EXPECT_EQ(record, VexilRecord());
  // The first element of an empty record sets its offset.
  ReplaceElem(record, 7, 'A');
  EXPECT_EQ(record.offset, 7);
  ReplaceElem(record, 6, '-');
  ReplaceElem(record, 8, '-');
  EXPECT_EQ(record.sequence, "A");
  EXPECT_EQ(GetElem(record, 6), '-');
  EXPECT_EQ(GetElem(record, 7), 'A');
  EXPECT_EQ(GetElem(record, 8), '-');
  // Inside the sequence a gap does overwrite, and the sequence is not trimmed afterwards.
  ReplaceElem(record, 7, '-');
  EXPECT_EQ(record.sequence, "-");
}

}  // namespace
}  // namespace vexil
