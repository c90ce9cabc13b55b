/*
 * Computes matrix exponentials and from them transition probabilities with their derivatives. The
 * Pade way scales the matrix down until its norm is below 1, takes the quotient of two
 * polynomials, and squares the result back up; SetQvalue picks the polynomial order for a
 * tolerance. The other way sums exponentials of eigenvalues with products prepared by the caller,
 * which needs no matrix product for each length.
 */
#include "kestrel/toolbox/matrix_exponential.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include "kestrel/toolbox/matrix_tools.hpp"

namespace kestrel {
namespace {

// Largest sum of magnitudes in a row.
KesFlt Norm(const DoubleMatrix& a) {
  KesFlt norm = 0.0;
  for (int i = 0; i < a.Size(); ++i) {
    KesFlt sum = 0.0;
    for (int j = 0; j < a.Size(); ++j) sum += std::abs(a[i][j]);
    norm = std::max(norm, sum);
  }
  return norm;
}

}  // namespace

KesFlt Factorial(int k) {
  KesFlt product = 1.0;
  for (int i = 2; i <= k; ++i) product *= i;
  return product;
}

// Counts the halvings that bring x to 0.9999999 or below: 4 goes to 2, 1 and 0.5, which makes 3,
// while 0.5 needs none.
int LogBase2Plus1(KesFlt x) {
  int halvings = 0;
  for (; x > 0.9999999; x *= 0.5) ++halvings;
  return halvings;
}

void DivideByTwos(DoubleMatrix& a, int power) {
  MultiplyMatrixByScalar(a, std::ldexp(1.0, -power), a);
}

int SetQvalue(KesFlt tolerance) {
  int q = 0;
  // The bound falls quickly with the order: 8, 1/6, about 6.9e-4, 1.2e-6 and 1.2e-9 for orders 0
  // to 4, so a tolerance of 1e-7 gives 4.
  const auto bound = [](int order) {
    const KesFlt factorial = Factorial(order);
    return std::ldexp(1.0, 3 - 2 * order) * factorial * factorial /
           (Factorial(2 * order) * Factorial(2 * order + 1));
  };
  while (bound(q) > tolerance) ++q;
  return q;
}

void ComputeMatrixExponential(DoubleMatrix& a, int order, DoubleMatrix& f) {
  // The approximation holds near 0; squaring leads back from there.
  const int halvings = LogBase2Plus1(Norm(a));
  // The caller's matrix is overwritten by its scaled form.
  DivideByTwos(a, halvings);
  const int n = a.Size();
  DoubleMatrix power(n);
  SetToIdentity(power);
  DoubleMatrix numerator = power;
  DoubleMatrix denominator = power;
  DoubleMatrix term(n);
  KesFlt c = 1.0;
  for (int k = 1; k <= order; ++k) {
    MultiplyMatrices(a, power, power);
    // Each coefficient comes from the one before. For order 4 they start with 4 / 8 = 0.5 and 0.5
    // * 3 / 14 = 3 / 28.
    c *= (order - k + 1.0) / ((2.0 * order - k + 1.0) * k);
    MultiplyMatrixByScalar(power, c, term);
    AddTwoMatrices(numerator, term, numerator);
    // The denominator is the same polynomial in -a, so odd powers change sign. This has to follow
    // the addition to the numerator.
    if (k % 2 == 1) MultiplyMatrixByScalar(term, -1.0, term);
    AddTwoMatrices(denominator, term, denominator);
  }
  GaussianElimination(denominator, numerator, f);
  // As exp(a) is exp(a / 2^m) raised to 2^m, each halving is undone by one squaring.
  for (int i = 0; i < halvings; ++i) MultiplyMatrices(f, f, f);
  // Rounding may leave tiny negative values. Taking magnitudes fits exponentials without negative
  // elements, such as those of a rate matrix times a length.
  for (KesFlt& element : f.Elements()) element = std::abs(element);
}

void TiProbsUsingPadeApprox(const DoubleMatrix& q, KesFlt v, KesFlt r, DoubleMatrix& p,
                            DoubleMatrix* first, DoubleMatrix* second) {
  DoubleMatrix a(q.Size());
  MultiplyMatrixByScalar(q, v * r, a);
  ComputeMatrixExponential(a, SetQvalue(1e-7), p);
  if (first == nullptr || second == nullptr) return;
  // Uses Q P for the first derivative and Q Q P for the second, so p must be complete and *first
  // filled before *second.
  MultiplyMatrices(q, p, *first);
  MultiplyMatrices(q, *first, *second);
}

void TiProbsUsingEigens(std::span<const KesFlt> cijk, std::span<const KesFlt> eigenvalues, KesFlt v,
                        KesFlt r, DoubleMatrix& p, DoubleMatrix* first, DoubleMatrix* second) {
  const int n = static_cast<int>(eigenvalues.size());
  std::vector<KesFlt> exponentials;
  for (const KesFlt value : eigenvalues) exponentials.push_back(std::exp(value * v * r));
  const bool withDerivatives = first != nullptr && second != nullptr;
  const KesFlt* products = cijk.data();
  for (int i = 0; i < n; ++i) {
    // The products lie in one run of n for each pair i, j, hence n * n * n in all. The step is in
    // the loop head so that the `continue` below can't skip it.
    for (int j = 0; j < n; ++j, products += n) {
      KesFlt sum = 0.0;
      KesFlt slope = 0.0;
      KesFlt curvature = 0.0;
      for (int k = 0; k < n; ++k) {
        const KesFlt rate = eigenvalues[k] * r;
        const KesFlt term = products[k] * exponentials[k];
        sum += term;
        slope += rate * term;
        curvature += rate * rate * term;
      }
      // Rounding can push a probability slightly below 0. The derivatives may be negative and are
      // left as they are.
      p[i][j] = std::max(sum, 0.0);
      if (!withDerivatives) continue;
      (*first)[i][j] = slope;
      (*second)[i][j] = curvature;
    }
  }
}

}  // namespace kestrel
