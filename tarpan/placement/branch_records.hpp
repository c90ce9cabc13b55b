#pragma once

#include <vector>

#include "tarpan/placement/insertion_ways.hpp"
#include "tarpan/trees/branch_lengths.hpp"

namespace tarpan {

// What a placement knows of a branch.
struct placementBranchData {
  int branchIndex = 0;                // in the labelled trees, after an I
  int jointLabel = 0;                 // in the portable tree
  double originalBranchLength = 0.0;  // in the reference tree
  nodeptr rootEnd = nullptr;          // the end that lies towards the top of the portable tree
  BranchCoverage coverage;
  std::vector<InsertionWay> ways;  // by set of branch lengths
};

// A tree that lacks some taxa of the alignment, and these taxa: the queries.
struct referenceTree {
  std::vector<branchInfo> branchInfoArray;      // depth first, from the branch of a tip
  std::vector<placementBranchData> branchData;  // of the same branches
  std::vector<int> queryTaxa;
  int rootLabel = -1;  // edge number of the branch that had the root; -1 when there was none

  int numberOfBranches() const { return static_cast<int>(branchInfoArray.size()); }
};

// Lists the branches of the tree in `tr` and links its nodes to their records, which may move but
// not be copied. `lengthsAsRead`: the branch values are lengths.
referenceTree setupBranchMetaInfo(treeInstance& tr, bool lengthsAsRead);
// The same with the edge numbers of the portable tree.
referenceTree setupBranchInfo(treeInstance& tr, bool lengthsAsRead);

}  // namespace tarpan
