/*
 * Checks that a seed repeats the sequence and that the ways of drawing spread evenly over 20
 * values. The seeds are fixed, so the outcome is the same in each run.
 */
#include "sorrel/base/random.hpp"

#include <algorithm>
#include <vector>

#include <gtest/gtest.h>

namespace sorrel {
namespace {

TEST(RandomTest, RepeatsItselfAfterASeed) {
  SeedRandom(5);
  const int first = NextRandom();
  const int second = NextRandom();
  EXPECT_NE(first, second);
  SeedRandom(5);
  EXPECT_EQ(NextRandom(), first);
  SeedRandom(6);
  EXPECT_NE(NextRandom(), first);
}

// A chi-squared test with 19 degrees of freedom; 43.8 is passed once in a thousand times.
double ChiSquared(const std::vector<int>& counts, double expected) {
  double sum = 0.0;
  for (const int count : counts) sum += (count - expected) * (count - expected) / expected;
  return sum;
}

TEST(RandomTest, DrawsEveryNumberEquallyOften) {
  SeedRandom(1);
  std::vector<int> whole(20);
  std::vector<int> real(20);
  std::vector<int> index(20);
  std::vector<int> drawn(20000);
  DrawIndices(20, drawn);
  for (const int number : drawn) {
    ++index[number];
    // Adding 4 turns the range from -4 to 15 into indices from 0 to 19.
    ++whole[Rand_Int(-4, 15) + 4];
    // Uni can return exactly 1, which would give index 20 without the limit.
    ++real[std::min(static_cast<int>(Uni() * 20.0), 19)];
  }
  // 20000 draws over 20 values make 1000 expected for each.
  EXPECT_LT(ChiSquared(whole, 1000.0), 43.8);
  EXPECT_LT(ChiSquared(real, 1000.0), 43.8);
  EXPECT_LT(ChiSquared(index, 1000.0), 43.8);
}

}  // namespace
}  // namespace sorrel
