/*
 * Finds the best value of one parameter for several groups of partitions at once, by a bounded
 * one-dimensional search for each group. In every trial the unsettled groups set their next value,
 * one shared evaluation follows, and each of them takes its own likelihoods from it. At the end
 * every group returns to the best value it has seen.
 */
#include "tarpan/optimise/linked_search.hpp"

#include <algorithm>
#include <cstddef>
#include <numeric>

#include "tarpan/base/run_end.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/bounded_search.hpp"

namespace tarpan {
namespace {

constexpr double kFirstStep = 0.1;
// What else is fitted follows before a parameter goes further. Otherwise it may run off to where
// the function is flat.
constexpr double kReach = 3.0;
constexpr int kMaxTrials = 200;  // a few dozen do

// The search of one group, and the best that it has seen so far.
struct GroupSearch {
  // Only a reference, so the caller's groups have to outlive the search.
  const linkedGroup& group;
  BoundedSearch search;
  double best;                      // the value
  std::vector<double> likelihoods;  // then, by member of the group

  // The present value counts as the first best one, so a search without any gain ends where it
  // began.
  GroupSearch(const treeInstance& tr, const linkedGroup& partitions, const Parameter& parameter)
      : group(partitions),
        search(StartSearch(parameter, parameter.get(tr.partitionData[partitions.front()]))),
        best(parameter.get(tr.partitionData[partitions.front()])),
        likelihoods(Likelihoods(tr)) {}

  static BoundedSearch StartSearch(const Parameter& parameter, double value) {
    const double start = std::clamp(value, parameter.flatBelow, parameter.flatAbove);
    // The bounds take in both the value and the start. A value of 5 with flatAbove at 2 starts at
    // 2, tries 2.1 and 1.9, and may range from -1 to 8 if the parameter's limits allow it.
    return {start + kFirstStep, start - kFirstStep,
            std::max(parameter.lower, std::min(value, start) - kReach),
            std::min(parameter.upper, std::max(value, start) + kReach)};
  }

  std::vector<double> Likelihoods(const treeInstance& tr) const {
    std::vector<double> values;
    for (const int model : group) values.push_back(tr.perPartitionLH[model]);
    return values;
  }

  void Add(const treeInstance& tr) {
    const std::vector<double> now = Likelihoods(tr);
    const double sum = std::accumulate(now.begin(), now.end(), 0.0);
    if (sum > std::accumulate(likelihoods.begin(), likelihoods.end(), 0.0)) {
      // Trial() has to be read before search.Add takes in the result for it.
      best = search.Trial();
      likelihoods = now;
    }
    search.Add(-sum);
  }
};

}  // namespace

void OptimiseLinked(treeInstance& tr, std::span<const linkedGroup> groups,
                    const Parameter& parameter) {
  std::vector<GroupSearch> searches;
  for (const linkedGroup& group : groups) searches.emplace_back(tr, group, parameter);

  std::vector<int> changed;  // partitions
  const auto set = [&](const GroupSearch& search, double value) {
    for (const int model : search.group) {
      parameter.set(tr.partitionData[model], value);
      changed.push_back(model);
    }
  };

  for (int trial = 0;; ++trial) {
    changed.clear();
    for (const GroupSearch& search : searches) {
      if (!search.search.Settled()) set(search, search.search.Trial());
    }
    if (changed.empty()) break;
    // Stands after the check for settled groups, so that a search may still end with the last
    // permitted trial.
    if (trial == kMaxTrials) Refuse("\n. Too many iterations in BRENT !");
    parameter.update(changed);
    // Settled groups are left out of the evaluation, which saves their share of the work.
    std::ranges::fill(tr.executeModel, 0);
    for (const int model : changed) tr.executeModel[model] = 1;
    EvaluateTraversal(tr);
    for (GroupSearch& search : searches) {
      if (!search.search.Settled()) search.Add(tr);
    }
  }

  std::ranges::fill(tr.executeModel, 1);
  for (const GroupSearch& search : searches) {
    set(search, search.best);
    for (std::size_t i = 0; i < search.group.size(); ++i) {
      // The likelihoods were kept with the best value, which spares another evaluation.
      tr.perPartitionLH[search.group[i]] = search.likelihoods[i];
    }
  }
  // What is derived from the parameter still belongs to the last trial until this call.
  parameter.update(changed);
  tr.likelihood = std::accumulate(tr.perPartitionLH.begin(), tr.perPartitionLH.end(), 0.0);
}

}  // namespace tarpan
