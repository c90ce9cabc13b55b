#pragma once

#include <cmath>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/placement/insertion.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/branch_lengths.hpp"

namespace tarpan {

// Inserts a taxon into a branch by changing the tree, with the functions of the tree search. The
// tree is as before when this goes. `point`: an inner node that isn't in the tree.
class TreeInsertion {
 public:
  TreeInsertion(treeInstance& tr, const branchInfo& branch, nodeptr point, int taxon)
      : tr_(tr), branch_(branch), point_(point), z_(branch.oP->z, branch.oP->z + tr.numBranches) {
    std::vector<double> half = z_;
    for (double& z : half) z = std::sqrt(z);
    hookup(point_->next, branch.oP, half);
    hookup(point_->next->next, branch.oQ, half);
    hookupDefault(point_, tr.nodep[taxon], tr.numBranches);
    newviewGeneric(tr, point_);
  }
  ~TreeInsertion() { hookup(branch_.oP, branch_.oQ, z_); }
  TreeInsertion(const TreeInsertion&) = delete;
  TreeInsertion& operator=(const TreeInsertion&) = delete;

  nodeptr Point() const { return point_; }
  double Score() { return evaluateGeneric(tr_, point_); }
  queryPlacement Fit() {
    localSmooth(tr_, point_, 32);
    queryPlacement placement{.likelihood = Score(), .pendantLength = Length(point_)};
    const double left = Length(branch_.oP), right = Length(branch_.oQ);
    const placementBranchData& data = *branch_.epa;
    placement.distalLength =
        data.originalBranchLength / (left + right) * (data.rootEnd == branch_.oP ? left : right);
    return placement;
  }

 private:
  double Length(nodeptr p) const { return getBranchLength(tr_, ALL_BRANCH_SETS, p); }

  treeInstance& tr_;
  const branchInfo& branch_;
  nodeptr point_;
  std::vector<double> z_;
};

}  // namespace tarpan
