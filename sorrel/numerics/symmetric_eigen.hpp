#pragma once

#include <span>

namespace sorrel {

// Eigenvalues, the largest first, and orthonormal eigenvectors (one a column) of the symmetric n x
// n matrix `a`, which is destroyed.
void SymmetricEigen(std::span<double> a, int n, std::span<double> eigenvalues,
                    std::span<double> eigenvectors);

}  // namespace sorrel
