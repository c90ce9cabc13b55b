#pragma once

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

}  // namespace tarpan
