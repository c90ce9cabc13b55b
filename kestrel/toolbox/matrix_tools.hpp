/*
 * Declares helpers for square matrices that write their results into matrices supplied by the
 * caller.
 */
#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/matrices.hpp"

namespace kestrel {

// All matrices of a call have the same size.
IntegerMatrix AllocateSquareIntegerMatrix(int n);
DoubleMatrix AllocateSquareDoubleMatrix(int n);
ComplexMatrix AllocateSquareComplexMatrix(int n);
void CopyDoubleMatrices(const DoubleMatrix& from, DoubleMatrix& to);
void CopyComplexMatrices(const ComplexMatrix& from, ComplexMatrix& to);

// Sets result to a multiplied by itself, or to the identity for power 0. A negative power returns
// ERROR and leaves result alone.
Status MultiplyMatrixNTimes(const DoubleMatrix& a, int power, DoubleMatrix& result);

// Both substitutions take the right side in b and leave the solution there. The diagonal must hold
// no zero.
void ForwardSubstitutionRow(const DoubleMatrix& lower, std::span<KesFlt> b);
void BackSubstitutionRow(const DoubleMatrix& upper, std::span<KesFlt> b);
void ComputeLandU(DoubleMatrix& a, DoubleMatrix& lower, DoubleMatrix& upper);  // a is overwritten
// Overwrites a. No rows are exchanged, so a zero pivot can't be handled.
void GaussianElimination(DoubleMatrix& a, const DoubleMatrix& b,
                         DoubleMatrix& x);  // solves a x = b

void PrintSquareIntegerMatrix(const IntegerMatrix& matrix);
void PrintSquareDoubleMatrix(const DoubleMatrix& matrix);
void PrintSquareComplexMatrix(const ComplexMatrix& matrix);
void PrintComplexVector(std::span<const ComplexNumber> vector);

}  // namespace kestrel
