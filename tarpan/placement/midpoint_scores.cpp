#include "tarpan/placement/midpoint_scores.hpp"

#include <algorithm>
#include <cmath>

namespace tarpan {

MidpointScores::MidpointScores(const treeInstance& tr, const WholeAlignment& alignment,
                               const std::vector<int>& queries)
    : tr_(tr), alignment_(alignment), scaling_(alignment.flatSiteCount) {
  for (const WholePartition& partition : alignment.partitions) {
    std::array<bool, 256> used{};
    for (const int taxon : queries) {
      const std::uint8_t* const codes = tr.cdta.tipPatterns[taxon].data() + partition.lower;
      for (int site = 0; site < partition.sites.width; ++site) used[codes[site]] = true;
    }
    SiteLogs& table = tables_.emplace_back();
    for (int code = 0; code < 256; ++code) {
      if (!used[code]) continue;
      table.rows[code] = static_cast<int>(table.codes.size());
      table.codes.push_back(static_cast<std::uint8_t>(code));
    }
  }
}

void MidpointScores::FillLogs(const WholePartition& partition, const BranchEnd& left,
                              const BranchEnd& right, double half, Workspace& workspace,
                              SiteLogs& table) {
  const Sites& sites = partition.sites;
  middle_.resize(std::max(middle_.size(), partition.VectorLength()));
  UpdateTask join;
  join.first = left.At(partition);
  join.second = right.At(partition);
  join.firstBranch = join.secondBranch = std::log(half);
  join.vector = middle_.data();
  join.scaling = scaling_.data();
  partition.kernels->update(partition.model, sites, join, workspace);

  table.logs.resize(table.codes.size() * sites.width);
  EvaluateTask task;
  task.second.vector = middle_.data();
  task.second.scaling = scaling_.data();
  task.branch = std::log(defaultz);
  task.siteLogs = table.logs.data();
  for (const std::uint8_t code : table.codes) {
    row_.assign(sites.width, code);
    task.first.codes = row_.data();
    partition.kernels->evaluate(partition.model, sites, task, workspace);
    for (int site = 0; site < sites.width; ++site) task.siteLogs[site] *= sites.weights[site];
    task.siteLogs += sites.width;
  }
}

void MidpointScores::SetBranch(const BranchEnd& left, const BranchEnd& right, const double* z,
                               Workspace& workspace) {
  for (std::size_t i = 0; i < tables_.size(); ++i) {
    const WholePartition& partition = alignment_.partitions[i];
    const double half = std::clamp(std::sqrt(z[partition.branchSet]), zmin, zmax);
    FillLogs(partition, left, right, half, workspace, tables_[i]);
  }
}

double MidpointScores::Score(int taxon) const {
  double total = 0.0;
  for (std::size_t i = 0; i < tables_.size(); ++i) {
    const WholePartition& partition = alignment_.partitions[i];
    const std::uint8_t* const codes = tr_.cdta.tipPatterns[taxon].data() + partition.lower;
    const std::size_t width = partition.sites.width;
    for (std::size_t site = 0; site < width; ++site) {
      total += tables_[i].logs[tables_[i].rows[codes[site]] * width + site];
    }
  }
  return std::isfinite(total) ? total : unlikely;
}

}  // namespace tarpan
