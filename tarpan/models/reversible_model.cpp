#include "tarpan/models/reversible_model.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstddef>
#include <limits>
#include <numeric>
#include <utility>
#include <vector>

#include "common/numerics/symmetric_eigen.hpp"
#include "tarpan/models/protein_models.hpp"
#include "tarpan/models/state_order.hpp"

namespace tarpan {
namespace {

// Exchangeabilities and frequencies in the order of sums.
struct OrderedModel {
  std::vector<double> substitutionRates;
  std::vector<double> frequencies;
};
OrderedModel Order(const EigenModel& model) {
  const std::vector<std::size_t>& states = model.stateOrder;
  if (states.empty()) return {model.substitutionRates, model.frequencies};
  OrderedModel ordered;
  for (std::size_t i = 0; i < states.size(); ++i) {
    ordered.frequencies.push_back(model.frequencies[states[i]]);
    for (std::size_t j = i + 1; j < states.size(); ++j) {
      const std::size_t place = PlaceOfRate(states[i], states[j], states.size());
      ordered.substitutionRates.push_back(model.substitutionRates[place]);
    }
  }
  return ordered;
}

// The rate matrix in the symmetric form that has the same eigenvalues: entry (i, j) times
// sqrt(f[i] / f[j]). The eigenvalue 0, whose vector holds the roots of the frequencies, is raised
// above all others by their sum: next to a very slow one, the two vectors would mix.
std::vector<double> SymmetricRates(const OrderedModel& model) {
  const std::vector<double>& f = model.frequencies;
  const std::size_t n = f.size();
  std::vector<double> a(n * n, 0.0);
  auto rate = model.substitutionRates.begin();
  for (std::size_t i = 0; i < n; ++i) {
    for (std::size_t j = i + 1; j < n; ++j, ++rate) {
      a[i * n + j] = a[j * n + i] = *rate * std::sqrt(f[i] * f[j]);
      a[i * n + i] -= *rate * f[j];
      a[j * n + j] -= *rate * f[i];
    }
  }
  double sum = 0.0;
  for (std::size_t i = 0; i < n; ++i) sum -= a[i * n + i];
  for (std::size_t i = 0; i < n; ++i) {
    for (std::size_t j = 0; j < n; ++j) a[i * n + j] += sum * std::sqrt(f[i] * f[j]);
  }
  return a;
}

void SetTipVectors(EigenModel& model, std::span<const std::uint32_t> codeSets) {
  // All-gap columns have a likelihood just below 1, so that no logarithm is positive.
  constexpr double TIP_VECTOR_MAX = 0.999999999;
  const std::size_t n = model.frequencies.size();
  model.tipVectors.assign(codeSets.size() * n, 0.0);
  for (std::size_t code = 0; code < codeSets.size(); ++code) {
    double* const row = &model.tipVectors[code * n];
    for (std::size_t state = 0; state < n; ++state) {
      if ((codeSets[code] >> model.stateOrder[state] & 1U) == 0) continue;
      for (std::size_t k = 0; k < n; ++k) row[k] += model.eigenVectors[state * n + k];
    }
    for (std::size_t k = 0; k < n; ++k) row[k] = std::min(row[k], TIP_VECTOR_MAX);
  }
}

void BuildPartition(partitionInfo& partition) {
  if (partition.dataType == AA_DATA && partition.protModels <= PROT_FILE) {
    ProteinRates table = initProtMat(partition);
    partition.substitutionRates = std::move(table.substitutionRates);
    if (partition.usePredefinedProtFreqs || partition.protModels == PROT_FILE) {
      partition.frequencies = std::move(table.frequencies);
    }
  }
  const auto codes = static_cast<std::size_t>(getUndetermined(partition.dataType)) + 1;
  initGeneric(partition, getBitVector(partition.dataType).first(codes));
}

}  // namespace

void initGeneric(EigenModel& model, std::span<const std::uint32_t> codeSets) {
  const std::size_t n = model.frequencies.size();
  if (model.stateOrder.empty()) {
    model.stateOrder.resize(n);
    std::iota(model.stateOrder.begin(), model.stateOrder.end(), std::size_t{0});
  }
  const OrderedModel ordered = Order(model);
  std::vector<double> a = SymmetricRates(ordered);
  std::vector<double> values(n);
  std::vector<double> vectors(n * n);
  [[maybe_unused]] const bool finite =
      common::SymmetricEigen(a, static_cast<int>(n), values, vectors);
  assert(finite);

  // The column of the largest eigenvalue holds the frequencies.
  model.eigenVectors.resize(n * n);
  model.inverseEigenVectors.resize(n * (n - 1));
  model.eigenValues.resize(n - 1);
  for (std::size_t i = 0; i < n; ++i) {
    const double root = std::sqrt(ordered.frequencies[i]);
    model.eigenVectors[i * n] = ordered.frequencies[i];
    for (std::size_t k = 1; k < n; ++k) {
      model.eigenVectors[i * n + k] = vectors[i * n + k] * root;
      model.inverseEigenVectors[i * (n - 1) + k - 1] = vectors[i * n + k] / root;
    }
  }
  // Rounding must not turn a very slow process into one that grows.
  for (std::size_t k = 1; k < n; ++k) {
    model.eigenValues[k - 1] = std::max(-values[k], std::numeric_limits<double>::min());
  }
  SetTipVectors(model, codeSets);
}

namespace {

// The mean rate when no state becomes another one at more than `limit`.
double LimitedMeanRate(const OrderedModel& model, double limit) {
  const std::vector<double>& f = model.frequencies;
  double sum = 0.0;
  auto rate = model.substitutionRates.begin();
  for (std::size_t i = 0; i < f.size(); ++i) {
    for (std::size_t j = i + 1; j < f.size(); ++j, ++rate) {
      sum += f[i] * std::min(*rate, limit / std::max(f[i], f[j])) * f[j];
    }
  }
  return 2.0 * sum;
}

// Most exchanges between rare pairs leave hardly a trace in the data, so their rates can end
// anywhere. None may make up the mean.
double MeanRateOfPairs(const OrderedModel& model) {
  constexpr double kMostTimesMean = 10.0;
  constexpr double kPrecision = 1e-9;
  // Where nearly all pairs are alike, the others change much faster than the mean even when all
  // rates are equal.
  double squares = 0.0;
  for (const double frequency : model.frequencies) squares += frequency * frequency;
  const double fastestOfEqual = std::ranges::max(model.frequencies) / (1.0 - squares);
  const double times = std::max(kMostTimesMean, 2.0 * fastestOfEqual);
  double mean = LimitedMeanRate(model, std::numeric_limits<double>::infinity());
  for (double before = 0.0; std::abs(mean - before) > kPrecision * mean;) {
    before = mean;
    mean = LimitedMeanRate(model, times * mean);
  }
  return mean;
}

}  // namespace

double MeanRate(const EigenModel& model) {
  return LimitedMeanRate(Order(model), std::numeric_limits<double>::infinity());
}

double MeanRateOfColumns(const treeInstance& tr, double mostTimesMean) {
  const bool isAnyShared = std::ranges::any_of(
      tr.partitionData, [](const partitionInfo& partition) { return partition.taxaWithData > 1; });
  double mean = std::numeric_limits<double>::infinity();
  double before = mean;
  do {
    before = mean;
    double share = 0.0, sum = 0.0;
    for (int model = 0; model < tr.NumberOfModels(); ++model) {
      if (isAnyShared && tr.partitionData[model].taxaWithData < 2) continue;
      const double own = tr.partitionContributions[model];
      share += own;
      if (tr.fracchanges[model] > mostTimesMean * before) {
        share -= mostTimesMean * own;  // its part of the sum, on the other side of the equation
      } else {
        sum += own * tr.fracchanges[model];
      }
    }
    mean = sum / share;
  } while (mean < before);
  return mean;
}

void updateFracChange(treeInstance& tr) {
  const std::vector<int>& weights = tr.cdta.patternWeight;
  const double total = std::accumulate(weights.begin(), weights.begin() + tr.cdta.endsite, 0.0);
  tr.fracchanges.clear();
  tr.partitionContributions.clear();
  for (const partitionInfo& partition : tr.partitionData) {
    const double own =
        std::accumulate(weights.begin() + partition.lower, weights.begin() + partition.upper, 0.0);
    tr.fracchanges.push_back(IsSecondary(partition.dataType) ? MeanRateOfPairs(Order(partition))
                                                             : MeanRate(partition));
    tr.partitionContributions.push_back(own / total);
  }
  // Columns without any signal get a rate as high as there is. Few of them mustn't make up the
  // scale.
  constexpr double kMostTimesMean = 10.0;
  tr.fracchange = MeanRateOfColumns(tr, kMostTimesMean);
}

void initReversibleGTR(treeInstance& tr, int model) {
  BuildPartition(tr.partitionData[model]);
  updateFracChange(tr);
}

void initReversibleGTR(treeInstance& tr, std::span<const int> models) {
  tr.threads.RunItems(static_cast<int>(models.size()),
                      [&](int /*thread*/, int i) { BuildPartition(tr.partitionData[models[i]]); });
  updateFracChange(tr);
}

}  // namespace tarpan
