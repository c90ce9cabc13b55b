#pragma once

#include <span>

namespace common {

// Eigenvalues, the largest first, and orthonormal eigenvectors (one a column) of the symmetric n x
// n matrix `a`, which is destroyed. The elements of an eigenvector have a sum above 0, unless it is
// 0. False when a value isn't finite.
[[nodiscard]] bool SymmetricEigen(std::span<double> a, int n, std::span<double> eigenvalues,
                                  std::span<double> eigenvectors);

}  // namespace common
