#include "kestrel/numerics/reversible_eigensystem.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include "common/numerics/symmetric_eigen.hpp"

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

}  // namespace

bool DecomposeReversible(const DoubleMatrix& q, EigenSystem& system) {
  const int n = q.Size();
  const std::vector<KesFlt> roots = RootsOfFrequencies(q);
  DoubleMatrix s(n);
  if (roots.empty() || !Symmetrise(q, roots, s)) return false;
  DoubleMatrix vectors(n);
  if (!common::SymmetricEigen(s.Elements(), n, system.real, vectors.Elements())) return false;
  std::ranges::fill(system.imaginary, 0.0);
  for (int i = 0; i < n; ++i) {
    for (int k = 0; k < n; ++k) {
      system.vectors[i][k] = vectors[i][k] / roots[i];
      system.inverse[k][i] = vectors[i][k] * roots[i];
    }
  }
  return true;
}

}  // namespace kestrel
