/*
 * Multiplies the low 32 bits of the seed, lets the unsigned product wrap at 2^32, and scales it to
 * a fraction.
 */
#include "tarpan/base/random.hpp"

namespace tarpan {

double randum(std::int64_t& seed) {
  constexpr std::uint32_t kMultiplier = 1664525;
  const std::uint32_t next = static_cast<std::uint32_t>(seed) * kMultiplier;
  seed = next;
  return next * 0x1p-32;
}

}  // namespace tarpan
