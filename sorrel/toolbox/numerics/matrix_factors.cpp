/*
 * Factors square matrices stored row by row. The forms that take a vector of rows go through a
 * flat copy and ludcmp_1D, so there is one LU algorithm, and the determinants multiply its
 * diagonal by the sign it returns. The Cholesky factor is computed on its own, without row swaps.
 */
#include "sorrel/toolbox/numerics/matrix_factors.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

// 1 / the largest entry of each row.
std::vector<double> ScaleRows(std::span<const double> a, int n) {
  std::vector<double> scale(n);
  for (int i = 0; i < n; ++i) {
    double largest = 0.0;
    for (int j = 0; j < n; ++j) largest = std::max(largest, std::abs(a[i * n + j]));
    // A row of zeros has no largest entry to divide by.
    if (largest == 0.0) Exit("\n. Singular matrix in routine LUDCMP");
    scale[i] = 1.0 / largest;
  }
  return scale;
}

std::vector<double> Flatten(const std::vector<std::vector<double>>& a) {
  std::vector<double> flat;
  for (const std::vector<double>& row : a) flat.insert(flat.end(), row.begin(), row.end());
  return flat;
}

}  // namespace

double ludcmp_1D(std::span<double> a, int n) {
  std::vector<double> scale = ScaleRows(a, n);
  double sign = 1.0;
  for (int j = 0; j < n; ++j) {
    int pivot = j;
    double largest = 0.0;
    for (int i = 0; i < n; ++i) {
      // Takes away what the factors found so far explain. Rows go from top to bottom because the
      // entries a[k * n + j] above must be final first.
      for (int k = 0; k < std::min(i, j); ++k) a[i * n + j] -= a[i * n + k] * a[k * n + j];
      // Pivots are compared relative to their row, so multiplying a row by 1000 doesn't change the
      // choice.
      const double size = scale[i] * std::abs(a[i * n + j]);
      if (i >= j && size >= largest) {
        largest = size;
        pivot = i;
      }
    }
    if (pivot != j) {
      for (int k = 0; k < n; ++k) std::swap(a[pivot * n + k], a[j * n + k]);
      // The scale moves with its row. That of the row now at j is not kept, as later columns
      // choose only among rows below it.
      scale[pivot] = scale[j];
      sign = -sign;
    }
    if (a[j * n + j] == 0.0) a[j * n + j] = 1e-20;
    // The lower factor has ones on its diagonal, which are not stored; the diagonal holds the
    // pivots of the upper one.
    for (int i = j + 1; i < n; ++i) a[i * n + j] /= a[j * n + j];
  }
  return sign;
}

double ludcmp(std::vector<std::vector<double>>& a) {
  const int n = static_cast<int>(a.size());
  std::vector<double> flat = Flatten(a);
  const double sign = ludcmp_1D(flat, n);
  for (int i = 0; i < n; ++i) std::copy_n(flat.begin() + i * n, n, a[i].begin());
  return sign;
}

double det_1D(std::span<double> a, int n) {
  // For {0, 1, 1, 0} the rows are swapped once, so the sign -1 times the pivots 1 and 1 gives -1.
  double product = ludcmp_1D(a, n);
  for (int j = 0; j < n; ++j) product *= a[j * n + j];
  return product;
}

double det(std::vector<std::vector<double>>& a) {
  double product = ludcmp(a);
  for (std::size_t j = 0; j < a.size(); ++j) product *= a[j][j];
  return product;
}

std::vector<double> Cholesky_Decomp(std::span<const double> A, int n) {
  std::vector<double> L(n * n);
  for (int i = 0; i < n; ++i) {
    for (int j = i; j < n; ++j) {
      // Only the lower triangle of A is read. For {4, 2, 2, 5}, L gets 2, then 2 / 2 = 1, then
      // sqrt(5 - 1) = 2.
      double x = A[j * n + i];
      for (int k = 0; k < i; ++k) x -= L[i * n + k] * L[j * n + k];
      // The diagonal entry comes first in each column, and the floor makes it at least about 1e-5,
      // so the divisions that follow never meet a 0.
      L[j * n + i] = j == i ? std::sqrt(std::max(x, 1e-10)) : x / L[i * n + i];
    }
  }
  return L;
}

}  // namespace sorrel
