#pragma once

#include <span>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The rates of equally likely categories of a gamma distribution: their means, or their medians.
void DiscreteGamma(std::span<KesFlt> rates, KesFlt alpha, KesFlt beta, bool median);

// How likely each of K rate categories (row) is followed by each other at the next site; K * K
// values.
void AutodGamma(std::span<KesFlt> matrix, KesFlt rho, int K);

}  // namespace kestrel
