/*
 * Decomposes a rate matrix into eigenvalues, eigenvectors and their inverse. GetEigens tries the
 * reversible method first and falls back on the general one, whose result it completes along a
 * real or a complex path. CalcCijk then multiplies vectors and inverse in advance, so that later
 * sums need just the eigenvalues.
 */
#include "kestrel/numerics/eigensystem.hpp"

#include <algorithm>
#include <cmath>
#include <complex>

#include "common/numerics/general_eigen.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/numerics/reversible_eigensystem.hpp"

namespace kestrel {
namespace {

bool IsZero(KesFlt x) { return std::abs(x) <= kZero; }

// Whether the real decomposition gives q back: some matrices have too few eigenvectors.
bool Reproduces(const DoubleMatrix& q, const EigenSystem& system) {
  constexpr KesFlt kAccuracy = 1e-6;
  const int n = q.Size();
  KesFlt largest = 0.0;
  for (const KesFlt element : q.Elements()) largest = std::max(largest, std::abs(element));
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      KesFlt sum = 0.0;
      for (int k = 0; k < n; ++k) {
        sum += system.vectors[i][k] * system.real[k] * system.inverse[k][j];
      }
      // Written as a negated comparison so that NaN counts as a failure too. The tolerance is
      // relative to the largest element of q.
      if (!(std::abs(sum - q[i][j]) <= kAccuracy * largest)) return false;
    }
  }
  return true;
}

// Column k of the eigenvectors of a system with complex eigenvalues.
void StoreComplexVector(int k, EigenSystem& system) {
  const DoubleMatrix& z = system.vectors;
  for (int i = 0; i < z.Size(); ++i) {
    ComplexNumber& element = system.complexVectors[i][k];
    // Conjugate pairs take two neighbouring columns, the real parts first and the imaginary parts
    // next. The member with the positive eigenvalue looks one column ahead, its partner one column
    // back with the sign changed.
    if (std::abs(system.imaginary[k]) < 1e-20) {
      element = {z[i][k], 0.0};
    } else if (system.imaginary[k] > 0.0) {
      element = {z[i][k], z[i][k + 1]};
    } else {
      element = {z[i][k - 1], -z[i][k]};
    }
  }
}

}  // namespace

// Returns 0 if the eigenvalues are all real, 2 if some are complex and 1 on failure.
int ComputeEigenSystem(DoubleMatrix& a, std::span<KesFlt> real, std::span<KesFlt> imaginary,
                       DoubleMatrix& z) {
  const int n = a.Size();
  std::vector<std::complex<KesFlt>> values(n);
  std::vector<std::complex<KesFlt>> vectors(a.Elements().size());
  if (!common::GeneralEigen(a.Elements(), n, values, vectors)) {
    PrintMessage("Error in ComputeEigenSystem.\n");
    return 1;
  }
  for (int k = 0; k < n; ++k) {
    real[k] = values[k].real();
    imaginary[k] = values[k].imag();
    // The second of a pair holds the imaginary part of the vector.
    for (int i = 0; i < n; ++i) {
      // The second vector is the conjugate of the first, so its sign is turned to store the
      // imaginary part of the first.
      z[i][k] = imaginary[k] < 0.0 ? -vectors[i * n + k].imag() : vectors[i * n + k].real();
    }
  }
  return std::ranges::all_of(imaginary, IsZero) ? 0 : 2;
}

EigenResult GetEigens(DoubleMatrix& q, EigenSystem& system) {
  if (DecomposeReversible(q, system)) return kRealEigenvalues;
  // The general method works in q itself, and Reproduces needs the matrix as it was.
  const DoubleMatrix original = q;
  const int result = ComputeEigenSystem(q, system.real, system.imaginary, system.vectors);
  if (result == 1) return kEigenFailure;
  if (result == 0) {
    // The inversion gets a copy, so that system.vectors stays intact for the check.
    DoubleMatrix vectors = system.vectors;
    const bool isRight =
        InvertMatrix(vectors, system.inverse) == NO_ERROR && Reproduces(original, system);
    return isRight ? kRealEigenvalues : kEigenFailure;
  }
  system.complexVectors = ComplexMatrix(q.Size());
  system.complexInverse = ComplexMatrix(q.Size());
  for (int k = 0; k < q.Size(); ++k) StoreComplexVector(k, system);
  ComplexMatrix vectors = system.complexVectors;
  const Status inverted = ComplexInvertMatrix(vectors, system.complexInverse);
  return inverted == NO_ERROR ? kComplexEigenvalues : kEigenFailure;
}

// The result needs room for n * n * n values; the product for i, j and k stands at (i * n + j) * n
// + k.
void CalcCijk(std::span<KesFlt> cijk, const DoubleMatrix& vectors, const DoubleMatrix& inverse) {
  const int n = vectors.Size();
  KesFlt* product = cijk.data();
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      for (int k = 0; k < n; ++k) *product++ = vectors[i][k] * inverse[k][j];
    }
  }
}

}  // namespace kestrel
