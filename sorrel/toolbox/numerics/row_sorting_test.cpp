/*
 * Checks that sorting rows by one column moves whole rows and leaves those outside the range
 * alone.
 */
#include "sorrel/toolbox/numerics/row_sorting.hpp"

#include <algorithm>

#include <gtest/gtest.h>

#include "sorrel/base/random.hpp"

namespace sorrel {
namespace {

TEST(QksortMatrixTest, SortsARangeByOneColumn) {
  SeedRandom(3);
  std::vector<std::vector<double>> rows;
  // Column 0 numbers the rows, so a row torn apart would fail the permutation check. Column 1 has
  // far fewer possible values than there are rows, which gives many ties.
  for (int i = 0; i < 200; ++i) rows.push_back({static_cast<double>(i), Rand_Int(0, 40) / 8.0});
  const std::vector<std::vector<double>> before = rows;

  Qksort_Matrix(rows, 1, 10, 189);
  EXPECT_TRUE(std::is_sorted(rows.begin() + 10, rows.begin() + 190,
                             [](const auto& a, const auto& b) { return a[1] < b[1]; }));
  EXPECT_TRUE(std::is_permutation(rows.begin() + 10, rows.begin() + 190, before.begin() + 10));
  EXPECT_TRUE(std::equal(rows.begin(), rows.begin() + 10, before.begin()));
  EXPECT_TRUE(std::equal(rows.begin() + 190, rows.end(), before.begin() + 190));
}

}  // namespace
}  // namespace sorrel
