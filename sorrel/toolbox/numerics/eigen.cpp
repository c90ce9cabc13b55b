/*
 * Splits the complex eigenvalues and eigenvectors of a general solver into separate real and
 * imaginary arrays, and reports whether an imaginary part counts.
 */
#include "sorrel/toolbox/numerics/eigen.hpp"

#include <cmath>
#include <complex>
#include <vector>

#include "common/numerics/general_eigen.hpp"

namespace sorrel {

Eigen_Result Eigen(std::span<double> a, int n, std::span<double> eigval_re,
                   std::span<double> eigval_im, std::span<double> rvec_re,
                   std::span<double> rvec_im) {
  constexpr double kNegligible = 1.3486991523486091e-06;  // imaginary part
  std::vector<std::complex<double>> values(n);
  std::vector<std::complex<double>> vectors(n * n);
  // A failure returns before the four output spans are written, so they keep their earlier
  // contents.
  if (!common::GeneralEigen(a, n, values, vectors)) return kEigenNoConvergence;
  bool isComplex = false;
  for (int i = 0; i < n; ++i) {
    eigval_re[i] = values[i].real();
    eigval_im[i] = values[i].imag();
    // An imaginary part of 1e-9 is still stored, but the result stays kEigenReal.
    isComplex |= std::abs(eigval_im[i]) > kNegligible;
  }
  for (int i = 0; i < n * n; ++i) {
    rvec_re[i] = vectors[i].real();
    rvec_im[i] = vectors[i].imag();
  }
  return isComplex ? kEigenComplex : kEigenReal;
}

}  // namespace sorrel
