#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/aligned_vector.hpp"
#include "tarpan/placement/whole_partition.hpp"

namespace tarpan {

// What is seen at one end of a branch: the codes of a tip, or a vector over the whole alignment.
struct BranchEnd {
  const std::uint8_t* codes = nullptr;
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
  void PrepareEnd(nodeptr p, BranchEnd& end) const;

  treeInstance& tr_;
  const WholeAlignment& alignment_;
  std::vector<BranchEnd> ends_;
};

}  // namespace tarpan
