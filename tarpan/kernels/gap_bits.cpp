/*
 * Intersects the gap bits of two children and counts the gaps they share.
 */
#include <bit>

#include "tarpan/kernels/frame.hpp"

namespace tarpan {

int JoinGapBits(std::span<const std::uint32_t> first, std::span<const std::uint32_t> second,
                int width, std::span<std::uint32_t> joined) {
  int count = 0;
  for (std::size_t word = 0; word < joined.size(); ++word) {
    joined[word] = first[word] & second[word];
    const int left = width - static_cast<int>(word) * 32;
    // For width 40, word 1 has 8 sites left and the mask 0xFF. Shifting by 32 would be undefined.
    const std::uint32_t used = left >= 32 ? ~0U : left <= 0 ? 0U : (1U << left) - 1;
    count += std::popcount(joined[word] & used);
  }
  return count;
}

}  // namespace tarpan
