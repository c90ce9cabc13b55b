#pragma once

#include <span>
#include <vector>

namespace sorrel {

// Replace an n x n matrix by its LU factors, whose rows may stand in another order, and return the
// sign of that order. A pivot of 0 becomes 1e-20; the run ends when a whole row is 0.
double ludcmp(std::vector<std::vector<double>>& a);
double ludcmp_1D(std::span<double> a, int n);

// The determinant. The matrix is destroyed.
double det(std::vector<std::vector<double>>& a);
double det_1D(std::span<double> a, int n);

// The lower triangular matrix L with A = L L^T. Pivots below 1e-10 are raised to it, so every
// symmetric matrix gets one.
std::vector<double> Cholesky_Decomp(std::span<const double> A, int n);

}  // namespace sorrel
