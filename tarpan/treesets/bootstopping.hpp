#pragma once

#include <optional>
#include <span>
#include <string>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"
#include "tarpan/treesets/tree_set.hpp"

namespace tarpan {

// `bootStopCriterion`
inline constexpr int FREQUENCY_STOP = 0, MR_STOP = 1, MRE_STOP = 2, MRE_IGN_STOP = 3;

inline constexpr int kPermutations = 100;

// How well two halves of a set of trees agree, over so many random ways to halve it.
struct BootstopTest {
  double average = 0.0;  // the correlation, or the weighted distance in percent
  int countBetter = 0;   // halvings that agree closely enough
  bool hasConverged = false;
};

// By the correlation of the splits' frequencies.
BootstopTest frequencyCriterion(JobRunner& threads, const TreeSet& trees);
// By the weighted distance of the two consensus trees.
BootstopTest wcCriterion(const treeInstance& tr, const TreeSet& trees);

// Adds the tree in `tr` to the replicates of a bootstrap. After every 50th of them: whether there
// are enough, by the criterion of `tr`.
std::optional<BootstopTest> bootStop(const treeInstance& tr, TreeSet& replicates);

// Pearson's correlation. 1 when both are equal, else 0 when one of them is constant.
double testFreq(std::span<const double> a, std::span<const double> b);

// Applies the criterion to a file of trees (-I).
void computeBootStopOnly(treeInstance& tr, const std::string& treeSetFileName,
                         const analysisDef& adef);

}  // namespace tarpan
