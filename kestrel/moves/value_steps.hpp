#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"

namespace kestrel {

// Mirrors x at the bounds until it lies between them, however far it went. One bound may be
// infinite.
KesFlt Reflect(KesFlt x, KesFlt min, KesFlt max);

// x times exp(lambda * (u - 0.5)), mirrored at the bounds on the log scale. The ln of the proposal
// ratio is ln(new / old).
KesFlt Multiply(KesFlt x, KesFlt lambda, KesFlt min, KesFlt max, Seed& seed);

}  // namespace kestrel
