/*
 * Fits the exchangeabilities, the gamma shapes and the proportions of invariable sites, one kind
 * at a time while the others stay put. Each fit first evaluates the whole tree, then hands
 * OptimiseLinked a range, the ends beyond which the likelihood counts as flat, and callbacks that
 * read a value, write it and renew what depends on it. Exchangeabilities and shapes are searched
 * as logarithms, proportions as they are. ScaleRates does no search: it moves the common scale of
 * the exchangeabilities into the branch lengths, and goes back where that costs likelihood.
 */
#include "tarpan/optimise/parameters.hpp"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/gamma_categories.hpp"
#include "tarpan/models/invariant_sites.hpp"
#include "tarpan/models/reversible_model.hpp"
#include "tarpan/models/substitution_rates.hpp"
#include "tarpan/optimise/fit_position.hpp"
#include "tarpan/records/fitted_rates.hpp"

namespace tarpan {
namespace {

// Where the likelihood hardly changes any more: rates far below their mean, which is 1, and gamma
// distributions with hardly any differences among sites.
constexpr double kSlowRate = 0.01, kEvenSites = 30.0;

std::vector<linkedGroup> EachPartition(const treeInstance& tr) {
  std::vector<linkedGroup> groups;
  for (int model = 0; model < tr.NumberOfModels(); ++model) groups.push_back({model});
  return groups;
}

// False also where there are no protein partitions. Other data don't matter: DNA beside GTR
// proteins still gives true for GTR, while one WAG protein among them gives false.
bool AllProteinsUse(const treeInstance& tr, int protModel) {
  bool any = false;
  for (const partitionInfo& partition : tr.partitionData) {
    if (partition.dataType != AA_DATA) continue;
    if (partition.protModels != protModel) return false;
    any = true;
  }
  return any;
}

// The mean rate of the partitions that share a set of lengths, for each set; 1 where a matrix is
// fixed and so tells the scale.
std::vector<double> MeanRatesOfSets(const treeInstance& tr) {
  const auto isFitted = [&](const partitionInfo& partition) {
    return HasFittedRates(tr, partition);
  };
  if (!tr.multiBranch) {
    constexpr double kAny = std::numeric_limits<double>::infinity();
    return {std::ranges::all_of(tr.partitionData, isFitted) ? MeanRateOfColumns(tr, kAny) : 1.0};
  }
  std::vector<double> means;
  double ofLinked = 0.0;  // proteins with one matrix, which has to stay one
  int linked = 0;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const partitionInfo& partition = tr.partitionData[model];
    means.push_back(isFitted(partition) ? tr.fracchanges[model] : 1.0);
    if (partition.dataType != AA_DATA || partition.protModels != GTR) continue;
    ofLinked += means.back();
    ++linked;
  }
  // Needs the finished sum, hence a second pass. Linked matrices with means of 1.5 and 2.5 both
  // get 2.0; divided by different numbers, they would no longer be one matrix. `linked` can't be 0
  // here, as the first loop has counted this same partition.
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const partitionInfo& partition = tr.partitionData[model];
    if (partition.dataType == AA_DATA && partition.protModels == GTR) {
      means[model] = ofLinked / linked;
    }
  }
  return means;
}

// Fits the exchangeability that comes at this place in each partition's list of free ones.
void FitRate(treeInstance& tr, const std::vector<linkedGroup>& groups, std::size_t place) {
  const auto get = [=](const partitionInfo& partition) {
    return std::log(partition.substitutionRates[partition.freeRates[place]]);
  };
  // Goes through setRateModel so that tied exchangeabilities move together. The matrices are
  // renewed by `update`, not here.
  const auto set = [=](partitionInfo& partition, double logRate) {
    setRateModel(partition, std::exp(logRate), partition.freeRates[place]);
  };
  OptimiseLinked(tr, groups,
                 {.lower = std::log(RATE_MIN),
                  .upper = std::log(RATE_MAX),
                  .flatBelow = std::log(kSlowRate),
                  .flatAbove = std::log(RATE_MAX),
                  .get = get,
                  .set = set,
                  .update = [&](std::span<const int> models) { initReversibleGTR(tr, models); }});
}

}  // namespace

// Without ties only this position changes. With the classes 0 1 0 0 1 0, position 1 sets positions
// 1 and 4. The matrices are stale until the caller runs initReversibleGTR.
void setRateModel(partitionInfo& partition, double rate, std::size_t position) {
  if (!partition.nonGtrModel) {
    partition.substitutionRates[position] = rate;
    return;
  }
  const std::vector<int>& classes = partition.symmetryClasses;
  for (std::size_t i = 0; i < classes.size(); ++i) {
    if (classes[i] == classes[position]) partition.substitutionRates[i] = rate;
  }
}

void optRates(treeInstance& tr, const std::vector<linkedGroup>& groups) {
  evaluateGenericInitrav(tr, tr.start);
  // The first partition of the first group speaks for all, so there must be a group and it mustn't
  // be empty.
  const std::size_t count = tr.partitionData[groups.front().front()].freeRates.size();
  for (std::size_t place = 0; place < count; ++place) {
    FitRate(tr, groups, place);
  }
}

void ScaleRates(treeInstance& tr) {
  const std::vector<double> means = MeanRatesOfSets(tr);
  if (std::ranges::all_of(means, [](double mean) { return mean == 1.0; })) return;
  // Must be taken before the first change, since the tree may have to go back to it.
  const FitPosition start(tr);
  std::vector<int> changed;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const double mean = means[tr.multiBranch ? model : 0];
    if (mean == 1.0) continue;
    for (double& rate : tr.partitionData[model].substitutionRates) {
      // Zeros stay zero; the clamp would lift them to RATE_MIN.
      if (rate > 0.0) rate = std::clamp(rate / mean, RATE_MIN, RATE_MAX);
    }
    changed.push_back(model);
  }
  for (std::size_t i = 0; i < tr.storage.z.size(); ++i) {
    // A branch value is exp(-length), so a power multiplies the length. With a mean of 2, a rate
    // of 3 becomes 1.5 and a value of 0.9 becomes 0.81: twice the length at half the rate, which
    // leaves the likelihood alone unless a clamp steps in. The values of the sets alternate along
    // the array, hence the remainder.
    double& z = tr.storage.z[i];
    z = std::clamp(std::pow(z, means[i % means.size()]), zmin, zmax);
  }
  initReversibleGTR(tr, changed);
  evaluateGenericInitrav(tr, tr.start);

  // Some branches may have become as short or as long as they can.
  constexpr double kRounding = 1e-5;
  const std::vector<double> now = LikelihoodsOfParts(tr);
  const auto isSame = [](double before, double after) { return after >= before - kRounding; };
  // One part that has lost more than the rounding is enough to go back.
  if (!std::ranges::equal(start.Likelihoods(), now, isSame)) start.RestoreBetter(tr);
}

void optAlpha(treeInstance& tr) {
  evaluateGenericInitrav(tr, tr.start);
  OptimiseLinked(tr, EachPartition(tr),
                 {.lower = std::log(ALPHA_MIN),
                  .upper = std::log(ALPHA_MAX),
                  .flatBelow = std::log(ALPHA_MIN),
                  .flatAbove = std::log(kEvenSites),
                  .get = [](const partitionInfo& partition) { return std::log(partition.alpha); },
                  .set =
                      [](partitionInfo& partition, double alpha) {
                        // The exponential of a logarithm can land just outside the limits by
                        // rounding.
                        partition.alpha = std::clamp(std::exp(alpha), ALPHA_MIN, ALPHA_MAX);
                        // These follow from alpha and would otherwise still belong to the old one.
                        partition.gammaRates = makeGammaCats(partition.alpha);
                      },
                  .update = [](std::span<const int> /*models*/) {}});
}

void optInvar(treeInstance& tr) {
  evaluateGenericInitrav(tr, tr.start);
  evaluateGeneric(tr, tr.start);  // the vectors don't depend on the proportion
  OptimiseLinked(
      tr, EachPartition(tr),
      {.lower = INVAR_MIN,
       .upper = INVAR_MAX,
       .flatBelow = INVAR_MIN,
       .flatAbove = INVAR_MAX,
       .get = [](const partitionInfo& partition) { return partition.invariantProportion; },
       .set = [](partitionInfo& partition,
                 double proportion) { partition.invariantProportion = proportion; },
       .update = [](std::span<const int> /*models*/) {}});
}

bool AAisGTR(const treeInstance& tr) { return AllProteinsUse(tr, GTR); }
bool AAisUnlinkedGTR(const treeInstance& tr) { return AllProteinsUse(tr, GTR_UNLINKED); }

}  // namespace tarpan
