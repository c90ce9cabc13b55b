/*
 * Records the likelihoods, branch values and model parameters of a tree, and moves the tree along
 * the line from that record to where it stands later. A distance per part says where on this line:
 * -1 is the record, 0 the later place, more lies beyond. GoOn, RestoreBetter and Restore only
 * choose distances; Set turns them into values, renews what is derived from these and evaluates
 * the tree, so that LikelihoodsOfParts can judge the result.
 */
#include "tarpan/optimise/fit_position.hpp"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/gamma_categories.hpp"
#include "tarpan/models/invariant_sites.hpp"
#include "tarpan/models/reversible_model.hpp"
#include "tarpan/models/substitution_rates.hpp"
#include "tarpan/optimise/parameters.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

constexpr double kBack = -1.0;  // the distance to where the fit came from

// Takes a positive value further: a distance of 1 changes it once more by the same factor.
double Continue(double before, double now, double distance) {
  if (distance == kBack) return before;
  // With 1 before and 2 now, a distance of 1 gives 4 and a distance of 3 gives 16.
  return before == now ? now : now * std::pow(now / before, distance);
}

// A rate of 0 belongs to a change that the model doesn't know.
double ContinueRate(double before, double now, double distance) {
  // This comes before the clamp, which would lift the 0 to RATE_MIN.
  if (now == 0.0) return now;
  return std::clamp(Continue(before, now, distance), RATE_MIN, RATE_MAX);
}

double ContinueShare(double before, double now, double distance) {
  if (distance == kBack) return before;
  // A share of 0 has odds of 0, from which no factor can be formed.
  if (before == now || before == 0.0 || now == 0.0) return now;
  // Working on odds keeps the result below 1: from 0.2 to 0.5 the odds go from 0.25 to 1, so a
  // distance of 1 gives odds of 4, a share of 0.8.
  const double odds = Continue(before / (1.0 - before), now / (1.0 - now), distance);
  return std::clamp(odds / (1.0 + odds), INVAR_MIN, INVAR_MAX);
}

double ContinueBranch(double before, double now, double distance) {
  if (distance == kBack) return before;
  // Returns the stored value itself, without the rounding of a logarithm and its reversal.
  if (distance == 0.0) return now;
  return std::clamp(std::exp(-Continue(-std::log(before), -std::log(now), distance)), zmin, zmax);
}

}  // namespace

std::vector<double> LikelihoodsOfParts(const treeInstance& tr) {
  // Protein partitions that share one GTR matrix are tied together by it even when their lengths
  // are separate, so then only the total counts.
  const bool haveOwnFits = tr.multiBranch && !AAisGTR(tr);
  return haveOwnFits ? tr.perPartitionLH : std::vector<double>{tr.likelihood};
}

FitPosition::FitPosition(const treeInstance& tr)
    : likelihoods_(LikelihoodsOfParts(tr)), z_(tr.storage.z) {
  for (const partitionInfo& partition : tr.partitionData) {
    partitions_.push_back(
        {partition.substitutionRates, partition.alpha, partition.invariantProportion});
  }
}

bool FitPosition::IsNear(const treeInstance& tr) const {
  constexpr double kShare = 0.1;
  constexpr double kRateDifference = 0.02;
  for (std::size_t model = 0; model < partitions_.size(); ++model) {
    const partitionInfo& partition = tr.partitionData[model];
    const PartitionPosition& before = partitions_[model];
    const auto isSame = [&](double now, double rate) {
      // A rate of 1 may differ by 0.12, a rate of 0.05 by 0.025. The fixed term keeps tiny rates
      // from counting as different.
      return std::abs(now - rate) <= kShare * rate + kRateDifference;
    };
    if (!std::ranges::equal(partition.gammaRates, makeGammaCats(before.alpha), isSame) ||
        std::abs(partition.invariantProportion - before.invariantProportion) > kRateDifference) {
      return false;
    }
  }
  const double half = 0.5 / tr.fullSites;  // half a change in the whole alignment
  return std::ranges::all_of(markBranches(tr.start->back, tr.mxtips), [&](nodeptr p) {
    // The offset of the branch within the tree's storage also finds its old values, since z_ is a
    // copy with the same layout.
    const double* before = &z_[p->z - tr.storage.z.data()];
    return std::equal(p->z, p->z + tr.numBranches, before, [&](double now, double z) {
      const double length = -std::log(z);
      return std::abs(-std::log(now) - length) <= kShare * length + half;
    });
  });
}

void FitPosition::Set(treeInstance& tr, const FitPosition& now, const Distances& distances) const {
  for (std::size_t i = 0; i < z_.size(); ++i) {
    const std::size_t set = i % static_cast<std::size_t>(tr.numBranches);
    // Sets of lengths alternate within z. When there is just one part, the remainder is 0 and all
    // sets follow the same distance.
    tr.storage.z[i] = ContinueBranch(z_[i], now.z_[i], distances[set % distances.size()]);
  }
  std::vector<int> changed;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const double distance = distances[model % distances.size()];
    partitionInfo& partition = tr.partitionData[model];
    const PartitionPosition& from = partitions_[model];
    const PartitionPosition& to = now.partitions_[model];
    // These are the rates of the last trial, not of either end of the line, so the comparison
    // below tells whether the model in use is out of date.
    const std::vector<double> before = partition.substitutionRates;
    for (std::size_t i = 0; i < before.size(); ++i) {
      partition.substitutionRates[i] =
          ContinueRate(from.substitutionRates[i], to.substitutionRates[i], distance);
    }
    if (partition.substitutionRates != before) changed.push_back(model);
    partition.alpha = std::clamp(Continue(from.alpha, to.alpha, distance), ALPHA_MIN, ALPHA_MAX);
    partition.gammaRates = makeGammaCats(partition.alpha);
    partition.invariantProportion =
        ContinueShare(from.invariantProportion, to.invariantProportion, distance);
  }
  if (!changed.empty()) initReversibleGTR(tr, changed);
  evaluateGenericInitrav(tr, tr.start);
}

void FitPosition::GoOn(treeInstance& tr) const {
  constexpr double kFarthest = 1000.0;
  const FitPosition now(tr);
  std::vector<double> best = now.likelihoods_;
  Distances bestDistances(best.size(), 0.0);
  std::vector<bool> goesOn(best.size(), true);
  // Tries 1, 2, 4 and so on up to 512, each measured from `now` and not from the trial before.
  for (double distance = 1.0; distance < kFarthest; distance *= 2.0) {
    Distances distances = bestDistances;
    for (std::size_t part = 0; part < best.size(); ++part) {
      if (goesOn[part]) distances[part] = distance;
    }
    Set(tr, now, distances);
    const std::vector<double> reached = LikelihoodsOfParts(tr);
    for (std::size_t part = 0; part < best.size(); ++part) {
      // A part drops out at its first trial without a gain. One that gains at 1 and 2 but not at 4
      // stays at 2 while the others go on.
      goesOn[part] = goesOn[part] && reached[part] > best[part];
      if (!goesOn[part]) continue;
      best[part] = reached[part];
      bestDistances[part] = distance;
    }
    if (std::ranges::find(goesOn, true) == goesOn.end()) break;
  }
  // The last trial may have been too far for some parts, so the best distances are set once more.
  Set(tr, now, bestDistances);
}

void FitPosition::RestoreBetter(treeInstance& tr) const {
  const FitPosition now(tr);
  Distances distances(likelihoods_.size(), 0.0);
  for (std::size_t part = 0; part < distances.size(); ++part) {
    if (now.likelihoods_[part] < likelihoods_[part]) distances[part] = kBack;
  }
  Set(tr, now, distances);
}

void FitPosition::Restore(treeInstance& tr) const {
  // With the record at both ends of the line, distance 0 gives its own values.
  Set(tr, *this, Distances(likelihoods_.size(), 0.0));
}

}  // namespace tarpan
