/*
 * Draws a random reversible rate matrix and solves it by way of a symmetric one with the same
 * eigenvalues. The eigenvectors, scaled by the roots of the frequencies, then give the tip
 * vectors. Eigenvalues are kept with their sign turned and without the first. All draws come from
 * one generator, so their order decides which model a seed gives.
 */
#include "tarpan/kernels/testing/random_model.hpp"

#include <cassert>
#include <cmath>

#include "common/numerics/symmetric_eigen.hpp"

namespace tarpan {

RandomModel::RandomModel(int stateCount, int codes, std::mt19937& random)
    : states(stateCount),
      frequencies(stateCount),
      rateMatrix(stateCount, std::vector<double>(stateCount)),
      allowedStates(codes) {
  std::uniform_real_distribution<double> uniform(0.5, 1.5);
  double sum = 0.0;
  for (double& frequency : frequencies) sum += frequency = uniform(random);
  for (double& frequency : frequencies) frequency /= sum;

  std::vector<double> symmetric(states * states), values(states), vectors(states * states);
  for (int i = 0; i < states; ++i) {
    for (int j = 0; j < i; ++j) {
      const double rate = uniform(random);
      // One rate serves both directions, which makes the model reversible: with rate 1 and
      // frequencies 0.2 and 0.3, the entries are 0.3 and 0.2, and the flow is 0.06 each way.
      rateMatrix[i][j] = rate * frequencies[j];
      rateMatrix[j][i] = rate * frequencies[i];
      // The diagonal takes off what leaves a state, so each row sums to 0.
      rateMatrix[i][i] -= rateMatrix[i][j];
      rateMatrix[j][j] -= rateMatrix[j][i];
    }
  }
  for (int i = 0; i < states; ++i) {
    for (int j = 0; j < states; ++j) {
      // This is rate x sqrt(frequencies[i] x frequencies[j]) off the diagonal, the same for (i, j)
      // and (j, i).
      symmetric[i * states + j] = rateMatrix[i][j] * std::sqrt(frequencies[i] / frequencies[j]);
    }
  }
  const bool solved = common::SymmetricEigen(symmetric, states, values, vectors);
  assert(solved);

  // The largest eigenvalue, 0, comes first.
  for (int k = 1; k < states; ++k) eigenValues_.push_back(-values[k]);
  for (int i = 0; i < states; ++i) {
    const double root = std::sqrt(frequencies[i]);
    for (int k = 0; k < states; ++k) eigenVectors_.push_back(vectors[i * states + k] * root);
    // The first column would be constant, so it is left out. makeP puts ones there.
    for (int k = 1; k < states; ++k) inverseEigenVectors_.push_back(vectors[i * states + k] / root);
  }
  for (int code = 0; code < codes; ++code) {
    allowedStates[code].resize(states);
    for (int i = 0; i < states; ++i) {
      // Each code has at least one state, code 5 of 4 states surely state 1. Others join with a
      // chance of 0.3.
      allowedStates[code][i] = i == code % states || code == codes - 1 || uniform(random) > 1.2;
    }
    for (int k = 0; k < states; ++k) {
      double value = 0.0;
      for (int i = 0; i < states; ++i) {
        if (allowedStates[code][i]) value += eigenVectors_[i * states + k];
      }
      tipVectors_.push_back(value);
    }
  }
}

ModelArrays RandomModel::Arrays(const std::vector<double>& rates,
                                double invariantProportion) const {
  // The pointers lead into this model's own vectors, so it must outlive the result.
  return {states,
          rates,
          eigenValues_.data(),
          eigenVectors_.data(),
          inverseEigenVectors_.data(),
          tipVectors_.data(),
          frequencies.data(),
          invariantProportion};
}

}  // namespace tarpan
