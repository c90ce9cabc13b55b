/*
 * Scores queries at the middle of a branch from a table of site log likelihoods, one row for each
 * code. The constructor finds the codes that occur, SetBranch fills the tables for one branch, and
 * Score then adds up table entries for a query. SetBranch must come before the first Score and
 * again for each new branch. It overwrites the tables and work buffers of the object, so threads
 * that run it at the same time need objects of their own.
 */
#include "tarpan/placement/midpoint_scores.hpp"

#include <algorithm>
#include <cmath>

namespace tarpan {

MidpointScores::MidpointScores(const treeInstance& tr, const WholeAlignment& alignment,
                               const std::vector<int>& queries)
    : alignment_(alignment), scaling_(alignment.flatSiteCount) {
  for (const WholePartition& partition : alignment.partitions) {
    std::array<bool, 256> used{};
    for (const int taxon : queries) {
      const std::uint8_t* const codes = tr.cdta.tipPatterns[taxon].data() + partition.lower;
      for (int site = 0; site < partition.sites.width; ++site) used[codes[site]] = true;
    }
    SiteLogs& table = tables_.emplace_back();
    // Row 0 belongs to the undetermined code. As `rows` starts with zeros, that code finds its row
    // without an entry.
    table.codes.push_back(static_cast<std::uint8_t>(partition.undetermined));
    for (int code = 0; code < 256; ++code) {
      if (!used[code] || code == partition.undetermined) continue;
      table.rows[code] = static_cast<int>(table.codes.size());
      table.codes.push_back(static_cast<std::uint8_t>(code));
    }
  }
}

void MidpointScores::FillLogs(const WholePartition& partition, const BranchEnd& left,
                              const BranchEnd& right, const InsertionWay& way, Workspace& workspace,
                              SiteLogs& table) {
  const Sites& sites = partition.sites;
  middle_.resize(std::max(middle_.size(), partition.VectorLength()));
  UpdateTask join;
  join.first = left.At(partition);
  join.second = right.At(partition);
  const double middle = 0.5 * (way.from + way.to);
  // The logarithm of z is negative, so min with log(zmax) keeps a part from getting shorter than
  // the shortest branch allowed, even for a share of 0.
  const auto part = [&](double share) { return std::min(share * std::log(way.z), std::log(zmax)); };
  join.firstBranch = part(middle);
  join.secondBranch = part(1.0 - middle);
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
    // A made-up sequence with the same code at every site fills a whole row of the table in one
    // evaluation.
    row_.assign(sites.width, code);
    task.first.codes = row_.data();
    partition.kernels->evaluate(partition.model, sites, task, workspace);
    task.siteLogs += sites.width;
  }
  table.withoutData = 0.0;
  for (int site = 0; site < sites.width; ++site) {
    double* log = &table.logs[site];
    // Read before the inner loop, which starts with this very entry and turns it to 0.
    const double withoutData = *log;
    // For a weight of 2, -3 without data and -2 with a code, the base gets -6 and the code adds 2,
    // which makes -4, or 2 * -2.
    table.withoutData += sites.weights[site] * withoutData;
    for (std::size_t row = 0; row < table.codes.size(); ++row, log += sites.width) {
      *log = sites.weights[site] * (*log - withoutData);
    }
  }
}

void MidpointScores::SetBranch(const BranchEnd& left, const BranchEnd& right,
                               const std::vector<InsertionWay>& ways, Workspace& workspace) {
  for (std::size_t i = 0; i < tables_.size(); ++i) {
    const WholePartition& partition = alignment_.partitions[i];
    FillLogs(partition, left, right, ways[partition.branchSet], workspace, tables_[i]);
  }
}

double MidpointScores::Score(const QuerySites& query) const {
  double total = 0.0;
  for (std::size_t i = 0; i < tables_.size(); ++i) {
    const WholePartition& partition = alignment_.partitions[i];
    const SiteLogs& table = tables_[i];
    const std::uint8_t* const codes = query.codes + partition.lower;
    const auto width = static_cast<std::size_t>(partition.sites.width);
    const auto added = [&](std::size_t site) {
      return table.logs[table.rows[codes[site]] * width + site];
    };
    total += table.withoutData;
    if (query.partitions[i].isSparse) {
      // Sites left out count as undetermined, which adds 0, so `places` has to name all the
      // others.
      for (const int site : query.partitions[i].places) total += added(site);
    } else {
      for (std::size_t site = 0; site < width; ++site) total += added(site);
    }
  }
  // An infinite sum or NaN becomes the marker for no usable likelihood, so comparisons between
  // scores stay meaningful.
  return std::isfinite(total) ? total : unlikely;
}

}  // namespace tarpan
