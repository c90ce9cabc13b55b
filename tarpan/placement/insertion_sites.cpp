/*
 * Computes likelihoods and slopes for one partition with a query inserted into a branch, and does
 * the full three-way work only at the sites where the query has data. SetBranch comes first, then
 * SetQuery for each query, since the latter picks its sites from the ends and the table of the
 * branch. PrepareSlopes must precede GetSlopes for the same end, because both share the vector at
 * the point and its table. The remaining sites see a single branch whose length is the sum of the
 * two halves.
 */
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
  // The slopes kept so far belong to the previous branch.
  branchSlopes_.Clear();
}

// `length` values for each of the places; null stays null.
template <class Values>
auto InsertionSites::Choose(const typename Values::value_type* all, std::size_t length,
                            Values& chosen) const {
  // Without a selection the caller's array is used directly and has to outlive the query.
  // Otherwise places 2 and 5 with length 4 copy the values 8 to 11 and 20 to 23, side by side.
  if (!data_->isSparse || all == nullptr) return all;
  chosen.resize(data_->places.size() * length);
  auto to = chosen.begin();
  for (const int place : data_->places) to = std::copy_n(all + place * length, length, to);
  return static_cast<const typename Values::value_type*>(chosen.data());
}

void InsertionSites::ChooseEnd(const Side& all, ChosenEnd& end) const {
  end.side.codes = Choose(all.codes, 1, end.codes);
  end.side.vector = Choose(all.vector, partition_.siteLength, end.vector);
  end.side.scaling = Choose(all.scaling, 1, end.scaling);
}

void InsertionSites::ChooseSites() {
  const Sites& all = partition_.sites;
  sites_ = all;
  if (!data_->isSparse) return;

  sites_.width = static_cast<int>(data_->places.size());
  sites_.weights = Choose(all.weights, 1, weights_);
  sites_.rateCategory = Choose(all.rateCategory, 1, rateCategory_);
  sites_.invariantCodes = Choose(all.invariantCodes, 1, invariantCodes_);
  sites_.proteinModel = Choose(all.proteinModel, 1, proteinModel_);
  // The other sites stay in their full arrays and only the query's places get weight 0. So the
  // vectors of the branch serve as they are, with nothing copied but the weights.
  others_ = all;
  otherWeights_.assign(all.weights, all.weights + all.width);
  for (const int place : data_->places) otherWeights_[place] = 0;
  others_.weights = otherWeights_.data();
  Choose(branchTable_.data(), partition_.siteLength, chosenBranchTable_);
}

void InsertionSites::SetQuery(const QuerySites& query) {
  data_ = &query.partitions[number_];
  ChooseSites();
  ChooseEnd(allLeft_, ends_[kLeft]);
  ChooseEnd(allRight_, ends_[kRight]);
  ChooseEnd({.codes = query.codes + partition_.lower}, ends_[kQuery]);
  point_.resize(sites_.width * partition_.siteLength);
  table_.resize(point_.size());
  pointScaling_.resize(sites_.width);
}

void InsertionSites::LookAwayFrom(PointEnd end, const PointBranches& z, Workspace& workspace) {
  // The two ends that follow in the circle: for kQuery (2) these are kLeft and kRight, for kLeft
  // they are kRight and kQuery.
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

// Many queries ask for them at nearly the same lengths.
BranchDerivatives InsertionSites::GetSlopesWithoutData(double fromEndToEnd, Workspace& workspace) {
  BranchDerivatives slopes = branchSlopes_.Get(fromEndToEnd, [&](double branch) {
    return partition_.kernels->derivatives(partition_.model, partition_.sites, branchTable_.data(),
                                           branch, workspace);
  });
  // The table covers all sites, so those with data are taken off again; their slopes come from the
  // three-way table instead. Without this they would count twice.
  if (sites_.width == 0) return slopes;
  const BranchDerivatives withData = partition_.kernels->derivatives(
      partition_.model, sites_, chosenBranchTable_.data(), fromEndToEnd, workspace);
  slopes.first -= withData.first;
  slopes.second -= withData.second;
  return slopes;
}

BranchDerivatives InsertionSites::GetSlopes(PointEnd end, const PointBranches& z,
                                            Workspace& workspace) {
  BranchDerivatives sum;
  if (sites_.width > 0) {
    sum = partition_.kernels->derivatives(partition_.model, sites_, table_.data(), std::log(z[end]),
                                          workspace);
  }
  // The query's own branch doesn't touch sites without its data. Either half does: their
  // logarithms add up to the whole length, so the slope by the sum is also the slope by each half.
  if (data_->isSparse && end != kQuery) {
    const BranchDerivatives others =
        GetSlopesWithoutData(std::log(z[kLeft]) + std::log(z[kRight]), workspace);
    sum.first += others.first;
    sum.second += others.second;
  }
  return sum;
}

double InsertionSites::EvaluateOwn(double z, double* siteLogs, Workspace& workspace) {
  if (sites_.width == 0) return 0.0;
  const EvaluateTask task = {
      .first = ends_[kQuery].side, .second = Point(), .branch = std::log(z), .siteLogs = siteLogs};
  return partition_.kernels->evaluate(partition_.model, sites_, task, workspace);
}

double InsertionSites::Evaluate(const PointBranches& z, double* siteLogs, Workspace& workspace) {
  // The caller's array covers the whole alignment; from here on it is indexed within the
  // partition, as the places are.
  if (siteLogs != nullptr) siteLogs += partition_.lower;
  double total = 0.0;
  if (data_->isSparse) {
    const EvaluateTask task = {.first = allLeft_,
                               .second = allRight_,
                               .branch = std::log(z[kLeft]) + std::log(z[kRight]),
                               .siteLogs = siteLogs};
    // Goes before the sites with data, so that whatever it writes at the query's places is
    // replaced below.
    total += partition_.kernels->evaluate(partition_.model, others_, task, workspace);
  }
  if (sites_.width == 0) return total;
  // PrepareSlopes may have left the point looking towards another end, or with other values of the
  // halves.
  LookAwayFrom(kQuery, z, workspace);
  chosenLogs_.resize(sites_.width);
  total += EvaluateOwn(z[kQuery], siteLogs != nullptr ? chosenLogs_.data() : nullptr, workspace);
  if (siteLogs == nullptr) return total;
  for (int i = 0; i < sites_.width; ++i) {
    // The chosen sites lie close together, so their logs go back to where they came from: with
    // places 2 and 5, the second one goes to 5.
    siteLogs[data_->isSparse ? data_->places[i] : i] = chosenLogs_[i];
  }
  return total;
}

}  // namespace tarpan
