#pragma once

#include <vector>

#include "tarpan/placement/branch_records.hpp"
#include "tarpan/placement/insertion_sites.hpp"

namespace tarpan {

// How well a query fits a branch.
struct queryPlacement {
  double likelihood = unlikely;  // log likelihood of the tree with the query; `unlikely`: not tried
  double pendantLength = 0.0;    // of the query's own branch
  double distalLength = 0.0;     // from the branch's end towards the root to the query's branch
  // How far off the branch the best place lies, summed over the partitions that can't tell it from
  // others: parts of the ways that they know.
  double offset = 0.0;
};

// Inserts queries into a branch and fits the three branches that meet there. The tree stays as it
// is, so every thread can have its own.
class BranchInsertion {
 public:
  BranchInsertion(const treeInstance& tr, const WholeAlignment& alignment);

  void SetBranch(const branchInfo& branch, const BranchEnd& left, const BranchEnd& right,
                 Workspace& workspace);
  // `siteLogs`, unless null, receives the log likelihood of each pattern, not weighted.
  queryPlacement Insert(const QuerySites& query, double* siteLogs, Workspace& workspace);

 private:
  // The partitions that share a set of branch lengths.
  using SiteSet = std::vector<InsertionSites>;
  static std::vector<double> FindStarts(SiteSet& set, double half, Workspace& workspace);
  static PointBranches FitFrom(SiteSet& set, PointBranches z, double min, Workspace& workspace);
  static PointBranches Fit(SiteSet& set, double whole, Workspace& workspace);

  const treeInstance& tr_;
  std::vector<SiteSet> sets_;
  const branchInfo* branch_ = nullptr;
};

}  // namespace tarpan
