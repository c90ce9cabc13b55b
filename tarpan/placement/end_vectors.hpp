#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/aligned_vector.hpp"
#include "tarpan/placement/branch_records.hpp"
#include "tarpan/placement/whole_partition.hpp"

namespace tarpan {

// What is seen at one end of a branch, or of the way where a partition has it: the codes of a tip,
// or a vector. These are over the whole alignment.
struct BranchEnd {
  std::vector<const std::uint8_t*> codes;  // by set of branch lengths; null for a vector
  common::AlignedVector<double> vector;
  std::vector<int> scaling;

  Side At(const WholePartition& partition) const;
};

// Both ends of some branches. One thread can then work on a branch without the others.
class EndVectors {
 public:
  EndVectors(treeInstance& tr, const WholeAlignment& alignment) : tr_(tr), alignment_(alignment) {}

  // Computes the vectors in the tree and copies them. Those of other branches are given up.
  void Load(std::span<const branchInfo> branches);
  const BranchEnd& Left(int branch) const { return ends_[2 * branch]; }  // of oP
  const BranchEnd& Right(int branch) const { return ends_[2 * branch + 1]; }

 private:
  void PrepareEnd(const branchInfo& branch, nodeptr InsertionWay::*side, BranchEnd& end) const;

  treeInstance& tr_;
  const WholeAlignment& alignment_;
  std::vector<BranchEnd> ends_;
};

}  // namespace tarpan
