#pragma once

#include <span>

#include "common/numerics/gamma_rates.hpp"
#include "kestrel/base/types.hpp"

namespace kestrel {

using common::DiscreteGamma;

// How likely each of K rate categories (row) is followed by each other at the next site; K * K
// values.
void AutodGamma(std::span<KesFlt> matrix, KesFlt rho, int K);

}  // namespace kestrel
