#pragma once

#include <span>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Which set of branch lengths is meant. Others: the number of one.
inline constexpr int NO_BRANCHES = -1;
inline constexpr int ALL_BRANCH_SETS = -2;  // their mean, weighted by the partitions' sizes

// The length of the branch at p in expected substitutions per site.
double getBranchLength(const treeInstance& tr, int perGene, nodeptr p);

// The same for branch values, one for each set: their mean.
double getBranch(const treeInstance& tr, std::span<const double> z);

// The sum of all branch lengths of one set.
double treeLength(const treeInstance& tr, int set);

}  // namespace tarpan
