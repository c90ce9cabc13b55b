/*
 * Finds the eigenvalues and eigenvectors of a symmetric matrix in two stages: reflections make it
 * tridiagonal, then QL steps with shifts make it diagonal. Both stages also change `vectors`,
 * which starts as the unit matrix and keeps one vector in each row, so that the inner loops run
 * along memory. Row i ends as the eigenvector of d[i], and sorting and turning rows into columns
 * come last.
 */
#include "common/numerics/symmetric_eigen.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace common {
namespace {

// Reflects the symmetric matrix a so that column k has nothing below its subdiagonal element, and
// the rows of `vectors` with it.
void ReduceColumn(int k, int n, std::span<double> a, std::span<double> vectors) {
  std::vector<double> v(n, 0.0);
  double below = 0.0;
  for (int i = k + 1; i < n; ++i) {
    v[i] = a[i * n + k];
    if (i > k + 1) below += v[i] * v[i];
  }
  // The column has its shape already, and a column of zeros would lead to a division by 0 below.
  if (below == 0.0) return;
  // Adding the root with the same sign avoids cancellation. For a column (3, 4), `below` is 16 and
  // v becomes (8, 4); the reflection leaves (-5, 0).
  v[k + 1] += std::copysign(std::sqrt(below + v[k + 1] * v[k + 1]), v[k + 1]);
  const double scale = std::sqrt(2.0 / (below + v[k + 1] * v[k + 1]));
  for (double& element : v) element *= scale;  // the reflection is now 1 - v v'

  std::vector<double> w(n, 0.0);
  for (int i = k; i < n; ++i) {
    for (int j = k; j < n; ++j) w[j] += v[i] * a[i * n + j];
  }
  // With half of v'Av taken off w = Av, the reflection from both sides is just a - v w' - w v'.
  const double half = std::inner_product(v.begin(), v.end(), w.begin(), 0.0) / 2.0;
  for (int i = k; i < n; ++i) w[i] -= half * v[i];
  for (int i = k; i < n; ++i) {
    for (int j = k; j < n; ++j) a[i * n + j] -= v[i] * w[j] + w[i] * v[j];
  }

  std::ranges::fill(w, 0.0);
  for (int i = k + 1; i < n; ++i) {
    for (int j = 0; j < n; ++j) w[j] += v[i] * vectors[i * n + j];
  }
  for (int i = k + 1; i < n; ++i) {
    for (int j = 0; j < n; ++j) vectors[i * n + j] -= v[i] * w[j];
  }
}

// One implicit QL step on rows l to m of a tridiagonal matrix, whose diagonal is d; e[i] stands
// between d[i] and d[i + 1].
void StepQl(int l, int m, std::span<double> d, std::span<double> e, std::span<double> vectors) {
  const int n = static_cast<int>(d.size());
  const double ratio = (d[l + 1] - d[l]) / (2.0 * e[l]);
  // The shift is the eigenvalue of the first 2 x 2 block that is nearer to d[l]; with 2, 2 and
  // e[l] = 1 it is 1. e[l] isn't 0, or Diagonalise would have stopped at l.
  double g = d[m] - d[l] + e[l] / (ratio + std::copysign(std::hypot(ratio, 1.0), ratio));
  double s = 1.0;
  double c = 1.0;
  double p = 0.0;
  for (int i = m - 1; i >= l; --i) {
    const double f = s * e[i];
    const double b = c * e[i];
    const double r = std::hypot(f, g);
    // The first round writes to e[m], outside the block, hence the 0 put there at the end.
    e[i + 1] = r;
    if (r == 0.0) {  // the matrix has come apart
      d[i + 1] -= p;
      e[m] = 0.0;
      return;
    }
    s = f / r;
    c = g / r;
    const double shifted = d[i + 1] - p;
    const double t = (d[i] - shifted) * s + 2.0 * c * b;
    p = s * t;
    d[i + 1] = shifted + p;
    g = c * t - b;
    double* const row = &vectors[i * n];
    double* const next = row + n;
    for (int j = 0; j < n; ++j) {
      const double upper = next[j];
      next[j] = s * row[j] + c * upper;
      row[j] = c * row[j] - s * upper;
    }
  }
  d[l] -= p;
  e[l] = g;
  e[m] = 0.0;
}

// Settles d[l] for one l after the other. Each round looks for the end m of the block that starts
// at l and takes a step on it, until the block is a single row.
bool Diagonalise(std::span<double> d, std::span<double> e, std::span<double> vectors) {
  constexpr int kSteps = 60;  // for one eigenvalue; two or three mostly do
  const int n = static_cast<int>(d.size());
  for (int l = 0; l < n; ++l) {
    for (int step = 0;; ++step) {
      int m = l;
      for (; m < n - 1; ++m) {
        const double size = std::abs(d[m]) + std::abs(d[m + 1]);
        // True when e[m] is lost in rounding. With NaN it is false, so the steps run out and the
        // result is false.
        if (size + std::abs(e[m]) == size) break;
      }
      if (m == l) break;
      if (step == kSteps) return false;
      StepQl(l, m, d, e, vectors);
    }
  }
  return true;
}

}  // namespace

bool SymmetricEigen(std::span<double> a, int n, std::span<double> eigenvalues,
                    std::span<double> eigenvectors) {
  std::vector<double> vectors(n * n, 0.0);  // in rows
  for (int i = 0; i < n; ++i) vectors[i * n + i] = 1.0;
  // The last two columns have nothing below the subdiagonal.
  for (int k = 0; k < n - 2; ++k) ReduceColumn(k, n, a, vectors);
  std::vector<double> d(n);
  std::vector<double> e(n, 0.0);
  for (int i = 0; i < n; ++i) {
    d[i] = a[i * n + i];
    if (i < n - 1) e[i] = a[(i + 1) * n + i];
  }
  if (!Diagonalise(d, e, vectors)) return false;

  std::vector<int> order(n);
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, [&](int i, int j) { return d[i] > d[j]; });
  for (int k = 0; k < n; ++k) {
    const double* const vector = &vectors[order[k] * n];
    const double sign = std::accumulate(vector, vector + n, 0.0) < 0.0 ? -1.0 : 1.0;
    eigenvalues[k] = d[order[k]];
    for (int i = 0; i < n; ++i) eigenvectors[i * n + k] = sign * vector[i];
  }
  // A 1 x 1 matrix takes no step at all, so a value that isn't finite is found only here.
  return std::ranges::all_of(d, [](double value) { return std::isfinite(value); });
}

}  // namespace common
