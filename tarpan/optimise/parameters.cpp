#include "tarpan/optimise/parameters.hpp"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/gamma_categories.hpp"
#include "tarpan/models/invariant_sites.hpp"
#include "tarpan/models/reversible_model.hpp"
#include "tarpan/models/substitution_rates.hpp"
#include "tarpan/optimise/fit_position.hpp"

namespace tarpan {
namespace {

// The exchangeabilities that are free and not tied to an earlier one. The last is the unit of the
// others.
std::vector<std::size_t> FreeRates(const partitionInfo& partition) {
  std::vector<std::size_t> free;
  const std::vector<int>& classes = partition.symmetryClasses;
  for (std::size_t i = 0; i + 1 < partition.substitutionRates.size(); ++i) {
    if (partition.nonGtrModel) {
      const bool isFixed = classes[i] == -1 || classes[i] == classes.back();
      const auto earlier = classes.begin() + static_cast<std::ptrdiff_t>(i);
      if (isFixed || std::find(classes.begin(), earlier, classes[i]) != earlier) continue;
    }
    free.push_back(i);
  }
  return free;
}

// Sets an exchangeability and those that are tied to it.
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

std::vector<linkedGroup> EachPartition(const treeInstance& tr) {
  std::vector<linkedGroup> groups;
  for (int model = 0; model < tr.NumberOfModels(); ++model) groups.push_back({model});
  return groups;
}

bool AllProteinsUse(const treeInstance& tr, int protModel) {
  bool any = false;
  for (const partitionInfo& partition : tr.partitionData) {
    if (partition.dataType != AA_DATA) continue;
    if (partition.protModels != protModel) return false;
    any = true;
  }
  return any;
}

void FitRate(treeInstance& tr, const std::vector<linkedGroup>& groups, std::size_t position) {
  const auto get = [=](const partitionInfo& partition) {
    return std::log(partition.substitutionRates[position]);
  };
  const auto set = [=](partitionInfo& partition, double logRate) {
    setRateModel(partition, std::exp(logRate), position);
  };
  OptimiseLinked(tr, groups,
                 {.lower = std::log(RATE_MIN),
                  .upper = std::log(RATE_MAX),
                  .get = get,
                  .set = set,
                  .update = [&](std::span<const int> models) { initReversibleGTR(tr, models); }});
}

// Divides the exchangeabilities by the last one and makes the branches longer instead.
void ScaleToUnit(treeInstance& tr, const std::vector<linkedGroup>& groups) {
  std::vector<double> factors(tr.numBranches, 1.0);  // for each set of lengths
  std::vector<int> changed;
  for (const linkedGroup& group : groups) {
    const double unit = tr.partitionData[group.front()].substitutionRates.back();
    for (const int model : group) {
      for (double& rate : tr.partitionData[model].substitutionRates) {
        rate = std::min(rate / unit, RATE_MAX);
      }
      factors[tr.multiBranch ? model : 0] = unit;
      changed.push_back(model);
    }
  }
  for (std::size_t i = 0; i < tr.storage.z.size(); ++i) {
    double& z = tr.storage.z[i];
    z = std::clamp(std::pow(z, factors[i % factors.size()]), zmin, zmax);
  }
  initReversibleGTR(tr, changed);
}

// Fits the exchangeability that is the unit of the others. When it is small, all others and the
// lengths have a long way to go, which they hardly can one at a time.
void FitUnit(treeInstance& tr, const std::vector<linkedGroup>& groups) {
  std::vector<linkedGroup> units = groups;
  if (!tr.multiBranch && tr.NumberOfModels() > 1) {
    // The lengths belong to all partitions, so all must be able to follow them.
    units.assign(1, {});
    for (const linkedGroup& group : groups) {
      units[0].insert(units[0].end(), group.begin(), group.end());
    }
    if (units[0].size() < tr.partitionData.size()) return;
  }
  const FitPosition start(tr);
  const double before = tr.likelihood;
  FitRate(tr, units, tr.partitionData[units[0][0]].substitutionRates.size() - 1);
  ScaleToUnit(tr, units);
  // The shortest branches may have been as short as they can.
  if (evaluateGenericInitrav(tr, tr.start) < before) start.Restore(tr);
}

}  // namespace

void optRates(treeInstance& tr, const std::vector<linkedGroup>& groups) {
  evaluateGenericInitrav(tr, tr.start);
  for (const std::size_t position : FreeRates(tr.partitionData[groups.front().front()])) {
    FitRate(tr, groups, position);
  }
  FitUnit(tr, groups);
}

void optAlpha(treeInstance& tr) {
  evaluateGenericInitrav(tr, tr.start);
  OptimiseLinked(tr, EachPartition(tr),
                 {.lower = std::log(ALPHA_MIN),
                  .upper = std::log(ALPHA_MAX),
                  .get = [](const partitionInfo& partition) { return std::log(partition.alpha); },
                  .set =
                      [](partitionInfo& partition, double alpha) {
                        partition.alpha = std::clamp(std::exp(alpha), ALPHA_MIN, ALPHA_MAX);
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
       .get = [](const partitionInfo& partition) { return partition.invariantProportion; },
       .set = [](partitionInfo& partition,
                 double proportion) { partition.invariantProportion = proportion; },
       .update = [](std::span<const int> /*models*/) {}});
}

bool AAisGTR(const treeInstance& tr) { return AllProteinsUse(tr, GTR); }
bool AAisUnlinkedGTR(const treeInstance& tr) { return AllProteinsUse(tr, GTR_UNLINKED); }

}  // namespace tarpan
