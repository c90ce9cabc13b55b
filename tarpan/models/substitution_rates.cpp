/*
 * Fills in the exchangeabilities from which a partition starts, in the order 0-1, 0-2, and so on,
 * row by row. The data type chooses the start values, and ties between rates are put on top of
 * them at the end.
 */
#include "tarpan/models/substitution_rates.hpp"

#include <algorithm>
#include <cstddef>
#include <vector>

#include "tarpan/models/protein_models.hpp"

namespace tarpan {
namespace {

// Three ordered states get 1, 2, 1: the distance between the states.
std::vector<double> MultiStateRates(int states, int multiStateModel) {
  std::vector<double> rates;
  for (int i = 0; i < states; ++i) {
    for (int j = i + 1; j < states; ++j) {
      rates.push_back(multiStateModel == ORDERED_MULTI_STATE ? j - i : 1.0);
    }
  }
  if (multiStateModel == GTR_MULTI_STATE) setRates(rates);
  return rates;
}

// In proportion to WAG.
std::vector<double> ProteinStartRates() {
  std::vector<double> rates = initProtMat(WAG).substitutionRates;
  // Copied first, because the loop also divides the last rate, which becomes 1.
  const double last = rates.back();
  for (double& rate : rates) rate /= last;
  return rates;
}

// Needs a class for each rate. Exchanges of class -1 don't happen, and those tied to the last rate
// must share its value of 1. Others keep their start value.
void TieRates(const partitionInfo& partition, std::span<double> rates) {
  const std::vector<int>& classes = partition.symmetryClasses;
  for (std::size_t i = 0; i < rates.size(); ++i) {
    if (classes[i] == -1) {
      rates[i] = 0.0;
    } else if (classes[i] == classes.back()) {
      rates[i] = 1.0;
    }
  }
}

}  // namespace

// There must be at least one rate, so at least two states.
void setRates(std::span<double> rates) {
  std::ranges::fill(rates, 0.5);
  rates.back() = 1.0;
}

void initRateMatrix(treeInstance& tr) {
  for (partitionInfo& partition : tr.partitionData) {
    std::vector<double>& rates = partition.substitutionRates;
    if (partition.dataType == GENERIC_32) {
      rates = MultiStateRates(partition.states, tr.multiStateModel);
    } else if (partition.dataType != AA_DATA) {
      rates.resize(static_cast<std::size_t>(partition.states * (partition.states - 1) / 2));
      setRates(rates);
    } else if (partition.protModels == GTR || partition.protModels == GTR_UNLINKED) {
      rates = ProteinStartRates();
    }
    // Must follow the start values, which would otherwise overwrite the zeros and ones.
    if (partition.nonGtrModel) TieRates(partition, rates);
  }
}

}  // namespace tarpan
