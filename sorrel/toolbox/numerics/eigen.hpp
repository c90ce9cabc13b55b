#pragma once

#include <span>

namespace sorrel {

enum Eigen_Result { kEigenNoConvergence = -1, kEigenReal = 0, kEigenComplex = 1 };

// Eigenvalues, the largest real part first, and right eigenvectors (one a column) of the n x n
// matrix `a`, which is destroyed.
Eigen_Result Eigen(std::span<double> a, int n, std::span<double> eigval_re,
                   std::span<double> eigval_im, std::span<double> rvec_re,
                   std::span<double> rvec_im);

}  // namespace sorrel
