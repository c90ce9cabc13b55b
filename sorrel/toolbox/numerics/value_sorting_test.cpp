/*
 * Checks that a range sort carries its companion along and that the two orders work with
 * std::qsort.
 */
#include "sorrel/toolbox/numerics/value_sorting.hpp"

#include <cstdlib>
#include <vector>

#include <gtest/gtest.h>

namespace sorrel {
namespace {

TEST(QksortTest, MovesTheCompanionAlong) {
  std::vector<double> values{9, 3, 1, 2, 0};
  std::vector<double> companion{90, 30, 10, 20, 0};
  // The 9 and the 0 at the ends are out of order on purpose: they lie outside the range 1 to 3 and
  // have to stay.
  Qksort(values, companion, 1, 3);
  EXPECT_EQ(values, (std::vector<double>{9, 1, 2, 3, 0}));
  EXPECT_EQ(companion, (std::vector<double>{90, 10, 20, 30, 0}));
  // Without a companion the same call sorts the values alone.
  Qksort(values, {}, 0, 4);
  EXPECT_EQ(values, (std::vector<double>{0, 1, 2, 3, 9}));
}

TEST(SortPhydblTest, OrdersBothWays) {
  std::vector<double> values{2, 3, 1, 2};
  std::qsort(values.data(), values.size(), sizeof(double), Sort_Phydbl_Increase);
  EXPECT_EQ(values, (std::vector<double>{1, 2, 2, 3}));
  std::qsort(values.data(), values.size(), sizeof(double), Sort_Phydbl_Decrease);
  EXPECT_EQ(values, (std::vector<double>{3, 2, 2, 1}));
}

}  // namespace
}  // namespace sorrel
