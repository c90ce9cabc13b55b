#include "kestrel/moves/value_steps.hpp"

#include <algorithm>
#include <cmath>

namespace kestrel {

KesFlt Reflect(KesFlt x, KesFlt min, KesFlt max) {
  if (x >= min && x <= max) return x;
  if (std::isinf(min)) return 2.0 * max - x;
  if (std::isinf(max)) return 2.0 * min - x;
  // The mirror images repeat after twice the range.
  const KesFlt range = max - min;
  const KesFlt offset = std::fmod(std::abs(x - min), 2.0 * range);
  return std::clamp(min + std::min(offset, 2.0 * range - offset), min, max);
}

KesFlt Multiply(KesFlt x, KesFlt lambda, KesFlt min, KesFlt max, Seed& seed) {
  const KesFlt lnNew = std::log(x) + lambda * (RandomNumber(seed) - 0.5);
  return std::clamp(std::exp(Reflect(lnNew, std::log(min), std::log(max))), min, max);
}

}  // namespace kestrel
