#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/moves/try.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/priors.hpp"

namespace kestrel {

// Mirrors x at the bounds until it lies between them, however far it went. One bound may be
// infinite.
KesFlt Reflect(KesFlt x, KesFlt min, KesFlt max);

// x times exp(lambda * (u - 0.5)), mirrored at the bounds on the log scale. The ln of the proposal
// ratio is ln(new / old).
KesFlt Multiply(KesFlt x, KesFlt lambda, KesFlt min, KesFlt max, Seed& seed);

// The steps from which proposals of values are made. They change values where they stand, by the
// first tuning value, and add to the proposal ratio.

struct Range {
  KesFlt min = 0.0;
  KesFlt max = kInfinity;
};
// The limits, narrowed by the bounds of a uniform prior.
Range Within(const Range& limits, const Prior& prior);
// The bounds of a uniform prior, else the limits.
Range BoundsOr(const Range& limits, const Prior& prior);

void MultiplyValue(KesFlt& x, const Range& range, Try& attempt);
void SlideValue(KesFlt& x, const Range& range, Try& attempt);  // half a window up or down at most

// New shares come from a Dirichlet distribution around the old ones, the closer the higher its
// concentration. A share below `min` aborts the try. Shares add up to 1.
void DrawShares(std::span<KesFlt> shares, KesFlt concentration, KesFlt min, Try& attempt);

// Two random ones slide against each other; neither gets below `min`.
void SlideTwoShares(std::span<KesFlt> shares, KesFlt min, Try& attempt);

}  // namespace kestrel
