#pragma once

#include <array>
#include <cstddef>

#include "tarpan/kernels/frame.hpp"

namespace tarpan {

// All of these are made for one branch, with a part for each of the model's rates. Their rows and
// columns are padded like vectors.

// How many numbers one transition matrix takes. It is stored by columns.
constexpr std::size_t MatrixLength(int states) {
  return static_cast<std::size_t>(states) * PaddedStates(states);
}

// What the branch does to each eigenvalue's share: 1, then exp(rate x eigenvalue x branch).
void calcDiagptable(const ModelArrays& model, double branch, double* table);

// The matrices that turn the vector at one end of the branch into the probabilities, by state, of
// what lies behind it. `matrices` has MatrixLength for each rate.
void makeP(const ModelArrays& model, double branch, double* matrices);

// The frequencies in the order of the eigenvectors' rows, which is that of the matrices too. The
// first eigenvector has them.
template <int Padded>
std::array<double, Padded> FrequenciesOfRows(const ModelArrays& model) {
  std::array<double, Padded> frequencies{};
  for (int i = 0; i < model.states; ++i) frequencies[i] = model.eigenVectors[i * model.states];
  return frequencies;
}

}  // namespace tarpan
