/*
 * Small dense matrix tools: powers, linear systems and printing. GaussianElimination factors its
 * matrix once with ComputeLandU and then runs each column of the right side through forward and
 * back substitution. The printing functions build their whole text first and hand it over in one
 * call; the complex ones share ComplexList for rows and vectors.
 */
#include "kestrel/toolbox/matrix_tools.hpp"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"

namespace kestrel {
namespace {

using common::Format;

// The element formatter is a plain function pointer, so callers name T explicitly: a lambda
// converts to the pointer but T can't be deduced from it.
template <class T>
void PrintRows(const SquareMatrix<T>& matrix, std::string (*text)(T)) {
  std::string lines;
  for (int i = 0; i < matrix.Size(); ++i) {
    for (int j = 0; j < matrix.Size(); ++j) lines += text(matrix[i][j]);
    lines += "\n";
  }
  KestrelPrint("%s", lines.c_str());
}

std::string ComplexList(std::span<const ComplexNumber> numbers) {
  std::string list = "{";
  for (std::size_t i = 0; i < numbers.size(); ++i) {
    list += Format("%f + %fi", numbers[i].re, numbers[i].im);
    if (i + 1 < numbers.size()) list += ", ";
    // Lists of more than two numbers break once, after the second, behind the comma and its blank.
    if (i == 1 && numbers.size() > 2) list += "\n    ";
  }
  return list + "}";
}

}  // namespace

IntegerMatrix AllocateSquareIntegerMatrix(int n) { return IntegerMatrix(n); }
DoubleMatrix AllocateSquareDoubleMatrix(int n) { return DoubleMatrix(n); }
ComplexMatrix AllocateSquareComplexMatrix(int n) { return ComplexMatrix(n); }

void CopyDoubleMatrices(const DoubleMatrix& from, DoubleMatrix& to) { to = from; }
void CopyComplexMatrices(const ComplexMatrix& from, ComplexMatrix& to) { to = from; }

Status MultiplyMatrixNTimes(const DoubleMatrix& a, int power, DoubleMatrix& result) {
  if (power < 0) return Refuse("Error: Power cannot be a negative number.\n");
  // Working on copies lets `result` be the same matrix as `a`.
  DoubleMatrix square = a;
  DoubleMatrix product(a.Size());
  SetToIdentity(product);
  // Goes through the binary digits of the power. For 5 = 101 the product takes a, skips a^2 and
  // takes a^4. Power 0 leaves the identity.
  for (; power > 0; power /= 2) {
    if (power % 2 == 1) MultiplyMatrices(product, square, product);
    // The last round needs no further square, so that product is saved.
    if (power > 1) MultiplyMatrices(square, square, square);
  }
  result = std::move(product);
  return NO_ERROR;
}

void ForwardSubstitutionRow(const DoubleMatrix& lower, std::span<KesFlt> b) {
  for (int i = 0; i < lower.Size(); ++i) {
    // The entries before i already hold the solution, which is why b can serve as input and
    // output. The diagonal must hold no zero.
    for (int j = 0; j < i; ++j) b[i] -= b[j] * lower[i][j];
    b[i] /= lower[i][i];
  }
}

void BackSubstitutionRow(const DoubleMatrix& upper, std::span<KesFlt> b) {
  // Runs from the last row up, as each row needs the unknowns behind it.
  for (int i = upper.Size() - 1; i >= 0; --i) {
    for (int j = i + 1; j < upper.Size(); ++j) b[i] -= upper[i][j] * b[j];
    b[i] /= upper[i][i];
  }
}

void ComputeLandU(DoubleMatrix& a, DoubleMatrix& lower, DoubleMatrix& upper) {
  const int n = a.Size();
  for (int j = 0; j < n; ++j) {
    for (int i = 0; i < n; ++i) {
      // Column by column, the entries subtract the products of factors already found. Both factors
      // share the space of a: for rows 4 1 and 2 3 it ends as 4 1 and 0.5 2.5.
      for (int k = 0; k < std::min(i, j); ++k) a[i][j] -= a[i][k] * a[k][j];
    }
    // Rows are never exchanged, so each pivot a[j][j] must be nonzero when its column is reached.
    for (int i = j + 1; i < n; ++i) a[i][j] /= a[j][j];
  }
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      // The diagonal of 1 in the lower factor is implied and not stored in a, whose diagonal
      // belongs to the upper one.
      lower[i][j] = j < i ? a[i][j] : static_cast<KesFlt>(i == j);
      upper[i][j] = j < i ? 0.0 : a[i][j];
    }
  }
}

void GaussianElimination(DoubleMatrix& a, const DoubleMatrix& b, DoubleMatrix& x) {
  const int n = a.Size();
  DoubleMatrix lower(n);
  DoubleMatrix upper(n);
  ComputeLandU(a, lower, upper);
  std::vector<KesFlt> column(n);
  for (int j = 0; j < n; ++j) {
    // The column is copied before x is written, so x may be the same matrix as b.
    for (int i = 0; i < n; ++i) column[i] = b[i][j];
    ForwardSubstitutionRow(lower, column);
    BackSubstitutionRow(upper, column);
    for (int i = 0; i < n; ++i) x[i][j] = column[i];
  }
}

void PrintSquareIntegerMatrix(const IntegerMatrix& matrix) {
  PrintRows<int>(matrix, [](int element) { return Format("%d ", element); });
}

void PrintSquareDoubleMatrix(const DoubleMatrix& matrix) {
  PrintRows<KesFlt>(matrix, [](KesFlt element) { return Format("%1.6f ", element); });
}

void PrintSquareComplexMatrix(const ComplexMatrix& matrix) {
  const int n = matrix.Size();
  std::string lines = "{";
  for (int i = 0; i < n; ++i) {
    lines += ComplexList({matrix[i], matrix[i] + n}) + (i < n - 1 ? ",\n" : "}\n");
  }
  KestrelPrint("%s", lines.c_str());
}

void PrintComplexVector(std::span<const ComplexNumber> vector) {
  KestrelPrint("%s\n", ComplexList(vector).c_str());
}

}  // namespace kestrel
