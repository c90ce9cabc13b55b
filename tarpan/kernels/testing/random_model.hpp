#pragma once

#include <random>
#include <vector>

#include "common/testing/matrix_exponential.hpp"
#include "tarpan/kernels/frame.hpp"

namespace tarpan {

// A reversible model with random frequencies and rates, for tests and benchmarks. Each code allows
// a random set of states, the last one all.
class RandomModel {
 public:
  RandomModel(int states, int codes, std::mt19937& random);

  ModelArrays Arrays(const std::vector<double>& rates, double invariantProportion) const;

  int states;
  std::vector<double> frequencies;
  common::Matrix rateMatrix;
  std::vector<std::vector<bool>> allowedStates;  // by code

 private:
  std::vector<double> eigenValues_, eigenVectors_, inverseEigenVectors_, tipVectors_;
};

}  // namespace tarpan
