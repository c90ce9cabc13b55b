#include "tarpan/placement/insertion_sites.hpp"

#include <algorithm>
#include <cmath>

namespace tarpan {

void InsertionSites::SetBranch(const BranchEnd& left, const BranchEnd& right,
                               Workspace& workspace) {
  allLeft_ = left.At(partition_);
  allRight_ = right.At(partition_);
  branchTable_.resize(partition_.VectorLength());
  partition_.kernels->sumTable(partition_.model, partition_.sites,
                               {allLeft_, allRight_, branchTable_.data()}, workspace);
}

// `length` values for each of the places; null stays null.
template <class Values>
auto InsertionSites::Choose(const typename Values::value_type* all, std::size_t length,
                            Values& chosen) const {
  if (!hasOthers_ || all == nullptr) return all;
  chosen.resize(places_.size() * length);
  auto to = chosen.begin();
  for (const int place : places_) to = std::copy_n(all + place * length, length, to);
  return static_cast<const typename Values::value_type*>(chosen.data());
}

void InsertionSites::ChooseEnd(const Side& all, ChosenEnd& end) const {
  end.side.codes = Choose(all.codes, 1, end.codes);
  end.side.vector = Choose(all.vector, partition_.siteLength, end.vector);
  end.side.scaling = Choose(all.scaling, 1, end.scaling);
}

void InsertionSites::ChooseSites(const std::uint8_t* codes) {
  const Sites& all = partition_.sites;
  places_.clear();
  for (int site = 0; site < all.width; ++site) {
    if (codes[site] != partition_.undetermined) places_.push_back(site);
  }
  // It doesn't pay to leave out a few.
  hasOthers_ = 2 * places_.size() < static_cast<std::size_t>(all.width);
  sites_ = all;
  if (!hasOthers_) return;

  sites_.width = static_cast<int>(places_.size());
  sites_.weights = Choose(all.weights, 1, weights_);
  sites_.rateCategory = Choose(all.rateCategory, 1, rateCategory_);
  sites_.invariantCodes = Choose(all.invariantCodes, 1, invariantCodes_);
  sites_.proteinModel = Choose(all.proteinModel, 1, proteinModel_);
  others_ = all;
  otherWeights_.assign(all.weights, all.weights + all.width);
  for (const int place : places_) otherWeights_[place] = 0;
  others_.weights = otherWeights_.data();
}

void InsertionSites::SetQuery(const std::uint8_t* codes) {
  codes += partition_.lower;
  ChooseSites(codes);
  ChooseEnd(allLeft_, ends_[kLeft]);
  ChooseEnd(allRight_, ends_[kRight]);
  ChooseEnd({.codes = codes}, ends_[kQuery]);
  point_.resize(sites_.width * partition_.siteLength);
  table_.resize(point_.size());
  pointScaling_.resize(sites_.width);
}

void InsertionSites::LookAwayFrom(PointEnd end, const PointBranches& z, Workspace& workspace) {
  const int first = (end + 1) % 3, second = (end + 2) % 3;
  UpdateTask task;
  task.first = ends_[first].side;
  task.second = ends_[second].side;
  task.firstBranch = std::log(z[first]);
  task.secondBranch = std::log(z[second]);
  task.vector = point_.data();
  task.scaling = pointScaling_.data();
  partition_.kernels->update(partition_.model, sites_, task, workspace);
}

void InsertionSites::PrepareSlopes(PointEnd end, const PointBranches& z, Workspace& workspace) {
  if (sites_.width == 0) return;
  LookAwayFrom(end, z, workspace);
  partition_.kernels->sumTable(partition_.model, sites_, {ends_[end].side, Point(), table_.data()},
                               workspace);
}

BranchDerivatives InsertionSites::GetSlopes(PointEnd end, const PointBranches& z,
                                            Workspace& workspace) const {
  BranchDerivatives sum;
  if (sites_.width > 0) {
    sum = partition_.kernels->derivatives(partition_.model, sites_, table_.data(), std::log(z[end]),
                                          workspace);
  }
  if (hasOthers_ && end != kQuery) {
    const double fromEndToEnd = std::log(z[kLeft]) + std::log(z[kRight]);
    const BranchDerivatives others = partition_.kernels->derivatives(
        partition_.model, others_, branchTable_.data(), fromEndToEnd, workspace);
    sum.first += others.first;
    sum.second += others.second;
  }
  return sum;
}

double InsertionSites::Evaluate(const PointBranches& z, double* siteLogs, Workspace& workspace) {
  if (siteLogs != nullptr) siteLogs += partition_.lower;
  double total = 0.0;
  if (hasOthers_) {
    const EvaluateTask task = {.first = allLeft_,
                               .second = allRight_,
                               .branch = std::log(z[kLeft]) + std::log(z[kRight]),
                               .siteLogs = siteLogs};
    total += partition_.kernels->evaluate(partition_.model, others_, task, workspace);
  }
  if (sites_.width == 0) return total;
  LookAwayFrom(kQuery, z, workspace);
  chosenLogs_.resize(sites_.width);
  const EvaluateTask task = {.first = ends_[kQuery].side,
                             .second = Point(),
                             .branch = std::log(z[kQuery]),
                             .siteLogs = siteLogs != nullptr ? chosenLogs_.data() : nullptr};
  total += partition_.kernels->evaluate(partition_.model, sites_, task, workspace);
  if (siteLogs == nullptr) return total;
  for (int i = 0; i < sites_.width; ++i) siteLogs[hasOthers_ ? places_[i] : i] = chosenLogs_[i];
  return total;
}

}  // namespace tarpan
