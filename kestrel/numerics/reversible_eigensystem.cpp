#include "kestrel/numerics/reversible_eigensystem.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <vector>

namespace kestrel {
namespace {

// Square roots of the stationary frequencies, up to a factor for each set of states that can reach
// each other. Empty when some rate has no rate back.
std::vector<KesFlt> RootsOfFrequencies(const DoubleMatrix& q) {
  const int n = q.Size();
  std::vector<KesFlt> roots(n, 0.0);
  std::vector<int> reached;
  for (int first = 0; first < n; ++first) {
    if (roots[first] > 0.0) continue;
    roots[first] = 1.0;
    reached.assign(1, first);
    while (!reached.empty()) {
      const int i = reached.back();
      reached.pop_back();
      for (int j = 0; j < n; ++j) {
        if (roots[j] > 0.0 || (q[i][j] == 0.0 && q[j][i] == 0.0)) continue;
        if (!(q[i][j] > 0.0 && q[j][i] > 0.0)) return {};
        roots[j] = roots[i] * std::sqrt(q[i][j] / q[j][i]);
        reached.push_back(j);
      }
    }
  }
  return roots;
}

// Makes `s` the symmetric matrix with the eigenvalues of q. False when there is none.
bool Symmetrise(const DoubleMatrix& q, const std::vector<KesFlt>& roots, DoubleMatrix& s) {
  constexpr KesFlt kRounding = 1e-10;
  for (int i = 0; i < q.Size(); ++i) {
    s[i][i] = q[i][i];
    for (int j = 0; j < i; ++j) {
      const KesFlt there = q[i][j] * roots[i] / roots[j];
      const KesFlt back = q[j][i] * roots[j] / roots[i];
      if (!(std::abs(there - back) <= kRounding * std::abs(there))) return false;
      s[i][j] = s[j][i] = (there + back) / 2.0;
    }
  }
  return true;
}

// Reflects the symmetric matrix s so that column k has nothing below its subdiagonal element, and
// the rows of `vectors` with it.
void ReduceColumn(int k, DoubleMatrix& s, DoubleMatrix& vectors) {
  const int n = s.Size();
  std::vector<KesFlt> v(n, 0.0);
  KesFlt below = 0.0;
  for (int i = k + 1; i < n; ++i) {
    v[i] = s[i][k];
    if (i > k + 1) below += v[i] * v[i];
  }
  if (below == 0.0) return;
  v[k + 1] += std::copysign(std::sqrt(below + v[k + 1] * v[k + 1]), v[k + 1]);
  const KesFlt scale = std::sqrt(2.0 / (below + v[k + 1] * v[k + 1]));
  for (KesFlt& element : v) element *= scale;  // the reflection is now 1 - v v'

  std::vector<KesFlt> w(n, 0.0);
  for (int i = k; i < n; ++i) w[i] = std::inner_product(&v[k], &v[k] + n - k, s[i] + k, 0.0);
  const KesFlt half = std::inner_product(v.begin(), v.end(), w.begin(), 0.0) / 2.0;
  for (int i = k; i < n; ++i) w[i] -= half * v[i];
  for (int i = k; i < n; ++i) {
    for (int j = k; j < n; ++j) s[i][j] -= v[i] * w[j] + w[i] * v[j];
  }

  std::ranges::fill(w, 0.0);
  for (int i = k + 1; i < n; ++i) {
    for (int j = 0; j < n; ++j) w[j] += v[i] * vectors[i][j];
  }
  for (int i = k + 1; i < n; ++i) {
    for (int j = 0; j < n; ++j) vectors[i][j] -= v[i] * w[j];
  }
}

// One implicit QL step on rows l to m of a tridiagonal matrix, whose diagonal is d; e[i] stands
// between d[i] and d[i + 1].
void StepQl(int l, int m, std::span<KesFlt> d, std::span<KesFlt> e, DoubleMatrix& vectors) {
  const int n = vectors.Size();
  const KesFlt ratio = (d[l + 1] - d[l]) / (2.0 * e[l]);
  KesFlt g = d[m] - d[l] + e[l] / (ratio + std::copysign(std::hypot(ratio, 1.0), ratio));
  KesFlt s = 1.0;
  KesFlt c = 1.0;
  KesFlt p = 0.0;
  for (int i = m - 1; i >= l; --i) {
    const KesFlt f = s * e[i];
    const KesFlt b = c * e[i];
    const KesFlt r = std::hypot(f, g);
    e[i + 1] = r;
    if (r == 0.0) {  // the matrix has come apart
      d[i + 1] -= p;
      e[m] = 0.0;
      return;
    }
    s = f / r;
    c = g / r;
    const KesFlt shifted = d[i + 1] - p;
    const KesFlt t = (d[i] - shifted) * s + 2.0 * c * b;
    p = s * t;
    d[i + 1] = shifted + p;
    g = c * t - b;
    for (int j = 0; j < n; ++j) {
      const KesFlt upper = vectors[i + 1][j];
      vectors[i + 1][j] = s * vectors[i][j] + c * upper;
      vectors[i][j] = c * vectors[i][j] - s * upper;
    }
  }
  d[l] -= p;
  e[l] = g;
  e[m] = 0.0;
}

bool Diagonalise(std::span<KesFlt> d, std::span<KesFlt> e, DoubleMatrix& vectors) {
  constexpr int kSteps = 60;  // for one eigenvalue; two or three mostly do
  const int n = vectors.Size();
  for (int l = 0; l < n; ++l) {
    for (int step = 0;; ++step) {
      int m = l;
      for (; m < n - 1; ++m) {
        const KesFlt size = std::abs(d[m]) + std::abs(d[m + 1]);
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

bool DecomposeReversible(const DoubleMatrix& q, EigenSystem& system) {
  const int n = q.Size();
  const std::vector<KesFlt> roots = RootsOfFrequencies(q);
  DoubleMatrix s(n);
  if (roots.empty() || !Symmetrise(q, roots, s)) return false;
  DoubleMatrix vectors(n);  // in rows
  SetToIdentity(vectors);
  for (int k = 0; k < n - 2; ++k) ReduceColumn(k, s, vectors);
  std::vector<KesFlt> e(n, 0.0);
  for (int i = 0; i < n; ++i) {
    system.real[i] = s[i][i];
    if (i < n - 1) e[i] = s[i + 1][i];
  }
  if (!Diagonalise(system.real, e, vectors)) return false;
  std::ranges::fill(system.imaginary, 0.0);
  for (int k = 0; k < n; ++k) {
    for (int i = 0; i < n; ++i) {
      system.vectors[i][k] = vectors[k][i] / roots[i];
      system.inverse[k][i] = vectors[k][i] * roots[i];
    }
  }
  return true;
}

}  // namespace kestrel
