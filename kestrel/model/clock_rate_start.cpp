/*
 * Finds a clock rate that agrees with the dates on a chain's calibrated trees and fits the trees
 * to it. UpdateClockRate intersects the ranges that the trees allow, lets SetRate choose or refuse
 * a rate, and then updates the trees, the species tree and the relaxed clocks in that order.
 * RenewAges goes the other way and sets the node ages from the rate already stored. All of it
 * works on copy 0 of the chain's state.
 */
#include "kestrel/model/clock_rate_start.hpp"

#include <algorithm>
#include <limits>
#include <string>
#include <vector>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/model/derived_values.hpp"
#include "kestrel/model/relaxed_clocks.hpp"
#include "kestrel/model/species_trees.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/priors.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/trees/calibrated_clock.hpp"
#include "kestrel/trees/clock_trees.hpp"

namespace kestrel {
namespace {

// Rates per year are tiny: what counts as equal shrinks with them.
bool IsSameRate(KesFlt a, KesFlt b) { return AreDoublesEqual(a, b, 1e-4 * std::min(1.0, b)); }

// Starts out as wide as possible, so that each tree can only narrow it.
struct RateRange {
  KesFlt lower = 0.0;
  KesFlt upper = std::numeric_limits<KesFlt>::max();

  bool Contains(KesFlt rate) const { return IsRateWithin(rate, lower, upper); }
  // A range from 0.01 to 0.04 starts at 0.01. Without a lower limit the rate may not be 0, so 0 to
  // 0.04 starts at 0.02.
  KesFlt StartRate() const { return lower > 0.0 ? lower : upper / 2.0; }
};

std::string Text(KesFlt rate) {
  // Six decimals would show a rate of 2.5e-9 as zero; the short form keeps its digits.
  return common::Format(rate > 0.0 && rate < 1e-4 ? "%g" : "%f", rate);
}

std::vector<BinaryTree*> CalibratedTrees(int chain) {
  std::vector<BinaryTree*> trees;
  for (int i = 0; i < numTrees(); ++i) {
    BinaryTree& tree = GetTreeFromIndex(i, chain, 0);
    if (tree.isCalibrated) trees.push_back(&tree);
  }
  return trees;
}

RateRange AllowedRange(const std::vector<BinaryTree*>& trees) {
  RateRange range;
  for (BinaryTree* tree : trees) {
    KesFlt lower = 0.0;
    KesFlt upper = 0.0;
    findAllowedClockrate(*tree, lower, upper);
    // The highest lower limit and the lowest upper one remain. Trees that contradict each other
    // leave lower above upper, which SetRate looks for.
    range.lower = std::max(range.lower, lower);
    range.upper = std::min(range.upper, upper);
  }
  return range;
}

// Relaxed clocks keep the rates of branches whose lengths have changed.
void KeepBranchRates(int chain) {
  EditableState state(chain, 0);
  for (const Param& param : params) {
    if (!HasEffectiveLengths(param)) continue;
    if (param.paramType == PARAM_IGRBRANCHLENS) {
      const ParamRow row = state.Change(param);
      for (const TreeNode* node : state.Tree(param).allDownPass) {
        // The values are the rates and the sub-values the effective lengths: a rate of 1.5 on a
        // branch of 0.2 gives 0.3.
        row.subValues[node->index] = row.values[node->index] * node->length;
      }
    }
    RefreshDerived(param, state);
  }
}

// Sets the rate; ERROR after a message when it doesn't fit.
Status SetRate(int chain, KesFlt requestedRate, const RateRange& range, const ModelParams& settings,
               KesFlt& rate) {
  // With two chains per run, chain 5 is chain 1 of run 2; the messages count both from 0.
  const int run = chain / chainParams.numChains;
  const int chainOfRun = chain % chainParams.numChains;
  // A fixed date leaves each tree a single rate, which rounding may change.
  if (range.lower > range.upper && !IsSameRate(range.lower, range.upper)) {
    return Refuse("ERROR: Calibrated trees require uncomatable clockrates for run:%d chain:%d.\n",
                  run, chainOfRun);
  }
  if (const std::optional<KesFlt> fixedRate = FixedValue(settings, kClockRatePr)) {
    // Written before it is checked, so after an error the caller has to reset it. A fixed prior
    // comes before a request, which may only repeat it.
    rate = *fixedRate;
    if (!range.Contains(rate)) {
      return Refuse(
          "ERROR: Calibrated trees require clockrate in range from %s to %s, while clockrate prior "
          "is fixed to:%s for run:%d chain:%d.\n",
          Text(range.lower).c_str(), Text(range.upper).c_str(), Text(rate).c_str(), run,
          chainOfRun);
    }
    if (requestedRate > 0.0 && !IsSameRate(requestedRate, rate)) {
      return Refuse("ERROR: Requested clockrate:%s does not match fixed clockrate prior :%s.\n",
                    Text(requestedRate).c_str(), Text(rate).c_str());
    }
  } else if (requestedRate > 0.0) {
    rate = requestedRate;
    if (!range.Contains(rate)) {
      return Refuse(
          "ERROR: Calibrated trees require clockrate in range from %s to %s, while requested "
          "clockrate is:%s for run:%d chain:%d.\n",
          Text(range.lower).c_str(), Text(range.upper).c_str(), Text(rate).c_str(), run,
          chainOfRun);
    }
  } else if (!range.Contains(rate)) {
    // Nothing is fixed or requested: a stored rate that fits is kept, and only one outside the
    // range is replaced.
    rate = range.StartRate();
  }
  return NO_ERROR;
}

}  // namespace

Status UpdateClockRate(int chain, KesFlt requestedRate) {
  const std::vector<BinaryTree*> trees = CalibratedTrees(chain);
  if (trees.empty()) return NO_ERROR;
  // The first tree's first division speaks for all calibrated trees: its rate and its prior are
  // used for every one.
  const int division = trees[0]->divisions[0];
  KesFlt& rate = GetParamVals(*modelSettings[division].clockRateParam, chain, 0)[0];
  // `rate` refers to the stored value, which SetRate may overwrite, so the old one is saved first.
  const KesFlt oldRate = rate;
  if (requestedRate > 0.0) {
    const std::optional<KesFlt> fixedRate = FixedValue(modelParams[division], kClockRatePr);
    // Comes before AllowedRange, which has to see the trees after this change. A fixed rate takes
    // the place of the requested one, as it does in SetRate.
    for (BinaryTree* tree : trees) MakeRoomForClockrate(*tree, fixedRate.value_or(requestedRate));
  }
  if (SetRate(chain, requestedRate, AllowedRange(trees), modelParams[division], rate) != NO_ERROR) {
    rate = 0.0;
    return ERROR;
  }
  // A negative request asks for work only if the rate had to change. A request of 0 also leaves
  // the choice to SetRate but always updates the trees.
  if (requestedRate < 0.0 && IsSameRate(oldRate, rate)) return NO_ERROR;
  for (BinaryTree* tree : trees) UpdateTreeWithClockrate(*tree, rate);
  if (modelSettings[division].speciesTreeParam != nullptr) RefitSpeciesTree(chain);
  // Last, because the effective lengths depend on the final branch lengths.
  KeepBranchRates(chain);
  return NO_ERROR;
}

void RenewAges(int chain) {
  for (BinaryTree* tree : CalibratedTrees(chain)) {
    const int division = tree->divisions[0];
    // Each tree goes by the rate of its own first division here.
    SetNodeAges(*tree, GetParamVals(*modelSettings[division].clockRateParam, chain, 0)[0]);
    // Sampled lengths aren't the user's any more.
    tree->userBrlens = modelParams[division].clockPrior == "Fixed";
  }
}

bool IsRateWithin(KesFlt rate, KesFlt minRate, KesFlt maxRate) {
  // The tolerance follows the limit, not the rate: at a limit of 1e-8 it is 1e-12, and from 1
  // upwards it stays at 1e-4.
  return (rate >= minRate || IsSameRate(rate, minRate)) &&
         (rate <= maxRate || IsSameRate(rate, maxRate));
}

}  // namespace kestrel
