/*
 * Runs one calculation on Pack and on PlainPack and demands equal results without any tolerance.
 * Calculate is the kernel, and the two SIMD_CLONES functions are its thin callers, which take
 * pointers and leave the packs inside the kernel. The last test is about the alignment of
 * AlignedVector.
 */
#include "common/simd/pack.hpp"

#include <vector>

#include <gtest/gtest.h>

#include "common/aligned_vector.hpp"

namespace common::simd {
namespace {

// `out` needs room for one element more than there are lanes, as the sum goes behind them.
template <class P>
SIMD_INLINE void Calculate(const typename P::Scalar* a, const typename P::Scalar* b,
                           typename P::Scalar* out) {
  const P x = P::Load(a);
  const P y = P::Load(b);
  const P limit(0.3F);
  const P three(3.0F);
  // In the test below x is 1/1.3, 1/2.3, 1/3.3, 1/4.3 and so on, so IfLess takes y in the first
  // three lanes and 3 after them.
  const P values = Max(x * y + x / y, y - x) * IfLess(x, limit, three, y);
  values.Store(out);
  out[P::kLanes] = Sum(values);
}

SIMD_CLONES void CalculateSingles(const float* a, const float* b, float* out) {
  Calculate<Pack<float, 8>>(a, b, out);
}
SIMD_CLONES void CalculateDoubles(const double* a, const double* b, double* out) {
  Calculate<Pack<double, 4>>(a, b, out);
}

template <class T>
std::vector<T> Numbers(std::size_t count, T step) {
  std::vector<T> numbers(count);
  for (std::size_t i = 0; i < count; ++i) numbers[i] = T{1} / (step + static_cast<T>(i));
  return numbers;
}

TEST(PackTest, GivesTheDigitsOfThePlainVersion) {
  // One element off, so that no address is aligned.
  const auto a = Numbers<float>(9, 0.3F);
  const auto b = Numbers<float>(9, 2.7F);
  std::vector<float> fast(9), plain(9);
  CalculateSingles(&a[1], &b[1], fast.data());
  Calculate<PlainPack<float, 8>>(&a[1], &b[1], plain.data());
  EXPECT_EQ(fast, plain);

  const auto c = Numbers<double>(5, 0.3);
  const auto d = Numbers<double>(5, 2.7);
  std::vector<double> fastDoubles(5), plainDoubles(5);
  CalculateDoubles(&c[1], &d[1], fastDoubles.data());
  Calculate<PlainPack<double, 4>>(&c[1], &d[1], plainDoubles.data());
  EXPECT_EQ(fastDoubles, plainDoubles);
}

TEST(AlignedVectorTest, StartsOnACacheLineAfterEveryGrowth) {
  AlignedVector<double> values;
  for (int i = 0; i < 1000; ++i) {
    values.push_back(i);
    // Growth may move the elements, so the address is checked after each one added.
    ASSERT_EQ(reinterpret_cast<std::uintptr_t>(values.data()) % kCacheLineBytes, 0u);
  }
}

}  // namespace
}  // namespace common::simd
