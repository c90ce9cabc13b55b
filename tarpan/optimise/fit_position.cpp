#include "tarpan/optimise/fit_position.hpp"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/gamma_categories.hpp"
#include "tarpan/models/invariant_sites.hpp"
#include "tarpan/models/reversible_model.hpp"
#include "tarpan/models/substitution_rates.hpp"

namespace tarpan {
namespace {

// Takes a positive value further: a distance of 1 changes it once more by the same factor.
double Continue(double before, double now, double distance) {
  return before == now ? now : now * std::pow(now / before, distance);
}

double ContinueShare(double before, double now, double distance) {
  if (before == now || before == 0.0 || now == 0.0) return now;
  const double odds = Continue(before / (1.0 - before), now / (1.0 - now), distance);
  return std::clamp(odds / (1.0 + odds), INVAR_MIN, INVAR_MAX);
}

}  // namespace

FitPosition::FitPosition(const treeInstance& tr) : z_(tr.storage.z) {
  for (const partitionInfo& partition : tr.partitionData) {
    partitions_.push_back(
        {partition.substitutionRates, partition.alpha, partition.invariantProportion});
  }
}

double FitPosition::Set(treeInstance& tr, const FitPosition& now, double distance) const {
  tr.storage.z = now.z_;
  if (distance > 0.0) {
    for (std::size_t i = 0; i < z_.size(); ++i) {
      const double length = Continue(-std::log(z_[i]), -std::log(now.z_[i]), distance);
      tr.storage.z[i] = std::clamp(std::exp(-length), zmin, zmax);
    }
  }
  std::vector<int> changed;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    partitionInfo& partition = tr.partitionData[model];
    const PartitionPosition& from = partitions_[model];
    const PartitionPosition& to = now.partitions_[model];
    const std::vector<double> before = partition.substitutionRates;
    for (std::size_t i = 0; i < before.size(); ++i) {
      partition.substitutionRates[i] = std::min(
          Continue(from.substitutionRates[i], to.substitutionRates[i], distance), RATE_MAX);
    }
    if (partition.substitutionRates != before) changed.push_back(model);
    partition.alpha = std::clamp(Continue(from.alpha, to.alpha, distance), ALPHA_MIN, ALPHA_MAX);
    partition.gammaRates = makeGammaCats(partition.alpha);
    partition.invariantProportion =
        ContinueShare(from.invariantProportion, to.invariantProportion, distance);
  }
  if (!changed.empty()) initReversibleGTR(tr, changed);
  return evaluateGenericInitrav(tr, tr.start);
}

void FitPosition::GoOn(treeInstance& tr) const {
  constexpr double kFarthest = 1000.0;
  const FitPosition now(tr);
  double best = tr.likelihood;
  double bestDistance = 0.0;
  for (double distance = 1.0; distance < kFarthest; distance *= 2.0) {
    const double value = Set(tr, now, distance);
    if (!(value > best)) break;
    best = value;
    bestDistance = distance;
  }
  Set(tr, now, bestDistance);
}

}  // namespace tarpan
