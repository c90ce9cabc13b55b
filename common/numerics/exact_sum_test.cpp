/*
 * Adds the same numbers in order, shuffled, in parts and in lanes. Only the first sum is compared
 * with a tolerance; the others must equal it to the last digit.
 */
#include "common/numerics/exact_sum.hpp"

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include <gtest/gtest.h>

namespace common {
namespace {

TEST(ExactSumTest, DependsNeitherOnTheOrderNorOnTheParts) {
  std::mt19937 random(1);
  std::vector<double> numbers;
  long double expected = 0.0;
  for (int i = 0; i < 10000; ++i) {
    // Sizes run from exp(-10) to exp(9.98), with a factor of -1, 0 or 1, so that large and small
    // terms mix and cancel.
    numbers.push_back(std::exp(random() % 1000 / 50.0 - 10.0) * (random() % 3 - 1.0));
    expected += numbers.back();
  }
  ExactSum sum;
  for (const double number : numbers) sum.Add(number);
  EXPECT_NEAR(sum, static_cast<double>(expected), 1e-9);

  std::ranges::shuffle(numbers, random);
  for (const int parts : {1, 2, 7}) {
    std::vector<ExactSum> sums(parts);
    for (std::size_t i = 0; i < numbers.size(); ++i) sums[i % parts].Add(numbers[i]);
    ExactSum total;
    for (const ExactSum& part : sums) total += part;
    EXPECT_EQ(total, sum) << parts;
  }

  ExactParts<simd::Pack<double, 4>> lanes;
  // 10000 is a multiple of 4, so the last load ends with the vector.
  for (std::size_t i = 0; i < numbers.size(); i += 4) {
    lanes.Add(simd::Pack<double, 4>::Load(&numbers[i]));
  }
  ExactSum total;
  total.AddLanes(lanes);
  EXPECT_EQ(total, sum);
}

}  // namespace
}  // namespace common
