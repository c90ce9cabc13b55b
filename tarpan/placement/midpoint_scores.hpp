#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "tarpan/placement/end_vectors.hpp"

namespace tarpan {

// Scores sequences in the middle of a branch, on a branch of their own that has the default value.
// The sites don't depend on each other, so what each code costs at each site is computed once for
// all sequences.
class MidpointScores {
 public:
  // `queries`: the taxa that will be scored.
  MidpointScores(const treeInstance& tr, const WholeAlignment& alignment,
                 const std::vector<int>& queries);

  void SetBranch(const BranchEnd& left, const BranchEnd& right, const double* z,
                 Workspace& workspace);
  // The log likelihood of the tree with this taxon.
  double Score(int taxon) const;

 private:
  // Of a partition.
  struct SiteLogs {
    std::vector<std::uint8_t> codes;  // that the queries have
    std::array<int, 256> rows{};      // by code
    std::vector<double> logs;         // a row of weighted log likelihoods for each of them
  };
  void FillLogs(const WholePartition& partition, const BranchEnd& left, const BranchEnd& right,
                double half, Workspace& workspace, SiteLogs& table);

  const treeInstance& tr_;
  const WholeAlignment& alignment_;
  std::vector<SiteLogs> tables_;
  common::AlignedVector<double> middle_;
  std::vector<int> scaling_;
  std::vector<std::uint8_t> row_;
};

}  // namespace tarpan
