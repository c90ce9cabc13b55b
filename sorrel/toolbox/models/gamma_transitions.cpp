/*
 * Fills matrices of transition probabilities, either averaged over a continuous gamma distribution
 * of rates or for an edge of length zero. PMat_Gamma scales the eigenvalues' shares in closed
 * form, multiplies them back through the eigenvectors and checks the sum of each row. If a sum is
 * off, ReportBadMatrix prints the decomposition and the result, and ends in InternalError.
 */
#include "sorrel/toolbox/models/gamma_transitions.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include "common/format.hpp"
#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

template <class Write>
void PrintRows(const char* title, std::span<const double> matrix, int columns, const Write& write) {
  Sorrel_Printf("\n. %s\n", title);
  std::string text;
  for (std::size_t i = 0; i < matrix.size(); ++i) {
    text += write(matrix[i]);
    if ((i + 1) % columns == 0) text += '\n';
  }
  Sorrel_Printf("%s", text.c_str());
}

[[noreturn]] void ReportBadMatrix(double l, double sum, const Subst_Model& model,
                                  std::span<const double> shares, std::span<const double> matrix) {
  const int n = model.n_states;
  const auto rounded = [](double x) { return common::Format("%7.3f ", x); };
  Sorrel_Printf("\n");
  PrintRows("Q", model.qmat, n, rounded);
  PrintRows("U", model.eigen.rvec_re, n, rounded);
  PrintRows("V", model.eigen.lvec, n, rounded);
  PrintRows("Eigen", shares, n, [](double x) { return common::Format("%E ", x); });
  PrintRows("Pij", matrix, n, [](double x) { return common::Format("%f ", x); });
  Sorrel_Printf("\n. sum = %f", sum);
  if (model.m4mod) {
    Sorrel_Printf("\n. mod->m4mod->alpha = %f", model.m4mod->alpha);
    Sorrel_Printf("\n. mod->m4mod->delta = %f", model.m4mod->delta);
    for (int i = 0; i < model.m4mod->n_hidden_classes; ++i) {
      Sorrel_Printf("\n. mod->m4mod->multipl[%d] = %f", i, model.m4mod->multipl[i]);
    }
  }
  Sorrel_Printf("\n. l=%f", l);
  InternalError();
}

}  // namespace

void PMat_Gamma(double l, const Subst_Model& model, std::span<double> matrix) {
  const int n = model.n_states;
  // One class means equal rates, which a very large shape imitates: for l times eigenvalue = -1
  // the share is 0.36790, against exp(-1) = 0.36788.
  const double shape = model.n_rate_classes == 1 ? 10000.0 : model.alpha;
  if (shape < 1e-10) InternalError();
  std::vector<double> shares(n);
  for (int k = 0; k < n; ++k) {
    // The mean of exp(rate * l * eigenvalue) over gamma rates with mean 1. With shape 0.5 and a
    // product of -1.5 it is (0.5 / 2)^0.5 = 0.5; an eigenvalue of 0 gives 1.
    shares[k] = std::pow(shape / (shape - l * model.eigen.eigenvalues[k]), shape);
  }
  for (int i = 0; i < n; ++i) {
    double sum = 0.0;
    for (int j = 0; j < n; ++j) {
      double probability = 0.0;
      for (int k = 0; k < n; ++k) {
        probability += model.eigen.rvec_re[i * n + k] * shares[k] * model.eigen.lvec[k * n + j];
      }
      // Rounding can leave a tiny negative value, so each entry is raised to a positive minimum
      // before it enters the sum.
      sum += matrix[i * n + j] = std::max(probability, kSmallestPositive);
    }
    // The negation lets NaN fail the check as well.
    if (!(std::abs(sum - 1.0) <= 1e-4)) {
      ReportBadMatrix(l, sum, model, shares, matrix.first(n * n));
    }
  }
}

void PMat_Zero_Br_Len(const Subst_Model& model, std::span<double> matrix) {
  const int n = model.n_states;
  // Diagonal cells are n + 1 apart: 0, 5, 10 and 15 for n = 4.
  for (int i = 0; i < n * n; ++i) matrix[i] = i % (n + 1) == 0 ? 1.0 : 0.0;
}

}  // namespace sorrel
