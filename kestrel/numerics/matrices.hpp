#pragma once

#include <span>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

struct ComplexNumber {
  KesFlt re = 0.0;
  KesFlt im = 0.0;
};

// n x n elements in one block, row after row; m[i][j] is row i, column j.
template <class T>
class SquareMatrix {
 public:
  SquareMatrix() = default;
  explicit SquareMatrix(int n) : n_(n), elements_(static_cast<std::size_t>(n) * n) {}

  int Size() const { return n_; }
  T* operator[](int row) { return elements_.data() + static_cast<std::size_t>(row) * n_; }
  const T* operator[](int row) const {
    return elements_.data() + static_cast<std::size_t>(row) * n_;
  }
  std::span<T> Elements() { return elements_; }
  std::span<const T> Elements() const { return elements_; }

 private:
  int n_ = 0;
  std::vector<T> elements_;
};
using IntegerMatrix = SquareMatrix<int>;
using DoubleMatrix = SquareMatrix<KesFlt>;
using ComplexMatrix = SquareMatrix<ComplexNumber>;

// All matrices of a call have the same size.
void SetToIdentity(DoubleMatrix& matrix);
void AddTwoMatrices(const DoubleMatrix& a, const DoubleMatrix& b, DoubleMatrix& result);
void MultiplyMatrixByScalar(const DoubleMatrix& a, KesFlt scalar, DoubleMatrix& result);
void MultiplyMatrices(const DoubleMatrix& a, const DoubleMatrix& b, DoubleMatrix& result);

// Factors replace the matrix; pivots[j] is the row chosen at step j. ERROR for a singular matrix.
Status LUDecompose(DoubleMatrix& a, std::span<int> pivots, KesFlt* sign);
void LUBackSubstitution(const DoubleMatrix& factors, std::span<const int> pivots,
                        std::span<KesFlt> b);
Status InvertMatrix(DoubleMatrix& a, DoubleMatrix& inverse);  // a is destroyed

ComplexNumber Complex(KesFlt re, KesFlt im);
ComplexNumber ComplexAddition(ComplexNumber a, ComplexNumber b);
ComplexNumber ComplexSubtraction(ComplexNumber a, ComplexNumber b);
ComplexNumber ComplexMultiplication(ComplexNumber a, ComplexNumber b);
ComplexNumber ComplexDivision(ComplexNumber a, ComplexNumber b);
KesFlt ComplexAbsoluteValue(ComplexNumber a);

Status ComplexLUDecompose(ComplexMatrix& a, std::span<int> pivots, KesFlt* sign);
void ComplexLUBackSubstitution(const ComplexMatrix& factors, std::span<const int> pivots,
                               std::span<ComplexNumber> b);
Status ComplexInvertMatrix(ComplexMatrix& a, ComplexMatrix& inverse);  // a is destroyed

}  // namespace kestrel
