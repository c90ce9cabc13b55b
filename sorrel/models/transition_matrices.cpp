/*
 * Computes the probabilities of changing from one state to another over a branch length. PMat
 * picks the method: the identity for lengths that count as none, closed forms for the simpler
 * nucleotide models, and the eigen decomposition stored in the model for the others. That
 * decomposition must be up to date before the call. Results are written row by row into the
 * caller's matrix.
 */
#include "sorrel/models/transition_matrices.hpp"

#include <algorithm>
#include <array>
#include <cmath>

#include "common/simd/pack.hpp"

namespace sorrel {
namespace {

// P = 1 + U (exp(lambda l) - 1) U^-1. Without the detour by 1, short lengths would lose digits.
template <int States>
SIMD_INLINE void SpectralMatrix(double l, const Eigen_Work& eigen, double* matrix) {
  std::array<double, States> growth{};
  for (int k = 0; k < States; ++k) growth[k] = std::expm1(eigen.eigenvalues[k] * l);
  for (int i = 0; i < States; ++i) {
    std::array<double, States> row{};
    for (int k = 0; k < States; ++k) {
      // Column k of U times its growth, spread along row k of U^-1; the inner loop thus reads
      // memory in sequence.
      const double factor = eigen.rvec_re[i * States + k] * growth[k];
      const double* const left = &eigen.lvec[k * States];
      for (int j = 0; j < States; ++j) row[j] += factor * left[j];
    }
    row[i] += 1.0;
    for (int j = 0; j < States; ++j) {
      // Rounding can leave a tiny probability at 0 or below, so it is raised to the smallest value
      // allowed.
      matrix[i * States + j] = row[j] < kSmallestPositive ? kSmallestPositive : row[j];
    }
  }
}

// Fixed numbers of states give the loops constant bounds.
SIMD_CLONES void SpectralMatrix4(double l, const Eigen_Work& eigen, double* matrix) {
  SpectralMatrix<4>(l, eigen, matrix);
}
SIMD_CLONES void SpectralMatrix20(double l, const Eigen_Work& eigen, double* matrix) {
  SpectralMatrix<20>(l, eigen, matrix);
}

void Identity(int n, std::span<double> matrix) {
  std::fill_n(matrix.begin(), n * n, 0.0);
  for (int i = 0; i < n; ++i) matrix[i * n + i] = 1.0;
}

}  // namespace

// A rate of 0 gives kMinLength, which PMat still treats as a real length and not as none.
double LengthAtRate(double length, double rate) {
  return std::clamp(length * rate, kMinLength, kMaxLength);
}

void PMat_K80(double l, double kappa, std::span<double> matrix) {
  // Scales the rates to a mean of 1. For l = 0.2 and kappa = 2, a is -0.1, slow 0.181 and fast
  // 0.259, which makes a transversion 0.045, a transition 0.084 and the diagonal 0.825.
  const double a = -2.0 * l / (kappa + 2.0);
  // Each 1 - exp(x), which keeps its digits for short lengths.
  const double slow = -std::expm1(2.0 * a);
  const double fast = -std::expm1(a * (kappa + 1.0));
  const double transversion = slow / 4.0;
  // With kappa 1 both kinds of change are equally likely; the shortcut makes them equal to the
  // last digit.
  const double transition = kappa == 1.0 ? transversion : (2.0 * fast - slow) / 4.0;
  for (int i = 0; i < 4; ++i) {
    for (int j = 0; j < 4; ++j) {
      // Bases whose indices have the same parity, 0 and 2 or 1 and 3, differ by a transition.
      matrix[i * 4 + j] = i % 2 == j % 2 ? transition : transversion;
    }
    matrix[i * 4 + i] = 1.0 - transition - 2.0 * transversion;
  }
}

void PMat_TN93(double l, const Subst_Model& model, std::span<double> matrix) {
  const std::vector<double>& pi = model.freqs;
  const std::array<double, 2> group{pi[0] + pi[2], pi[1] + pi[3]};  // purines, pyrimidines
  // Splits kappa so that the two ratios have it as their mean and lambda as their quotient: 2.5
  // and 3 give 1.25 for pyrimidines and 3.75 for purines.
  const double kappaY = 2.0 * model.kappa / (model.lambda + 1.0);
  const std::array<double, 2> kappa{model.lambda * kappaY, kappaY};
  // Divides by the mean rate, so that `l` counts expected changes. Both group frequencies must be
  // above 0, as they are divisors further down.
  const double t =
      l / (2.0 * (group[0] * group[1] + kappa[0] * pi[0] * pi[2] + kappa[1] * pi[1] * pi[3]));
  const double between = -std::expm1(-t);
  for (int i = 0; i < 4; ++i) {
    const int own = i % 2;
    const int partner = (i + 2) % 4;
    const double other = group[1 - own];
    const double within = -std::expm1(-t * (kappa[own] * group[own] + other));
    const double change =
        pi[partner] / group[own] * within - pi[partner] * other / group[own] * between;
    matrix[i * 4 + partner] = change;
    matrix[i * 4 + (i + 1) % 4] = pi[(i + 1) % 4] * between;
    matrix[i * 4 + (i + 3) % 4] = pi[(i + 3) % 4] * between;
    // The two bases of the other group together take other * between, so the row adds up to 1.
    matrix[i * 4 + i] = 1.0 - change - other * between;
  }
  for (double& probability : matrix.first(16)) {
    probability = std::max(probability, kSmallestPositive);
  }
}

// Needs a model with 4 or 20 states.
void PMat_Empirical(double l, const Subst_Model& model, std::span<double> matrix) {
  if (model.n_states == 4) {
    SpectralMatrix4(l, model.eigen, matrix.data());
  } else {
    SpectralMatrix20(l, model.eigen, matrix.data());
  }
}

void PMat(double l, const Subst_Model& model, std::span<double> matrix) {
  if (l < kMinLength) {
    Identity(model.n_states, matrix);
  } else if (model.alphabet == kAminoAcids || model.model_code >= kGTR) {
    PMat_Empirical(l, model, matrix);
  } else if (model.model_code == kJC69 || model.model_code == kK80) {
    PMat_K80(l, model.kappa, matrix);
  } else {
    PMat_TN93(l, model, matrix);
  }
}

}  // namespace sorrel
