#pragma once

#include "kestrel/numerics/eigensystem.hpp"
#include "kestrel/numerics/matrices.hpp"

namespace kestrel {

// Decomposes the rate matrix of a time-reversible process by way of the symmetric matrix that is
// similar to it. Equal eigenvalues then cost no precision, as they do in the general method: the
// covarion model has many. False, with nothing of use in `system`, when q isn't such a matrix.
[[nodiscard]] bool DecomposeReversible(const DoubleMatrix& q, EigenSystem& system);

}  // namespace kestrel
