#pragma once

#include <cstdint>
#include <span>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The state of a random stream, 1 to 2147483646. Every draw changes it.
using Seed = std::int32_t;

Seed ToSeed(std::int64_t number);  // a valid state for any number

KesFlt RandomNumber(Seed& seed);                 // uniform, 0 and 1 excluded
inline int RandomIndex(int count, Seed& seed) {  // uniform, 0 to count - 1
  return static_cast<int>(RandomNumber(seed) * count);
}

KesFlt RndGamma(Seed& seed, KesFlt shape);   // rate 1
KesFlt RndGamma1(Seed& seed, KesFlt shape);  // shape below 1
KesFlt RndGamma2(Seed& seed, KesFlt shape);  // shape above 1
KesFlt GammaRandomVariable(Seed& seed, KesFlt shape, KesFlt rate);
void DirichletRandomVariable(std::span<const KesFlt> alpha, std::span<KesFlt> z, Seed& seed);
KesFlt LogNormalRandomVariable(KesFlt mu, KesFlt sigma, Seed& seed);
KesFlt PsiGammaRandomVariable(Seed& seed, KesFlt alpha);  // rate PsiExp(alpha)

}  // namespace kestrel
