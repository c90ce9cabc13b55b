/*
 * Checks the trimming of gaps, comparing whole records so that the offset counts as well, and that
 * two calls of uniqueID() differ.
 */
#include "seqtools/Vexil_SRC/sequence_functions.hpp"

#include <gtest/gtest.h>

#include "seqtools/Vexil_SRC/unique_id.hpp"

namespace vexil {
namespace {

VexilRecord Row(const std::string& sequence, std::int64_t offset = 0) {
  VexilRecord record;
  record.sequence = sequence;
  record.offset = offset;
  return record;
}

TEST(SequenceFunctionsTest, NormalCutsGapsAtBothEnds) {
  VexilRecord record = Row("--AC-G--");
  SeqNormal(record);
  EXPECT_EQ(record, Row("AC-G", 2));
  record = Row("----");
  SeqNormal(record);
  // Without any element left, all four gaps count as leading ones and move the offset to 4.
  EXPECT_EQ(record, Row("", 4));
}

TEST(UniqueIdTest, CountsItsCalls) {
  const std::string first = uniqueID();
  const std::string second = uniqueID();
  EXPECT_NE(first, second);
  EXPECT_LE(first.size(), 31u);
}

}  // namespace
}  // namespace vexil
