/*
 * Proposes new values for relaxed clocks: events along branches, rates and lengths of branches,
 * and the variances behind them. A move changes attempt.now through Change and accounts for
 * unequal chances of the way there and back in attempt.lnProposalRatio. When a value drawn here is
 * out of range, attempt.abortMove is set but the code goes on and stores it, so the state of an
 * aborted try must not be kept. Trees are only read.
 */
#include "kestrel/moves/relaxed_clock.hpp"

#include <algorithm>
#include <cmath>
#include <span>

#include "kestrel/model/parameter_types.hpp"
#include "kestrel/model/prior_terms.hpp"
#include "kestrel/moves/value_steps.hpp"
#include "kestrel/numerics/prior_densities.hpp"
#include "kestrel/trees/binary_tree.hpp"

namespace kestrel {
namespace {

// Above 0, because SpreadRates divides by a deviation that comes from the variance.
constexpr KesFlt kLeastVariance = 1e-5F;
constexpr KesFlt kMostVariance = 100'000.0;
constexpr Range kAutocorrelatedRates = {1e-6F, 100.0};

const TreeNode& RandomBranch(Try& attempt) {
  const std::span<TreeNode* const> branches = NodesWithBranch(attempt.now.Tree(attempt.param));
  return *branches[RandomIndex(static_cast<int>(branches.size()), attempt.seed)];
}

// One of all events on the tree. Without any, the move fails.
struct EventPlace {
  BranchEvents* branch = nullptr;  // null when there are none
  std::size_t number = 0;
  // Needs a branch. After a sort the number may stand for another event.
  CppEvent& Event() const { return (*branch)[number]; }
};

EventPlace RandomEvent(Try& attempt) {
  const ParamRow row = attempt.now.Change(attempt.param);
  const std::span<TreeNode* const> branches = NodesWithBranch(attempt.now.Tree(attempt.param));
  std::size_t total = 0;
  for (const TreeNode* node : branches) total += row.events[node->index].size();
  if (total == 0) {
    attempt.abortMove = YES;
    return {};
  }
  // One number runs through all branches. With 2, 0 and 3 events, a 3 passes the first two, skips
  // the empty branch and ends as 1, the second event of the third branch.
  std::size_t number = RandomIndex(static_cast<int>(total), attempt.seed);
  for (const TreeNode* node : branches) {
    BranchEvents& events = row.events[node->index];
    if (number < events.size()) return {&events, number};
    number -= events.size();
  }
  return {};
}

void SortByPosition(BranchEvents& events) { std::ranges::sort(events, {}, &CppEvent::position); }

KesFlt Sigma(const Try& attempt) {
  return attempt.now.Value(ModelOf(attempt.param).cppMultDevParam, 1.0);
}

// The new multiplier of an event, from its prior. One that isn't allowed aborts the try.
KesFlt DrawRateMult(Try& attempt) {
  const KesFlt rateMult = LogNormalRandomVariable(0.0, Sigma(attempt), attempt.seed);
  if (rateMult < attempt.param.min || rateMult > attempt.param.max) attempt.abortMove = YES;
  return rateMult;
}

void MultiplyVariance(Try& attempt) {
  const Range range = BoundsOr({kLeastVariance, kMostVariance}, PriorOf(attempt.param));
  MultiplyValue(attempt.now.Change(attempt.param).values[0], range, attempt);
}

// The distribution of the logarithm of an autocorrelated rate.
struct LnRate {
  // Log-normal with the ancestor's rate as its mean, not its median: hence the half of lnVariance
  // taken off. An ancestor rate of 1 and a variance of 0.2 give lnVariance 0.1823, mean -0.0912
  // and deviation 0.427.
  LnRate(KesFlt ancestorRate, KesFlt variance) {
    const KesFlt lnVariance = std::log1p(variance / (ancestorRate * ancestorRate));
    mean = std::log(ancestorRate) - lnVariance / 2.0;
    deviation = std::sqrt(lnVariance);
  }
  KesFlt mean;
  KesFlt deviation;
};

// After a change of the variance, each rate keeps its place in its distribution.
void SpreadRates(Try& attempt, const Param& branchRates) {
  const KesFlt variance = attempt.now.Values(attempt.param)[0];
  const KesFlt formerVariance = attempt.before.Values(attempt.param)[0];
  const std::span<KesFlt> rates = attempt.now.Change(branchRates).values;
  const std::span<const KesFlt> formerRates = attempt.before.Values(branchRates);
  const std::span<TreeNode* const> branches = NodesWithBranch(attempt.now.Tree(branchRates));
  // Ancestors come first.
  for (auto p = branches.rbegin(); p != branches.rend(); ++p) {
    const TreeNode& node = **p;
    const LnRate former(formerRates[node.anc->index], formerVariance * node.length);
    // The ancestor's rate is the new one already, so its shift passes down the tree.
    const LnRate now(rates[node.anc->index], variance * node.length);
    const KesFlt scale = now.deviation / former.deviation;
    const KesFlt lnFormerRate = std::log(formerRates[node.index]);
    // The distance from the mean, counted in deviations, stays. When a small variance grows
    // fourfold, the deviation about doubles and so does that distance on the log scale.
    const KesFlt lnRate = now.mean + scale * (lnFormerRate - former.mean);
    rates[node.index] = std::exp(lnRate);
    // The derivative of the new rate by the former one is scale * new / former. A rate depends on
    // its own former value and on its ancestors, so the product of these terms is the whole
    // determinant.
    attempt.lnProposalRatio += std::log(scale) + lnRate - lnFormerRate;
    const auto& [min, max] = kAutocorrelatedRates;
    if (rates[node.index] < min || rates[node.index] > max) attempt.abortMove = YES;
  }
}

}  // namespace

void Move_AddDeleteCPPEvent(Try& attempt) {
  const TreeNode& node = RandomBranch(attempt);
  BranchEvents& events = attempt.now.Change(attempt.param).events[node.index];
  const KesFlt numEvents = static_cast<KesFlt>(events.size());
  // A branch without events can only get one, which is as often as both ways together elsewhere.
  if (!events.empty() && RandomNumber(attempt.seed) >= 0.5) {
    const int number = RandomIndex(static_cast<int>(events.size()), attempt.seed);
    const KesFlt lnDensity = LnProbLogNormal(0.0, Sigma(attempt), events[number].rateMult);
    events.erase(events.begin() + number);
    // The way back draws this multiplier and a place on the branch, against picking one of the
    // events here. If the last event goes, the way back is certain instead of one in two, which
    // adds ln 2.
    attempt.lnProposalRatio = lnDensity + std::log(numEvents / node.length);
    if (events.empty()) attempt.lnProposalRatio += std::log(2.0);
    return;
  }
  // Adding is certain here, while the deletion that undoes it has a chance of one half.
  if (events.empty()) attempt.lnProposalRatio = std::log(0.5);
  const KesFlt rateMult = DrawRateMult(attempt);
  events.push_back({RandomNumber(attempt.seed), rateMult});
  SortByPosition(events);
  // The reverse of a deletion. On an empty branch of length 2 this gives ln(0.5) + ln(2 / 1) less
  // the log density, and deleting again gives the log density + ln(1 / 2) + ln 2: the two cancel.
  attempt.lnProposalRatio +=
      std::log(node.length / (numEvents + 1.0)) - LnProbLogNormal(0.0, Sigma(attempt), rateMult);
}

// The new position is uniform from 0 to 1 whatever the old one was, so the proposal ratio needs no
// term.
void Move_CPPEventPosition(Try& attempt) {
  const EventPlace place = RandomEvent(attempt);
  if (place.branch == nullptr) return;
  place.Event().position = RandomNumber(attempt.seed);
  SortByPosition(*place.branch);
}

void Move_CPPRateMultiplierRnd(Try& attempt) {
  const EventPlace place = RandomEvent(attempt);
  if (place.branch == nullptr) return;
  const KesFlt former = place.Event().rateMult;
  const KesFlt rateMult = DrawRateMult(attempt);
  place.Event().rateMult = rateMult;
  // The multiplier is drawn from its prior, so this ratio cancels the change of that prior.
  attempt.lnProposalRatio =
      LnProbLogNormal(0.0, Sigma(attempt), former) - LnProbLogNormal(0.0, Sigma(attempt), rateMult);
}

void Move_CPPRateMultiplierMult(Try& attempt) {
  const EventPlace place = RandomEvent(attempt);
  if (place.branch == nullptr) return;
  MultiplyValue(place.Event().rateMult, {attempt.param.min, attempt.param.max}, attempt);
}

void Move_CPPRate(Try& attempt) {
  MultiplyValue(attempt.now.Change(attempt.param).values[0], {1e-5F, 100.0}, attempt);
}

void Move_Nu(Try& attempt) {
  MultiplyVariance(attempt);
  // A low variance keeps all rates alike, and they keep it low: to get away, they have to move
  // together. Where the data fix the rates, the variance has to move alone.
  if (RandomNumber(attempt.seed) < 0.5) return;
  // The coin above doesn't depend on the state and needs no term. The variance must be the new one
  // by now, since SpreadRates compares it with attempt.before.
  for (const int reader : PriorReaders(attempt.param)) {
    if (params[reader].paramType == PARAM_TK02BRANCHRATES) SpreadRates(attempt, params[reader]);
  }
}

void Move_IgrVar(Try& attempt) { MultiplyVariance(attempt); }

// Only one rate changes, but it is also the mean for the branches right below it, so their priors
// change too.
void Move_TK02BranchRate(Try& attempt) {
  const TreeNode& node = RandomBranch(attempt);
  MultiplyValue(attempt.now.Change(attempt.param).values[node.index], kAutocorrelatedRates,
                attempt);
}

// The lengths lie in subValues, not in values, under the index of the node below the branch.
void Move_IgrBranchLen(Try& attempt) {
  const TreeNode& node = RandomBranch(attempt);
  MultiplyValue(attempt.now.Change(attempt.param).subValues[node.index], {1e-8F, 100.0}, attempt);
}

}  // namespace kestrel
