#pragma once

#include <initializer_list>
#include <span>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Which set of branch lengths is meant. Others: the number of one.
inline constexpr int NO_BRANCHES = -1;
inline constexpr int ALL_BRANCH_SETS = -2;  // their mean, weighted by the partitions' sizes

// The length of the branch at p in expected substitutions per site. The mean of all sets is that of
// the partitions that know the branch.
double getBranchLength(const treeInstance& tr, int perGene, nodeptr p);

// The same for branch values, one for each set: their mean over the partitions of the first choice
// that has any, or over all.
double getBranch(const treeInstance& tr, std::span<const double> z,
                 std::initializer_list<PartitionSet> choices);

// The sum of all branch lengths of one set.
double treeLength(const treeInstance& tr, int set);

// Which partitions have data around a branch. For one that lacks all taxa of a subtree, the node
// where that begins doesn't exist: it knows how long the way past it is, not the two parts.
struct BranchCoverage {
  PartitionSet whole;   // in every subtree that begins at an end: they know the branch
  PartitionSet both;    // behind both ends
  PartitionSet either;  // behind one at least
};
// Nothing without a set of branch lengths for each partition.
BranchCoverage CoverageOf(const treeInstance& tr, nodeptr p);

}  // namespace tarpan
