/*
 * Solves linear systems and inverts matrices by LU factorisation, for real and complex elements
 * alike. The templates Factorise, Solve and InvertFactors hold the algorithm and reach the
 * arithmetic through small overloaded functions; the public functions choose the element type and
 * report a failure. Factorise has to come first: it overwrites the matrix with both factors and
 * records the row swaps, and Solve needs the two together. Elementwise operations and complex
 * arithmetic complete the set.
 */
#include "kestrel/numerics/matrices.hpp"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

#include "kestrel/base/printing.hpp"

namespace kestrel {
namespace {

constexpr KesFlt kTinyPivot = 1e-20;  // replaces a pivot of 0

// What the factorisation needs to know about an element.
KesFlt Magnitude(KesFlt a) { return std::abs(a); }
// The size is real for both element types, so pivots can be compared.
KesFlt Magnitude(ComplexNumber a) { return ComplexAbsoluteValue(a); }
KesFlt Product(KesFlt a, KesFlt b) { return a * b; }
ComplexNumber Product(ComplexNumber a, ComplexNumber b) { return ComplexMultiplication(a, b); }
KesFlt Quotient(KesFlt a, KesFlt b) { return a / b; }
ComplexNumber Quotient(ComplexNumber a, ComplexNumber b) { return ComplexDivision(a, b); }
void Subtract(KesFlt& a, KesFlt b) { a -= b; }
void Subtract(ComplexNumber& a, ComplexNumber b) { a = ComplexSubtraction(a, b); }
bool IsZero(KesFlt a) { return std::abs(a) <= kZero; }
bool IsZero(ComplexNumber a) { return IsZero(a.re) && IsZero(a.im); }
void MakePivot(KesFlt& a) { a = kTinyPivot; }
void MakePivot(ComplexNumber& a) { a = {kTinyPivot, kTinyPivot}; }
void MakeOne(KesFlt& a) { a = 1.0; }
void MakeOne(ComplexNumber& a) { a = {1.0, 0.0}; }

// The reciprocal of each row's largest magnitude; empty when a row is all zero.
template <class T>
std::vector<KesFlt> RowScales(const SquareMatrix<T>& a) {
  // Scaling makes the choice of pivots independent of a row's units: rows (1, 2) and (1000, 2000)
  // get equal weights. A matrix of size 0 also gives an empty result, which Factorise takes as a
  // failure.
  std::vector<KesFlt> scales(a.Size());
  for (int i = 0; i < a.Size(); ++i) {
    KesFlt largest = 0.0;
    for (int j = 0; j < a.Size(); ++j) largest = std::max(largest, Magnitude(a[i][j]));
    if (largest <= kZero) return {};
    scales[i] = 1.0 / largest;
  }
  return scales;
}

// Computes column j of the factors down to the diagonal and the candidates below it; the answer is
// the row of the pivot. Of equally good rows the last is taken.
template <class T>
int ReduceColumn(SquareMatrix<T>& a, int j, const std::vector<KesFlt>& scales) {
  int pivot = j;
  KesFlt best = 0.0;
  for (int i = 0; i < a.Size(); ++i) {
    // Row i needs the finished elements a[k][j] of the rows above it, so i must run upwards. On
    // and below the diagonal the sum stops at j, which leaves the element not yet divided by the
    // pivot.
    for (int k = 0; k < std::min(i, j); ++k) Subtract(a[i][j], Product(a[i][k], a[k][j]));
    if (i < j) continue;
    const KesFlt weight = scales[i] * Magnitude(a[i][j]);
    if (weight < best) continue;
    best = weight;
    pivot = i;
  }
  return pivot;
}

// Crout's method.
template <class T>
Status Factorise(SquareMatrix<T>& a, std::span<int> pivots, KesFlt* sign) {
  const int n = a.Size();
  std::vector<KesFlt> scales = RowScales(a);
  if (scales.empty()) return ERROR;
  KesFlt parity = 1.0;
  for (int j = 0; j < n; ++j) {
    const int pivot = ReduceColumn(a, j, scales);
    if (pivot != j) {
      // Whole rows are swapped, including the multipliers in the columns before j, so both factors
      // stay in step with the recorded pivots.
      std::swap_ranges(a[pivot], a[pivot] + n, a[j]);
      parity = -parity;
      // Row j is finished and its scale isn't read again, so one assignment does for a swap.
      scales[pivot] = scales[j];
    }
    pivots[j] = pivot;
    // The quotient below and the one in Solve divide by this element, so it must not be 0.
    if (IsZero(a[j][j])) MakePivot(a[j][j]);
    if (j == n - 1) break;
    T one;
    MakeOne(one);
    const T reciprocal = Quotient(one, a[j][j]);
    // The lower factor has ones on its diagonal; they aren't stored, as the upper factor takes
    // that place.
    for (int i = j + 1; i < n; ++i) a[i][j] = Product(a[i][j], reciprocal);
  }
  // Times the product of the diagonal elements this gives the determinant.
  if (sign != nullptr) *sign = parity;
  return NO_ERROR;
}

// Replaces b by the x of A * x = b. For A with rows (1, 1) and (1, -1) the pivots are 1, 1 and the
// factors (1, -1) and (1, 2). Then b = (5, 7) becomes (7, 5) by the swap, (7, -2) going down and
// (6, -1) going up.
template <class T>
void Solve(const SquareMatrix<T>& factors, std::span<const int> pivots, std::span<T> b) {
  const int n = factors.Size();
  int first = n;  // leading zeros of b stay zero
  for (int i = 0; i < n; ++i) {
    // Repeats the swaps in the order in which Factorise made them.
    T sum = b[pivots[i]];
    b[pivots[i]] = b[i];
    for (int k = first; k < i; ++k) Subtract(sum, Product(factors[i][k], b[k]));
    // While first is n the loop above does nothing, which saves work on the unit columns of
    // InvertFactors.
    if (first == n && !IsZero(sum)) first = i;
    b[i] = sum;
  }
  // Upwards, because row i needs the solved elements after it.
  for (int i = n - 1; i >= 0; --i) {
    for (int k = i + 1; k < n; ++k) Subtract(b[i], Product(factors[i][k], b[k]));
    b[i] = Quotient(b[i], factors[i][i]);
  }
}

// Column j of the inverse solves A * x = e, where e has a 1 at j and zeros elsewhere. The inverse
// must have its size already and must not be the matrix of factors, which is read up to the last
// column.
template <class T>
void InvertFactors(const SquareMatrix<T>& factors, std::span<const int> pivots,
                   SquareMatrix<T>& inverse) {
  const int n = factors.Size();
  std::vector<T> column(n);
  for (int j = 0; j < n; ++j) {
    std::ranges::fill(column, T{});
    MakeOne(column[j]);
    // T is named because it can't be deduced for a span from a vector.
    Solve<T>(factors, pivots, column);
    for (int i = 0; i < n; ++i) inverse[i][j] = column[i];
  }
}

}  // namespace

void SetToIdentity(DoubleMatrix& matrix) {
  std::ranges::fill(matrix.Elements(), 0.0);
  for (int i = 0; i < matrix.Size(); ++i) matrix[i][i] = 1.0;
}

// Works element by element, so the result may be a or b.
void AddTwoMatrices(const DoubleMatrix& a, const DoubleMatrix& b, DoubleMatrix& result) {
  std::ranges::transform(a.Elements(), b.Elements(), result.Elements().begin(), std::plus<>());
}

void MultiplyMatrixByScalar(const DoubleMatrix& a, KesFlt scalar, DoubleMatrix& result) {
  std::ranges::transform(a.Elements(), result.Elements().begin(),
                         [scalar](KesFlt element) { return element * scalar; });
}

void MultiplyMatrices(const DoubleMatrix& a, const DoubleMatrix& b, DoubleMatrix& result) {
  const int n = a.Size();
  DoubleMatrix product(n);  // the result may be a or b
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      // The inner loop runs along rows of b and of the product, which lie contiguously in memory.
      for (int k = 0; k < n; ++k) product[i][k] += a[i][j] * b[j][k];
    }
  }
  // The result takes over new storage, so earlier row pointers and spans into it become invalid.
  result = std::move(product);
}

Status LUDecompose(DoubleMatrix& a, std::span<int> pivots, KesFlt* sign) {
  if (Factorise(a, pivots, sign) == NO_ERROR) return NO_ERROR;
  return Refuse("Error: Problem in LUDecompose\n");
}

void LUBackSubstitution(const DoubleMatrix& factors, std::span<const int> pivots,
                        std::span<KesFlt> b) {
  Solve(factors, pivots, b);
}

// A failure shows before anything is written, so both matrices are then unchanged.
Status InvertMatrix(DoubleMatrix& a, DoubleMatrix& inverse) {
  std::vector<int> pivots(a.Size());
  if (LUDecompose(a, pivots, nullptr) != NO_ERROR) return ERROR;
  InvertFactors(a, pivots, inverse);
  return NO_ERROR;
}

ComplexNumber Complex(KesFlt re, KesFlt im) { return {re, im}; }

ComplexNumber ComplexAddition(ComplexNumber a, ComplexNumber b) {
  return {a.re + b.re, a.im + b.im};
}

ComplexNumber ComplexSubtraction(ComplexNumber a, ComplexNumber b) {
  return {a.re - b.re, a.im - b.im};
}

ComplexNumber ComplexMultiplication(ComplexNumber a, ComplexNumber b) {
  return {a.re * b.re - a.im * b.im, a.im * b.re + a.re * b.im};
}

// Divides by the larger part of b first, so no squares are formed that could overflow. For (1 +
// 2i) / (3 + 4i), r = 0.75 and the denominator is 6.25, which gives 0.44 + 0.08i.
ComplexNumber ComplexDivision(ComplexNumber a, ComplexNumber b) {
  if (std::abs(b.re) >= std::abs(b.im)) {
    const KesFlt r = b.im / b.re;
    const KesFlt denominator = b.re + r * b.im;
    return {(a.re + r * a.im) / denominator, (a.im - r * a.re) / denominator};
  }
  const KesFlt r = b.re / b.im;
  const KesFlt denominator = b.im + r * b.re;
  return {(a.re * r + a.im) / denominator, (a.im * r - a.re) / denominator};
}

KesFlt ComplexAbsoluteValue(ComplexNumber a) { return std::hypot(a.re, a.im); }

Status ComplexLUDecompose(ComplexMatrix& a, std::span<int> pivots, KesFlt* sign) {
  if (Factorise(a, pivots, sign) == NO_ERROR) return NO_ERROR;
  return Refuse("Error: Problem in ComplexLUDecompose\n");
}

void ComplexLUBackSubstitution(const ComplexMatrix& factors, std::span<const int> pivots,
                               std::span<ComplexNumber> b) {
  Solve(factors, pivots, b);
}

Status ComplexInvertMatrix(ComplexMatrix& a, ComplexMatrix& inverse) {
  std::vector<int> pivots(a.Size());
  if (ComplexLUDecompose(a, pivots, nullptr) != NO_ERROR) return ERROR;
  InvertFactors(a, pivots, inverse);
  return NO_ERROR;
}

}  // namespace kestrel
