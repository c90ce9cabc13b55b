#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "tarpan/placement/end_vectors.hpp"
#include "tarpan/placement/query_sites.hpp"

namespace tarpan {

// Scores sequences in the middle of a branch, on a branch of their own that has the default value.
// The sites don't depend on each other, so what each code costs at each site is computed once for
// all sequences.
class MidpointScores {
 public:
  // `queries`: the taxa that will be scored.
  MidpointScores(const treeInstance& tr, const WholeAlignment& alignment,
                 const std::vector<int>& queries);

  void SetBranch(const BranchEnd& left, const BranchEnd& right,
                 const std::vector<InsertionWay>& ways, Workspace& workspace);
  // The log likelihood of the tree with this query.
  double Score(const QuerySites& query) const;

 private:
  // Of a partition: the log likelihood without data, and what each code adds to it at each site.
  struct SiteLogs {
    std::vector<std::uint8_t> codes;  // that the queries have, and the undetermined one first
    std::array<int, 256> rows{};      // by code
    std::vector<double> logs;         // a row for each of them, weighted
    double withoutData = 0.0;
  };
  void FillLogs(const WholePartition& partition, const BranchEnd& left, const BranchEnd& right,
                const InsertionWay& way, Workspace& workspace, SiteLogs& table);

  const WholeAlignment& alignment_;
  std::vector<SiteLogs> tables_;
  common::AlignedVector<double> middle_;
  std::vector<int> scaling_;
  std::vector<std::uint8_t> row_;
};

}  // namespace tarpan
