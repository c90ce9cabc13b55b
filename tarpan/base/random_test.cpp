/*
 * Compares randum with the same step worked out in small pieces; numbers and seeds must agree
 * exactly.
 */
#include "tarpan/base/random.hpp"

#include <gtest/gtest.h>

namespace tarpan {
namespace {

// The generator as it is defined: in pieces of 12, 12 and 8 bits.
double RandumInPieces(std::int64_t& seed) {
  // The multiplier 1664525 is 406 * 4096 + 1549, so this is long multiplication with carries
  // between the pieces.
  const std::int64_t s0 = seed & 4095, s1 = seed >> 12 & 4095, s2 = seed >> 24 & 255;
  const std::int64_t r0 = s0 * 1549, new0 = r0 % 4096;
  const std::int64_t r1 = r0 / 4096 + s1 * 1549 + s0 * 406, new1 = r1 % 4096;
  const std::int64_t new2 = (r1 / 4096 + s1 * 406 + s2 * 1549) % 256;
  seed = (new2 << 24) + (new1 << 12) + new0;
  return ((static_cast<double>(new0) / 4096 + static_cast<double>(new1)) / 4096 +
          static_cast<double>(new2)) /
         256;
}

TEST(RandumTest, GivesTheDocumentedNumbers) {
  // The last start is above 2^32, to check that both ignore the higher bits.
  for (const std::int64_t start : {1LL, 12345LL, 4294967295LL, 99999999999LL}) {
    std::int64_t seed = start;
    std::int64_t pieces = start;
    for (int i = 0; i < 100; ++i) ASSERT_EQ(randum(seed), RandumInPieces(pieces)) << start;
    EXPECT_EQ(seed, pieces);
  }
}

}  // namespace
}  // namespace tarpan
