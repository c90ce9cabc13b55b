/*
 * Makes the transition matrices of a branch from a model's eigenvectors. calcDiagptable writes a
 * padded row of exponentials for each rate, and makeP multiplies the columns of the inverse
 * eigenvectors by them. The other half of the product, the eigenvectors themselves, is not applied
 * here.
 */
#include "tarpan/kernels/transition_matrices.hpp"

#include <algorithm>
#include <array>
#include <span>
#include <vector>

#include "common/simd/exp.hpp"
#include "common/simd/pack.hpp"

namespace tarpan {
namespace {

using Four = common::simd::Pack<double, 4>;

SIMD_CLONES void TakeExponentials(double* values, std::size_t count) {
  std::size_t i = 0;
  for (; i + 4 <= count; i += 4) common::simd::Exp(Four::Load(values + i)).Store(values + i);
  if (i == count) return;
  // Up to three numbers left over go through a buffer, so nothing behind `count` is read or
  // written.
  std::array<double, 4> rest{};
  std::copy(values + i, values + count, rest.begin());
  common::simd::Exp(Four::Load(rest.data())).Store(rest.data());
  std::copy_n(rest.begin(), count - i, values + i);
}

// For each row of `growth` a matrix: each column of `inverse` times its element.
SIMD_CLONES void ScaleColumns(const double* inverse, std::span<const double> growth, int states,
                              int padded, double* matrices) {
  for (std::size_t start = 0; start < growth.size(); start += padded) {
    // `matrices` moves on by a column each time and is never reset, so the matrices of the rates
    // lie end to end.
    for (int k = 0; k < states; ++k, matrices += padded) {
      for (int row = 0; row < padded; ++row) {
        matrices[row] = inverse[k * padded + row] * growth[start + k];
      }
    }
  }
}

}  // namespace

void calcDiagptable(const ModelArrays& model, double branch, double* table) {
  const int padded = PaddedStates(model.states);
  double* row = table;
  for (const double rate : model.rates) {
    // The exponent 0 in the first place becomes the 1 of the eigenvalue that the model leaves out,
    // hence k - 1 below.
    std::fill(row, row + padded, 0.0);
    for (int k = 1; k < model.states; ++k) row[k] = rate * (model.eigenValues[k - 1] * branch);
    row += padded;
  }
  TakeExponentials(table, static_cast<std::size_t>(row - table));
  for (row = table; row != table + model.rates.size() * padded; row += padded) {
    // The padding held 0 as well and is now exp(0) = 1, so it has to be cleared again.
    std::fill(row + model.states, row + padded, 0.0);
  }
}

void makeP(const ModelArrays& model, double branch, double* matrices) {
  const int states = model.states;
  const int padded = PaddedStates(states);
  std::vector<double> growth(model.rates.size() * padded);
  calcDiagptable(model, branch, growth.data());

  std::vector<double> inverse(MatrixLength(states));
  // Only real states get a 1. Padding rows stay 0, in the finished matrices too.
  std::fill_n(inverse.begin(), states, 1.0);
  for (int row = 0; row < states; ++row) {
    for (int k = 1; k < states; ++k) {
      // Turns rows without a first element into padded columns: with 4 states, row 2 and k = 3 go
      // from place 8 to 14.
      inverse[k * padded + row] = model.inverseEigenVectors[row * (states - 1) + k - 1];
    }
  }
  ScaleColumns(inverse.data(), growth, states, padded, matrices);
}

}  // namespace tarpan
