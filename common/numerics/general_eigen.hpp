#pragma once

#include <complex>
#include <span>

namespace common {

// Eigenvalues, the largest real part first, and right eigenvectors (one a column) of the n x n
// matrix `a`, which is destroyed. Complex ones come in pairs, the one with the positive imaginary
// part first; pairs that only rounding sets apart are taken as real. False when the iteration
// doesn't converge, which happens for values that aren't finite.
[[nodiscard]] bool GeneralEigen(std::span<double> a, int n,
                                std::span<std::complex<double>> eigenvalues,
                                std::span<std::complex<double>> eigenvectors);

}  // namespace common
