#include "tarpan/placement/insertion.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "tarpan/likelihood/branch_search.hpp"
#include "tarpan/trees/branch_lengths.hpp"

namespace tarpan {
namespace {

inline constexpr int kRounds = 32;
inline constexpr double kSmallestMove = 0.00001;  // of a branch value; less counts as none

// Values from which both halves of a branch start. One that has no length, or no limit, often hides
// that the query leaves one of its ends far behind, so the fit also begins between the two.
std::vector<double> StartsOfHalves(double whole) {
  constexpr double kNoLength = 0.9999, kNoLimit = 0.05, kBetween = 0.5;
  std::vector<double> starts = {std::min(std::sqrt(whole), zmax)};
  if (whole > kNoLength || whole < kNoLimit) starts.push_back(kBetween);
  return starts;
}

// What of the two parts of a way belongs to the branch.
std::pair<double, double> PartsOfBranch(const InsertionWay& way, const PointBranches& z) {
  if (way.from == 0.0 && way.to == 1.0) return {z[kLeft], z[kRight]};
  const double left = -std::log(z[kLeft]), whole = left - std::log(z[kRight]);
  const double point = std::clamp(left, way.from * whole, way.to * whole);
  return {std::min(std::exp(way.from * whole - point), zmax),
          std::min(std::exp(point - way.to * whole), zmax)};
}

double GetOffset(const InsertionWay& way, const PointBranches& z) {
  const double point = std::log(z[kLeft]) / (std::log(z[kLeft]) + std::log(z[kRight]));
  return std::max({0.0, way.from - point, point - way.to});
}

}  // namespace

BranchInsertion::BranchInsertion(const treeInstance& tr, const WholeAlignment& alignment)
    : tr_(tr), sets_(tr.numBranches) {
  for (int i = 0; i < tr.NumberOfModels(); ++i) {
    sets_[alignment.partitions[i].branchSet].emplace_back(alignment, i);
  }
}

void BranchInsertion::SetBranch(const branchInfo& branch, const BranchEnd& left,
                                const BranchEnd& right, Workspace& workspace) {
  branch_ = &branch;
  for (SiteSet& set : sets_) {
    for (InsertionSites& sites : set) sites.SetBranch(left, right, workspace);
  }
}

// Values of the query's own branch near the peaks of the likelihood. Where some sites are much
// faster than others, there can be several.
std::vector<double> BranchInsertion::FindStarts(SiteSet& set, double half, Workspace& workspace) {
  constexpr double kShortest = 1e-4, kLongest = 30.0, kFactor = 2.5;
  for (InsertionSites& sites : set) sites.PrepareSlopes(kQuery, {half, half, defaultz}, workspace);
  std::vector<double> values, scores;
  for (double length = kShortest; length < kLongest; length *= kFactor) {
    values.push_back(std::exp(-length));
    scores.push_back(0.0);
    for (InsertionSites& sites : set) {
      scores.back() += sites.EvaluateOwn(values.back(), nullptr, workspace);
    }
  }
  std::vector<double> starts;
  for (std::size_t i = 0; i < scores.size(); ++i) {
    const bool rises = i == 0 || scores[i] > scores[i - 1];
    const bool falls = i + 1 == scores.size() || scores[i] >= scores[i + 1];
    if (rises && falls) starts.push_back(values[i]);
  }
  return starts;
}

PointBranches BranchInsertion::Fit(SiteSet& set, double whole, Workspace& workspace) {
  // What the reference tree would gain by a better fit says nothing about the query.
  if (std::ranges::none_of(set, &InsertionSites::HasData)) {
    const double half = std::sqrt(whole);
    return {half, half, defaultz};
  }
  PointBranches best = {defaultz, defaultz, defaultz};
  double highest = unlikely;
  for (const double half : StartsOfHalves(whole)) {
    for (const double own : FindStarts(set, half, workspace)) {
      const PointBranches z = FitFrom(set, {half, half, own}, std::min(whole, zmin), workspace);
      double score = 0.0;
      for (InsertionSites& sites : set) score += sites.Evaluate(z, nullptr, workspace);
      if (score > highest) {
        highest = score;
        best = z;
      }
    }
  }
  return best;
}

// One Newton step for one branch after the other. `min` is the least value of the halves.
PointBranches BranchInsertion::FitFrom(SiteSet& set, PointBranches z, double min,
                                       Workspace& workspace) {
  bool hasMoved = true;
  for (int round = 0; round < kRounds && hasMoved; ++round) {
    hasMoved = false;
    for (const PointEnd end : {kQuery, kLeft, kRight}) {
      for (InsertionSites& sites : set) sites.PrepareSlopes(end, z, workspace);
      const double before = z[end];
      BranchSearch search(before, 1, end == kQuery ? zmin : min);
      while (!search.IsDone()) {
        z[end] = search.Value();
        BranchDerivatives sum;
        for (InsertionSites& sites : set) {
          const BranchDerivatives slopes = sites.GetSlopes(end, z, workspace);
          sum.first += slopes.first;
          sum.second += slopes.second;
        }
        search.Take(sum.first, sum.second);
      }
      z[end] = search.Value();
      hasMoved = hasMoved || std::abs(z[end] - before) > kSmallestMove;
    }
  }
  return z;
}

queryPlacement BranchInsertion::Insert(const QuerySites& query, double* siteLogs,
                                       Workspace& workspace) {
  queryPlacement placement{.likelihood = 0.0};
  std::vector<double> left, right, pendant;  // by set
  for (SiteSet& set : sets_) {
    for (InsertionSites& sites : set) sites.SetQuery(query);
    const InsertionWay& way = branch_->epa->ways[left.size()];
    const PointBranches z = Fit(set, way.z, workspace);
    for (InsertionSites& sites : set)
      placement.likelihood += sites.Evaluate(z, siteLogs, workspace);
    if (query.covered[left.size()]) placement.offset += GetOffset(way, z);
    const auto [leftPart, rightPart] = PartsOfBranch(way, z);
    left.push_back(leftPart);
    right.push_back(rightPart);
    pendant.push_back(z[kQuery]);
  }
  if (!std::isfinite(placement.likelihood)) placement.likelihood = unlikely;

  // The reference tree keeps the length of its branch, so the halves are scaled to that.
  const placementBranchData& data = *branch_->epa;
  const auto& [whole, both, either] = data.coverage;
  const PartitionSet& own = query.covered;
  const double leftLength = getBranch(tr_, left, {own & whole, own & both});
  const double rightLength = getBranch(tr_, right, {own & whole, own & both});
  const double rootLength = data.rootEnd == branch_->oP ? leftLength : rightLength;
  placement.pendantLength = getBranch(tr_, pendant, {own & both, own & either});
  placement.distalLength = data.originalBranchLength * (rootLength / (leftLength + rightLength));
  return placement;
}

}  // namespace tarpan
