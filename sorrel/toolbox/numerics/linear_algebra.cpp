/*
 * Inverts a matrix by Gauss-Jordan elimination with row pivoting, without a second matrix. Each
 * column that is cleared makes room for a column of the inverse, and the row swaps are undone at
 * the end as column swaps.
 */
#include "sorrel/toolbox/numerics/linear_algebra.hpp"

#include <cmath>
#include <utility>
#include <vector>

#include "sorrel/base/console.hpp"

namespace sorrel {

bool Matinv(std::span<double> x, int n) {
  std::vector<int> pivots(n);
  for (int i = 0; i < n; ++i) {
    int pivot = i;
    for (int j = i + 1; j < n; ++j) {
      if (std::abs(x[j * n + i]) > std::abs(x[pivot * n + i])) pivot = j;
    }
    pivots[i] = pivot;
    // The negated comparison also refuses a NaN pivot. By now `x` may be partly reduced, so its
    // contents are lost on failure.
    if (!(std::abs(x[pivot * n + i]) >= 1e-10)) {
      Sorrel_Printf("\n. Determinant becomes zero at %3d!\t\n", i + 1);
      Sorrel_Printf("\n. Cannot invert the matrix of eigen vectors.\n");
      return false;
    }
    if (pivot != i) {
      for (int k = 0; k < n; ++k) std::swap(x[i * n + k], x[pivot * n + k]);
    }
    const double t = 1.0 / x[i * n + i];
    for (int j = 0; j < n; ++j) {
      if (j == i) continue;
      const double c = t * x[j * n + i];
      for (int k = 0; k < n; ++k) x[j * n + k] -= c * x[i * n + k];
      x[j * n + i] = -c;
    }
    for (int k = 0; k < n; ++k) x[i * n + k] *= t;
    x[i * n + i] = t;
  }
  // The swaps have to be undone last first, since later ones moved what earlier ones had placed.
  for (int i = n - 1; i >= 0; --i) {
    if (pivots[i] == i) continue;
    for (int k = 0; k < n; ++k) std::swap(x[k * n + i], x[k * n + pivots[i]]);
  }
  return true;
}

}  // namespace sorrel
