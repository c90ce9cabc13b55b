#include "kestrel/moves/rate_groups.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "kestrel/base/growth_functions.hpp"
#include "kestrel/moves/value_steps.hpp"
#include "kestrel/numerics/prior_densities.hpp"

namespace kestrel {
namespace {

constexpr KesFlt kMinRate = 1e-6F;

struct Group {
  std::vector<int> rates;  // which of the six
  KesFlt total = 0.0;      // the sum of these equal rates

  int Size() const { return static_cast<int>(rates.size()); }
};
using Groups = std::vector<Group>;

Groups GroupsOf(const ParamRow& row) {
  Groups groups(GetKFromGrowthFxn(row.intValues.first<6>()));
  for (int rate = 0; rate < 6; ++rate) {
    Group& group = groups[row.intValues[rate]];
    group.rates.push_back(rate);
    group.total += row.values[rate];
  }
  return groups;
}

void Store(const Groups& groups, const ParamRow& row, Try& attempt) {
  for (int i = 0; i < static_cast<int>(groups.size()); ++i) {
    for (const int rate : groups[i].rates) {
      row.values[rate] = groups[i].total / groups[i].Size();
      row.intValues[rate] = i;
    }
  }
  UpdateGrowthFxn(row.intValues.first<6>());
  if (*std::ranges::min_element(row.values) < kMinRate) attempt.abortMove = YES;
}

// Two groups share a total. Their shares come from a Dirichlet distribution with this shape for
// each rate.
void DrawTotals(Group& one, Group& other, KesFlt shape, Seed& seed) {
  const KesFlt total = one.total + other.total;
  std::array<KesFlt, 2> shares{};
  DirichletRandomVariable(std::array{shape * one.Size(), shape * other.Size()}, shares, seed);
  one.total = shares[0] * total;
  other.total = shares[1] * total;
}
KesFlt LnDensityOfTotals(const Group& one, const Group& other, KesFlt shape) {
  const KesFlt total = one.total + other.total;
  return LnProbDirichlet(std::array{shape * one.Size(), shape * other.Size()},
                         std::array{one.total / total, other.total / total}) -
         std::log(total);
}

// How likely a grouping is split, or merged, when it can be.
KesFlt ChanceOfStep(int numGroups) { return numGroups == 1 || numGroups == 6 ? 1.0 : 0.5; }

int CountSplittable(const Groups& groups) {
  const auto isSplittable = [](const Group& group) { return group.Size() > 1; };
  return static_cast<int>(std::ranges::count_if(groups, isSplittable));
}

// In how many ways a group of this size can be made from two.
int WaysToSplit(int size) { return (1 << (size - 1)) - 1; }

// ln of the probability to pick a way to merge two groups, over that to pick the way back.
KesFlt LnMergeOverSplit(const Groups& split, const Groups& merged, int mergedSize) {
  const auto numSplit = static_cast<int>(split.size());
  const KesFlt merge = 2.0 * ChanceOfStep(numSplit) / (numSplit * (numSplit - 1));
  const KesFlt back =
      ChanceOfStep(numSplit - 1) / CountSplittable(merged) / WaysToSplit(mergedSize);
  return std::log(merge / back);
}

void Split(Groups& groups, Try& attempt) {
  Seed& seed = attempt.seed;
  const KesFlt shape = attempt.tuning[0];
  const Groups merged = groups;
  int skip = RandomIndex(CountSplittable(groups), seed);
  const auto isPicked = [&skip](const Group& group) { return group.Size() > 1 && skip-- == 0; };
  Group& former = *std::ranges::find_if(groups, isPicked);
  const int size = former.Size();

  // The first rate stays. Each bit says of another one whether it leaves.
  const int leaving = 1 + RandomIndex(WaysToSplit(size), seed);
  Group staying = {{former.rates[0]}, former.total};
  Group left;
  for (int i = 1; i < size; ++i) {
    Group& group = (leaving >> (i - 1) & 1) != 0 ? left : staying;
    group.rates.push_back(former.rates[i]);
  }
  DrawTotals(staying, left, shape, seed);
  attempt.lnProposalRatio = -LnDensityOfTotals(staying, left, shape);
  former = staying;
  groups.push_back(left);
  attempt.lnProposalRatio += LnMergeOverSplit(groups, merged, size);
}

void Merge(Groups& groups, Try& attempt) {
  const int count = static_cast<int>(groups.size());
  const Groups split = groups;
  const int taken = RandomIndex(count, attempt.seed);
  std::swap(groups[taken], groups.back());
  const Group last = groups.back();
  groups.pop_back();
  Group& other = groups[RandomIndex(count - 1, attempt.seed)];
  attempt.lnProposalRatio = LnDensityOfTotals(other, last, attempt.tuning[0]);
  other.rates.insert(other.rates.end(), last.rates.begin(), last.rates.end());
  other.total += last.total;
  attempt.lnProposalRatio -= LnMergeOverSplit(split, groups, other.Size());
}

}  // namespace

void Move_Revmat_SplitMerge1(Try& attempt) {
  const ParamRow row = attempt.now.Change(attempt.param);
  Groups groups = GroupsOf(row);
  const auto count = groups.size();
  const bool splits = count == 1 || (count < 6 && RandomNumber(attempt.seed) >= 0.5);
  splits ? Split(groups, attempt) : Merge(groups, attempt);
  Store(groups, row, attempt);
}

// Moves one rate to another group, or to a new one, with a part of its group's total.
void Move_Revmat_SplitMerge2(Try& attempt) {
  Seed& seed = attempt.seed;
  const KesFlt shape = attempt.tuning[0];
  const ParamRow row = attempt.now.Change(attempt.param);
  Groups groups = GroupsOf(row);
  const int companion = RandomIndex(6, seed);
  int mover = RandomIndex(5, seed);
  if (mover == companion) mover = 5;
  const int from = row.intValues[mover];
  int to = row.intValues[companion];
  const bool leaves = from == to;  // the group that it shares with its companion
  const auto numFormer = static_cast<int>(groups.size());
  if (leaves) to = RandomIndex(numFormer, seed);
  if (to == from) {
    to = numFormer;
    groups.emplace_back();
  }
  Group& rest = groups[from];
  Group& joined = groups[to];

  std::erase(rest.rates, mover);
  Group moving = {{mover}};
  std::swap(moving.total, rest.total);
  if (!rest.rates.empty()) {
    DrawTotals(moving, rest, shape, seed);
    attempt.lnProposalRatio -= LnDensityOfTotals(moving, rest, shape);
  }
  if (!joined.rates.empty()) attempt.lnProposalRatio += LnDensityOfTotals(moving, joined, shape);
  joined.rates.push_back(mover);
  joined.total += moving.total;
  if (rest.rates.empty()) groups.erase(groups.begin() + from);
  // A rate that leaves picks one of as many ways as there are groups.
  attempt.lnProposalRatio += leaves ? std::log(numFormer) : -std::log(groups.size());
  Store(groups, row, attempt);
}

void Move_Revmat_DirMix(Try& attempt) {
  const ParamRow row = attempt.now.Change(attempt.param);
  Groups groups = GroupsOf(row);
  if (groups.size() == 1) {
    attempt.abortMove = YES;
    return;
  }
  std::vector<KesFlt> totals;
  for (const Group& group : groups) totals.push_back(group.total);
  DrawShares(totals, attempt.tuning[0] * static_cast<KesFlt>(totals.size()), kMinRate, attempt);
  for (std::size_t i = 0; i < totals.size(); ++i) groups[i].total = totals[i];
  Store(groups, row, attempt);
}

}  // namespace kestrel
