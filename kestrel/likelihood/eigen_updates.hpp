#pragma once

#include <functional>
#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/eigensystem.hpp"

namespace kestrel {

// Gets the decomposition of each rate matrix of a division, part 0 first.
using EigenSink = std::function<void(int part, const EigenSystem& system)>;

// Decomposes the rate matrices of the chain's current state. ERROR when one can't be: no sink may
// then keep anything.
Status UpDateCijk(int division, int chain, const EigenSink& sink);

// A system as the transition kernels read it: n eigenvalues, n imaginary parts, n * n * n products.
void StoreCijk(const EigenSystem& system, std::span<KesFlt> buffer);

}  // namespace kestrel
