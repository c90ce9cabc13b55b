/*
 * Checks table lookups against plain indexing, and the comparison of lanes with one lane lowered
 * at a time.
 */
#include "common/simd/lookup.hpp"

#include <array>

#include <gtest/gtest.h>

namespace common::simd {
namespace {

using Eight = Pack<float, 8>;

TEST(LookupTest, PicksElementsOfTables) {
  std::array<float, 20> table{};
  for (int i = 0; i < 20; ++i) table[i] = 0.5F * static_cast<float>(i);
  const std::array<std::int32_t, 8> places = {7, 0, 3, 3, 6, 1, 2, 5};
  // Places up to 15 need both registers of the 16-element shuffle; those up to 19 in `far` go to
  // Gather, which indexes the table directly.
  const std::array<std::int32_t, 8> farther = {15, 0, 8, 8, 6, 7, 14, 5};
  const std::array<std::int32_t, 8> far = {19, 0, 12, 12, 6, 1, 18, 5};
  for (int i = 0; i < 8; ++i) {
    EXPECT_EQ((GatherSmall<8, 8>(table.data(), places.data())[i]), table[places[i]]);
    EXPECT_EQ((GatherSmall<16, 8>(table.data(), farther.data())[i]), table[farther[i]]);
    EXPECT_EQ(Gather<8>(table.data(), far.data())[i], table[far[i]]);
  }
}

TEST(LookupTest, FindsASmallerLane) {
  std::array<float, 8> values = {2, 3, 4, 5, 6, 7, 8, 9};
  // The first lane equals the limit, and equal doesn't count as smaller.
  EXPECT_FALSE(AnyLess(Eight::Load(values.data()), Eight(2.0F)));
  for (int i = 0; i < 8; ++i) {
    std::array<float, 8> one = values;
    one[i] = 1.0F;
    EXPECT_TRUE(AnyLess(Eight::Load(one.data()), Eight(2.0F))) << i;
  }
}

}  // namespace
}  // namespace common::simd
