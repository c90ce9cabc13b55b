/*
 * Divides complex numbers, multiplies complex matrices and inverts them in place by Gauss-Jordan
 * elimination with row exchanges. Matrices are stored row by row, and the inversion uses the
 * division for its pivots and the inline arithmetic of the header for the rest.
 */
#include "sorrel/toolbox/numerics/complex_matrices.hpp"

#include <cmath>
#include <utility>
#include <vector>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

// Good enough to compare pivots, and needs no square root.
double Size(Complex_Value z) { return std::abs(z.re) + std::abs(z.im); }

}  // namespace

Complex_Value cdiv(Complex_Value a, Complex_Value b) {
  // Dividing by the larger part keeps r between -1 and 1, so no part of b is squared. For 1 / 2i,
  // r is 0 and d is 2, which gives -0.5i.
  if (std::abs(b.re) <= std::abs(b.im)) {
    const double r = b.re / b.im;
    const double d = b.im * (1.0 + r * r);
    return {(a.re * r + a.im) / d, (a.im * r - a.re) / d};
  }
  const double r = b.im / b.re;
  const double d = b.re * (1.0 + r * r);
  return {(a.re + a.im * r) / d, (a.im - a.re * r) / d};
}

void cmatby(std::span<const Complex_Value> A, std::span<const Complex_Value> B,
            std::span<Complex_Value> R, int n, int m, int k) {
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < k; ++j) {
      Complex_Value sum;
      for (int l = 0; l < m; ++l) sum = cplus(sum, cby(A[i * m + l], B[l * k + j]));
      // R is written while A and B are still being read, so it must not share memory with them.
      R[i * k + j] = sum;
    }
  }
}

bool cmatinv(std::span<Complex_Value> x, int n, int m) {
  std::vector<int> pivots(n);
  for (int i = 0; i < n; ++i) {
    int pivot = i;
    for (int j = i + 1; j < n; ++j) {
      if (Size(x[j * m + i]) > Size(x[pivot * m + i])) pivot = j;
    }
    pivots[i] = pivot;
    // The negation also stops at a pivot that is not a number. By then x has been partly changed.
    if (!(Size(x[pivot * m + i]) >= 1e-20)) {
      Sorrel_Printf("\nDet goes to zero at %8d!\t\n", i + 1);
      return false;
    }
    for (int k = 0; k < m && pivot != i; ++k) std::swap(x[i * m + k], x[pivot * m + k]);

    const Complex_Value t = cdiv({1.0, 0.0}, x[i * m + i]);
    for (int j = 0; j < n; ++j) {
      if (j == i) continue;
      const Complex_Value share = cby(t, x[j * m + i]);
      for (int k = 0; k < m; ++k) x[j * m + k] = cminus(x[j * m + k], cby(share, x[i * m + k]));
      // The loop has just cleared this cell, and it now takes the entry of the inverse, so this
      // must follow the loop.
      x[j * m + i] = cfactor(share, -1.0);
    }
    // The pivot row is scaled last, because the other rows were reduced with its unscaled values.
    for (int k = 0; k < m; ++k) x[i * m + k] = cby(x[i * m + k], t);
    x[i * m + i] = t;
  }
  // Rows exchanged on the way in mean columns exchanged in the inverse, undone from the last
  // exchange to the first. The columns beyond n need nothing.
  for (int i = n - 1; i >= 0; --i) {
    if (pivots[i] == i) continue;
    for (int j = 0; j < n; ++j) std::swap(x[j * m + i], x[j * m + pivots[i]]);
  }
  return true;
}

}  // namespace sorrel
