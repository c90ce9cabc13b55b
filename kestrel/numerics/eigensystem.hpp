#pragma once

#include <span>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/matrices.hpp"

namespace kestrel {

struct EigenSystem {
  explicit EigenSystem(int n) : real(n), imaginary(n), vectors(n), inverse(n) {}

  std::vector<KesFlt> real;  // parts of the eigenvalues
  std::vector<KesFlt> imaginary;
  DoubleMatrix vectors;  // in columns
  DoubleMatrix inverse;
  ComplexMatrix complexVectors;  // both are empty unless some eigenvalue is complex
  ComplexMatrix complexInverse;
};

// Take every other result than kRealEigenvalues as a failure of a rate matrix.
enum EigenResult { kRealEigenvalues = 0, kComplexEigenvalues = 1, kEigenFailure = 3 };
[[nodiscard]] EigenResult GetEigens(DoubleMatrix& q, EigenSystem& system);  // q is destroyed

// c[(i * n + j) * n + k] = vectors[i][k] * inverse[k][j]: a transition probability is then a sum of
// exponentials over k.
void CalcCijk(std::span<KesFlt> cijk, const DoubleMatrix& vectors, const DoubleMatrix& inverse);

// The general decomposition: 0 all real, 2 complex eigenvalues, 1 a failure, which is reported. Of
// a complex pair, two columns of z hold the real and the imaginary part of the first one's vector.
int ComputeEigenSystem(DoubleMatrix& a, std::span<KesFlt> real, std::span<KesFlt> imaginary,
                       DoubleMatrix& z);

}  // namespace kestrel
