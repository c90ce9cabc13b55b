/*
 * Turns a stream of uniform numbers into gamma, Dirichlet and log-normal variates. Each sampler
 * takes the state by reference and moves it on through RandomNumber, so a result depends on the
 * order of the calls made before it. RndGamma picks a method by shape, and the Dirichlet and
 * scaled gamma variates are built on it.
 */
#include "kestrel/numerics/random_variables.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstdio>
#include <numeric>

#include "kestrel/numerics/special_functions.hpp"

namespace kestrel {

// The minimal standard generator, seed * 16807 modulo 2^31 - 1, in steps that fit into 32 bits.
Seed ToSeed(std::int64_t number) {
  // The remainder lies strictly between -kSeeds and kSeeds, so abs can't overflow. -5 gives 5, and
  // 2147483646 leaves 0, which would lock the generator at 0 and becomes 2147483646.
  constexpr std::int64_t kSeeds = 2147483646;
  const std::int64_t rest = std::abs(number % kSeeds);
  return static_cast<Seed>(rest == 0 ? kSeeds : rest);
}

KesFlt RandomNumber(Seed& seed) {
  constexpr Seed kModulus = 2147483647;
  const Seed high = seed / 127773;
  const Seed low = seed % 127773;
  // 2147483647 = 16807 * 127773 + 2836, so this equals seed * 16807 up to one modulus, while
  // neither product exceeds 31 bits.
  const Seed test = 16807 * low - 2836 * high;
  seed = test > 0 ? test : test + kModulus;
  return seed * 4.656612875245797e-10;
}

KesFlt RndGamma(Seed& seed, KesFlt shape) {
  if (shape <= 0.0) {
    std::puts("Gamma parameter less than zero\n");
    return 0.0;
  }
  if (shape < 1.0) return RndGamma1(seed, shape);
  if (shape > 1.0) return RndGamma2(seed, shape);
  // Both rejection methods take the logarithm of a quotient or number that is 0 at shape 1, so the
  // exponential case is inverted directly.
  return -std::log(RandomNumber(seed));
}

// Rejection from a power below a = 1 - shape and from an exponential above it.
KesFlt RndGamma1(Seed& seed, KesFlt shape) {
  constexpr KesFlt kSmallest = 1e-37;  // smaller variates count as 0
  const KesFlt a = 1.0 - shape;
  const KesFlt p = a / (a + shape * std::exp(-a));
  const KesFlt underflow = p * std::pow(kSmallest / a, shape);
  const KesFlt d = a * std::log(a);
  for (;;) {
    const KesFlt u = RandomNumber(seed);
    KesFlt x = 0.0;
    KesFlt w = 0.0;
    if (u > p) {
      x = a - std::log((1.0 - u) / (1.0 - p));
      w = a * std::log(x) - d;
    } else if (u > underflow) {
      x = a * std::pow(u / p, 1.0 / shape);
      w = x;
    } else {
      return 0.0;
    }
    const KesFlt v = RandomNumber(seed);
    // The variate is due with probability exp(-w). As 1 - w <= exp(-w) <= 1 / (1 + w), most
    // logarithms are saved: with w = 0.5, v below 0.5 accepts and v from 0.667 rejects.
    if (w < 1.0 - v) return x;
    if (v * (1.0 + w) < 1.0 && -std::log(v) > w) return x;
  }
}

// Rejection from a t distribution with two degrees of freedom.
KesFlt RndGamma2(Seed& seed, KesFlt shape) {
  if (shape > 1e32) return shape;  // the relative deviation is below the precision
  const KesFlt b = shape - 1.0;
  const KesFlt h = std::sqrt(3.0 * shape - 0.75);
  for (;;) {
    const KesFlt u = RandomNumber(seed);
    const KesFlt g = u - u * u;
    const KesFlt f = (u - 0.5) * h / std::sqrt(g);
    const KesFlt x = b + f;
    if (x <= 0.0) continue;
    const KesFlt v = RandomNumber(seed);
    const KesFlt d = 64.0 * v * v * g * g * g;
    if (d * x < x - 2.0 * f * f || std::log(d) < 2.0 * (b * std::log(x / b) - f)) return x;
  }
}

KesFlt GammaRandomVariable(Seed& seed, KesFlt shape, KesFlt rate) {
  return RndGamma(seed, shape) / rate;
}

void DirichletRandomVariable(std::span<const KesFlt> alpha, std::span<KesFlt> z, Seed& seed) {
  // With no positive shape every variate would be 0 and the loop below would never end.
  assert(std::ranges::any_of(alpha, [](KesFlt shape) { return shape > 0.0; }));
  KesFlt sum = 0.0;
  do {  // again when every variate has underflowed, as happens with very small shapes
    std::ranges::transform(alpha, z.begin(), [&](KesFlt shape) { return RndGamma(seed, shape); });
    sum = std::accumulate(z.begin(), z.end(), 0.0);
  } while (sum <= 0.0);
  for (KesFlt& proportion : z) proportion *= 1.0 / sum;
}

KesFlt LogNormalRandomVariable(KesFlt mu, KesFlt sigma, Seed& seed) {
  return std::exp(mu + sigma * PointNormal(RandomNumber(seed)));
}

// The logarithm of the result has mean 0, since digamma(alpha) is the mean logarithm at rate 1.
KesFlt PsiGammaRandomVariable(Seed& seed, KesFlt alpha) {
  return RndGamma(seed, alpha) / PsiExp(alpha);
}

}  // namespace kestrel
