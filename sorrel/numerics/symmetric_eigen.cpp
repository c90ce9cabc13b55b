/*
 * Finds eigenvalues and eigenvectors by Jacobi rotations. SymmetricEigen sweeps over the entries
 * above the diagonal, and Rotate makes one of them 0 at a time, applying the same turn to the
 * vectors. Once a sweep finds nothing left to turn, the diagonal holds the eigenvalues, which are
 * written in descending order along with their columns.
 */
#include "sorrel/numerics/symmetric_eigen.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace sorrel {
namespace {

// Turns the plane of rows and columns p < q so that a[p][q] becomes 0.
void Rotate(std::span<double> a, std::span<double> vectors, int n, int p, int q) {
  // Must not be 0, since the next line divides by it; the caller skips such entries.
  const double off = a[p * n + q];
  const double theta = (a[q * n + q] - a[p * n + p]) / (2.0 * off);
  // The smaller of the two possible tangents, so the turn is at most 45 degrees: equal diagonal
  // entries give theta 0 and tangent 1.
  const double tangent =
      std::copysign(1.0, theta) / (std::abs(theta) + std::sqrt(theta * theta + 1.0));
  const double cosine = 1.0 / std::sqrt(tangent * tangent + 1.0);
  const double sine = tangent * cosine;
  for (int k = 0; k < n; ++k) {
    const double left = a[k * n + p];
    const double right = a[k * n + q];
    a[k * n + p] = cosine * left - sine * right;
    a[k * n + q] = sine * left + cosine * right;
  }
  for (int k = 0; k < n; ++k) {
    const double upper = a[p * n + k];
    const double lower = a[q * n + k];
    a[p * n + k] = cosine * upper - sine * lower;
    a[q * n + k] = sine * upper + cosine * lower;
    const double left = vectors[k * n + p];
    const double right = vectors[k * n + q];
    vectors[k * n + p] = cosine * left - sine * right;
    vectors[k * n + q] = sine * left + cosine * right;
  }
  // Rounding could leave a trace here.
  a[p * n + q] = a[q * n + p] = 0.0;
}

}  // namespace

void SymmetricEigen(std::span<double> a, int n, std::span<double> eigenvalues,
                    std::span<double> eigenvectors) {
  constexpr int kMaxSweeps = 100;  // about 10 are enough for any matrix
  std::vector<double> vectors(n * n);
  for (int i = 0; i < n; ++i) vectors[i * n + i] = 1.0;
  double size = 0.0;
  for (int i = 0; i < n * n; ++i) size = std::max(size, std::abs(a[i]));

  bool diagonal = false;
  for (int sweep = 0; sweep < kMaxSweeps && !diagonal; ++sweep) {
    diagonal = true;
    for (int p = 0; p < n; ++p) {
      for (int q = p + 1; q < n; ++q) {
        // Relative to the largest entry at the start; a matrix of zeros needs no turn.
        if (std::abs(a[p * n + q]) <= 1e-18 * size) continue;
        // A turn can spoil entries that were already 0, so another sweep has to look.
        diagonal = false;
        Rotate(a, vectors, n, p, q);
      }
    }
  }

  std::vector<int> order(n);
  std::iota(order.begin(), order.end(), 0);
  std::stable_sort(order.begin(), order.end(),
                   [&](int i, int j) { return a[i * n + i] > a[j * n + j]; });
  for (int k = 0; k < n; ++k) {
    eigenvalues[k] = a[order[k] * n + order[k]];
    for (int i = 0; i < n; ++i) eigenvectors[i * n + k] = vectors[i * n + order[k]];
  }
}

}  // namespace sorrel
