#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/matrices.hpp"

namespace kestrel {

// p = exp(Q v r), from the products of CalcCijk or by the Pade approximation. The derivatives are
// filled when both are given: the first function takes them by v, the second one by the product v
// r.
void TiProbsUsingEigens(std::span<const KesFlt> cijk, std::span<const KesFlt> eigenvalues, KesFlt v,
                        KesFlt r, DoubleMatrix& p, DoubleMatrix* first, DoubleMatrix* second);
void TiProbsUsingPadeApprox(const DoubleMatrix& q, KesFlt v, KesFlt r, DoubleMatrix& p,
                            DoubleMatrix* first, DoubleMatrix* second);

void ComputeMatrixExponential(DoubleMatrix& a, int order, DoubleMatrix& f);  // f = exp(a)
int SetQvalue(KesFlt tolerance);  // order of the approximation
void DivideByTwos(DoubleMatrix& a, int power);
int LogBase2Plus1(KesFlt x);
KesFlt Factorial(int k);

}  // namespace kestrel
