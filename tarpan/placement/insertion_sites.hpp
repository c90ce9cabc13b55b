#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "tarpan/placement/end_vectors.hpp"
#include "tarpan/placement/query_sites.hpp"
#include "tarpan/placement/slope_table.hpp"

namespace tarpan {

// A query goes into a branch: three branches then meet at a point.
enum PointEnd : int { kLeft, kRight, kQuery };
using PointBranches = std::array<double, 3>;  // their branch values

// A partition of that tree. Sites at which the query has no data depend only on the length from the
// left to the right end, so one table for the branch is all that they need.
class InsertionSites {
 public:
  InsertionSites(const WholeAlignment& alignment, int partition)
      : number_(partition), partition_(alignment.partitions[partition]) {}

  void SetBranch(const BranchEnd& left, const BranchEnd& right, Workspace& workspace);
  void SetQuery(const QuerySites& query);
  bool HasData() const { return !data_->isSparse || !data_->places.empty(); }  // of the query

  // Prepares the derivatives by the branch to one of the ends. The others then keep their values.
  void PrepareSlopes(PointEnd end, const PointBranches& z, Workspace& workspace);
  BranchDerivatives GetSlopes(PointEnd end, const PointBranches& z, Workspace& workspace);

  // The log likelihood at the sites with data, for a value of the query's own branch. Follows
  // PrepareSlopes for that.
  double EvaluateOwn(double z, double* siteLogs, Workspace& workspace);

  // The log likelihood. `siteLogs`, unless null, receives that of each site of the whole alignment,
  // not weighted.
  double Evaluate(const PointBranches& z, double* siteLogs, Workspace& workspace);

 private:
  // An end at the sites where the query has data. Values are copied unless these are all.
  struct ChosenEnd {
    Side side;
    std::vector<std::uint8_t> codes;
    common::AlignedVector<double> vector;
    std::vector<int> scaling;
  };
  template <class Values>
  auto Choose(const typename Values::value_type* all, std::size_t length, Values& chosen) const;
  void ChooseEnd(const Side& all, ChosenEnd& end) const;
  void ChooseSites();
  BranchDerivatives GetSlopesWithoutData(double fromEndToEnd, Workspace& workspace);
  // Computes what is seen from the point towards the other two ends.
  void LookAwayFrom(PointEnd end, const PointBranches& z, Workspace& workspace);
  Side Point() const { return {.vector = point_.data(), .scaling = pointScaling_.data()}; }

  int number_;
  const WholePartition& partition_;
  Side allLeft_, allRight_;
  // The derivatives by the length from end to end: of all sites, and of those with data.
  common::AlignedVector<double> branchTable_, chosenBranchTable_;
  SlopeTable branchSlopes_;

  const QuerySites::Places* data_ = nullptr;  // where the query has any
  Sites sites_, others_;
  std::vector<int> weights_, rateCategory_, invariantCodes_, proteinModel_, otherWeights_;
  std::array<ChosenEnd, 3> ends_;

  common::AlignedVector<double> point_, table_;
  std::vector<int> pointScaling_;
  std::vector<double> chosenLogs_;
};

}  // namespace tarpan
