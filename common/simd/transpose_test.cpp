/*
 * Transposes the numbers 0 to 15 and checks each element.
 */
#include "common/simd/transpose.hpp"

#include <gtest/gtest.h>

namespace common::simd {
namespace {

TEST(TransposeTest, TurnsRowsIntoColumns) {
  std::array<double, 16> values{};
  std::array<Pack<double, 4>, 4> rows;
  for (int i = 0; i < 16; ++i) values[i] = i;
  for (int i = 0; i < 4; ++i) rows[i] = Pack<double, 4>::Load(&values[i * 4]);
  const auto columns = Transpose(rows);
  // Row r of column c must hold 4r + c: i = 6 is row 2 of column 1, so 9.
  for (int i = 0; i < 16; ++i) EXPECT_EQ(columns[i / 4][i % 4], i % 4 * 4 + i / 4);
}

}  // namespace
}  // namespace common::simd
