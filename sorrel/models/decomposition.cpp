/*
 * Finds the eigenvalues and both sets of eigenvectors of a rate matrix and stores them in the
 * model's `eigen`. One way is numerical and works for any reversible matrix, by way of a symmetric
 * one with the same eigenvalues. The other uses closed formulas for four nucleotides and reads
 * only the frequencies, kappa and lambda. Both hand over one eigenvector at a time in the same
 * scaling.
 */
#include "sorrel/models/decomposition.hpp"

#include <algorithm>
#include <cmath>

#include "common/numerics/symmetric_eigen.hpp"
#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

// Eigenvector k of a reversible matrix has the values u(i); its row in the inverse is pi(i) u(i)
// when the sum of pi(i) u(i)^2 is 1.
void SetEigenvector(Eigen_Work& eigen, const std::vector<double>& pi, int k, double eigenvalue,
                    const std::vector<double>& u) {
  eigen.eigenvalues[k] = eigenvalue;
  // The exponential is stored, so that its power by a length t is exp(eigenvalue * t).
  eigen.eigval_re[k] = std::exp(eigenvalue);
  for (int i = 0; i < eigen.dim; ++i) {
    eigen.rvec_re[i * eigen.dim + k] = u[i];
    eigen.lvec[k * eigen.dim + i] = pi[i] * u[i];
  }
}

}  // namespace

void DecomposeQmat(Subst_Model& model) {
  const int n = model.n_states;
  std::vector<double> root(n);
  std::transform(model.freqs.begin(), model.freqs.end(), root.begin(),
                 [](double frequency) { return std::sqrt(frequency); });
  std::vector<double> symmetric(n * n);
  for (int i = 0; i < n; ++i) {
    // Reversibility makes this symmetric: a rate r * pi(j) becomes r * sqrt(pi(i) * pi(j)).
    for (int j = 0; j < n; ++j) symmetric[i * n + j] = model.qmat[i * n + j] * root[i] / root[j];
  }
  std::vector<double> eigenvalues(n);
  std::vector<double> vectors(n * n);
  if (!common::SymmetricEigen(symmetric, n, eigenvalues, vectors)) {
    Sorrel_Printf("\n. Eigenvalues/vectors computation does not converge : computation cancelled");
    Warn_And_Exit("\n");
  }
  std::vector<double> u(n);
  for (int k = 0; k < n; ++k) {
    // The vectors have length 1, so after this division the sum of pi(i) u(i)^2 is 1, as
    // SetEigenvector needs.
    for (int i = 0; i < n; ++i) u[i] = vectors[i * n + k] / root[i];
    // A rate matrix has 0 as its largest eigenvalue. It is set exactly, without rounding error,
    // which relies on the largest one coming first.
    SetEigenvector(model.eigen, model.freqs, k, k == 0 ? 0.0 : eigenvalues[k], u);
  }
}

void DecomposeTN93(Subst_Model& model) {
  const std::vector<double>& pi = model.freqs;
  const double purines = pi[0] + pi[2];
  const double pyrimidines = pi[1] + pi[3];
  // Kappa is the mean of the two ratios and lambda their quotient: kappa 3 and lambda 2 give 2 for
  // pyrimidines and 4 for purines.
  const double kappaY = 2.0 * model.kappa / (model.lambda + 1.0);
  const double kappaR = model.lambda * kappaY;
  // The mean rate before scaling. With equal frequencies and both ratios 1 it is 0.75, and the
  // three eigenvalues below are all -4/3.
  const double scale =
      2.0 * (purines * pyrimidines + kappaR * pi[0] * pi[2] + kappaY * pi[1] * pi[3]);
  SetEigenvector(model.eigen, pi, 0, 0.0, {1.0, 1.0, 1.0, 1.0});
  const double split = std::sqrt(purines * pyrimidines);
  SetEigenvector(model.eigen, pi, 1, -1.0 / scale,
                 {pyrimidines / split, -purines / split, pyrimidines / split, -purines / split});
  const double splitR = std::sqrt(pi[0] * pi[2] * purines);
  SetEigenvector(model.eigen, pi, 2, -(kappaR * purines + pyrimidines) / scale,
                 {pi[2] / splitR, 0.0, -pi[0] / splitR, 0.0});
  const double splitY = std::sqrt(pi[1] * pi[3] * pyrimidines);
  SetEigenvector(model.eigen, pi, 3, -(kappaY * pyrimidines + purines) / scale,
                 {0.0, pi[3] / splitY, 0.0, -pi[1] / splitY});
}

}  // namespace sorrel
