#include "kestrel/model/clock_tree_priors.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/numerics/prior_densities.hpp"
#include "kestrel/numerics/special_functions.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/priors.hpp"
#include "kestrel/trees/clock_trees.hpp"

namespace kestrel {
namespace {

KesFlt LnPairs(KesFlt lineages) { return std::log(lineages * (lineages - 1.0) / 2.0); }

// Of the real root, unless a calibration dates it.
KesFlt LnTreeAge(const BinaryTree& tree, KesFlt age) {
  if (tree.root->left->isDated) return 0.0;
  const Prior prior = PriorOf(modelParams[tree.divisions[0]], kTreeAgePr);
  return prior.Is(kFixed) ? 0.0 : prior.LnDensity(age);
}

// The undated nodes between a node and the dated nodes and tips below it. Terminal j in the order
// of their ages, but for the youngest and the oldest, draws a node's age between its own and that
// of the top; going back in time, each node joins two of the lineages at random.
KesFlt LnDatedSubtree(TreeNode* top, KesFlt clockRate) {
  std::vector<KesFlt> terminals;
  std::vector<KesFlt> joins;
  for (const TreeNode* node : GetDatedNodes(top)) {
    const bool isTerminal = node->isDated || node->left == nullptr;
    (isTerminal ? terminals : joins).push_back(node->nodeDepth);
  }
  std::ranges::sort(terminals);
  std::ranges::sort(joins);
  KesFlt sum = 0.0;
  std::size_t joined = 0;
  for (std::size_t j = 1; j < terminals.size(); ++j) {
    // Terminal j can have drawn any of the ages above its own that no older one has drawn: as many
    // as there are lineages below it.
    while (joined < joins.size() && joins[joined] < terminals[j]) {
      sum -= LnPairs(static_cast<KesFlt>(j - joined++));
    }
    if (j + 1 == terminals.size()) break;
    sum += std::log(static_cast<KesFlt>(j - joined));
    sum -= std::log((top->nodeDepth - terminals[j]) / clockRate);
  }
  while (joined < joins.size()) {
    sum -= LnPairs(static_cast<KesFlt>(terminals.size() - joined++));
  }
  return sum;
}

// Probability density that a lineage of age t has exactly one descendant, when a share of the
// species is sampled.
KesFlt LnP1Subsample(KesFlt t, KesFlt speciation, KesFlt extinction, KesFlt share) {
  const KesFlt exponent = (extinction - speciation) * t;
  const KesFlt rest = (1.0 - share) * speciation - extinction;
  return exponent + 2.0 * std::log((speciation - extinction) /
                                   (rest * std::exp(exponent) + share * speciation));
}

struct BirthDeath {
  KesFlt speciation;
  KesFlt extinction;
  KesFlt share;  // of the species that is sampled

  bool IsCritical() const { return AreDoublesEqual(speciation, extinction, kZero); }
};

// Sorted ages of the interior nodes, the root's last.
using Ages = std::vector<KesFlt>;

KesFlt LnRandomSample(const Ages& ages, const BirthDeath& rates) {
  const auto& [l, m, f] = rates;
  const KesFlt root = ages.back();
  KesFlt sum = std::log(static_cast<KesFlt>(ages.size() + 1));
  if (rates.IsCritical()) {
    sum -= std::log(l * f * root + 1.0);
    for (const KesFlt age : ages) sum += std::log(l * f) - 2.0 * std::log(l * f * age + 1.0);
    return sum;
  }
  const KesFlt decay = std::exp((m - l) * root);
  sum += std::log(l - m) + (m - l) * root - std::log(decay * ((1.0 - f) * l - m) + l * f);
  for (const KesFlt age : ages) sum += std::log(l * f) + LnP1Subsample(age, l, m, f);
  return sum;
}

// Given the age of the root, the ages of all other nodes of the species are independent. Those that
// the sample leaves out are younger than `oldestLeftOut`.
KesFlt LnChosenSample(const Ages& ages, const BirthDeath& rates, KesFlt oldestLeftOut) {
  const auto& [l, m, f] = rates;
  // Share of the nodes that are younger than t, times a constant.
  const auto lnYounger = [l = l, m = m](KesFlt t) {
    const KesFlt decay = std::exp((m - l) * t);
    return std::log((1.0 - decay) / (l - m * decay));
  };
  const auto numSampled = static_cast<KesFlt>(ages.size() + 1);
  const KesFlt numSpecies = std::floor(numSampled / f + 0.5);
  const KesFlt lnAll = lnYounger(ages.back());
  KesFlt sum =
      std::log(numSampled) + (numSpecies - numSampled) * (lnYounger(oldestLeftOut) - lnAll);
  for (std::size_t i = 0; i + 1 < ages.size(); ++i) {
    sum += LnP1Subsample(ages[i], l, m, 1.0) - lnAll;
  }
  return sum;
}

KesFlt LnCalibrations(const BinaryTree& tree, KesFlt clockRate) {
  KesFlt sum = 0.0;
  for (const TreeNode* node : tree.allDownPass) {
    if (!node->isDated) continue;
    const Calibration& calibration = *node->calib;
    if (calibration.prior == CALIB_OFFSETEXPONENTIAL) {
      const KesFlt age = node->nodeDepth / clockRate;
      sum += LnPriorProbExponential(age - calibration.offset, {&calibration.lambda, 1});
    } else if (calibration.prior == CALIB_UNIFORM) {
      sum -= std::log(calibration.max - calibration.min);
    }
  }
  return sum;
}

KesFlt LnCoalescence(const BinaryTree& tree, int division, const ChainState& state,
                     KesFlt clockRate) {
  const ModelInfo& model = modelSettings[division];
  const ModelParams& settings = modelParams[division];
  const KesFlt theta = PloidyFactor(settings.ploidy) * state.Value(model.popSize, 1.0);
  const KesFlt growth =
      FixedValue(settings, kGrowthPr).value_or(state.Value(model.growthRateParam, 0.0));
  return LnCoalescencePriorPr(tree, clockRate, theta, growth);
}

KesFlt LnBirthDeath(const BinaryTree& tree, int division, const ChainState& state,
                    KesFlt clockRate) {
  const ModelInfo& model = modelSettings[division];
  const ModelParams& settings = modelParams[division];
  KesFlt lnPrior = 0.0;
  if (LnBirthDeathPriorPr(
          tree, lnPrior, settings.sampleStrat, clockRate, state.Value(model.speciationRates, 1.0),
          state.Value(model.extinctionRates, 0.0), settings.sampleProb) == NO_ERROR) {
    return lnPrior;
  }
  PrintMessage("Problem calculating prior for birth-death process\n");
  return kLnZero;
}

}  // namespace

KesFlt LnClockTree(const Param& brlens, const ChainState& state) {
  const BinaryTree& tree = state.Tree(brlens);
  const int division = brlens.relParts[0];
  const KesFlt clockRate = state.Value(modelSettings[division].clockRateParam, 1.0);
  const KesFlt lnCalibrations = tree.isCalibrated ? LnCalibrations(tree, clockRate) : 0.0;
  switch (brlens.paramId) {
    case kBrlensClockUniform:
      return lnCalibrations + LnUniformPriorPr(tree, clockRate);
    case kBrlensClockCoalescence:
      return lnCalibrations + LnCoalescence(tree, division, state, clockRate);
    case kBrlensClockBirthDeath:
      return lnCalibrations + LnBirthDeath(tree, division, state, clockRate);
    default:
      return lnCalibrations;
  }
}

KesFlt LnUniformPriorPr(const BinaryTree& tree, KesFlt clockRate) {
  const TreeNode* root = tree.root->left;
  const KesFlt age = root->nodeDepth / clockRate;
  const KesFlt lnTreeAge = LnTreeAge(tree, age);
  const auto isDatedBelow = [root](const TreeNode* node) { return node->isDated && node != root; };
  if (std::ranges::none_of(tree.allDownPass, isDatedBelow)) {
    const int n = tree.nIntNodes + 1;
    return lnTreeAge + (n - 1) * std::log(2.0) + (2 - n) * std::log(age) - std::log(n - 1) -
           LnFactorial(n);
  }
  KesFlt sum = lnTreeAge;
  for (TreeNode* node : tree.intDownPass) {
    if (node == root || node->isDated) sum += LnDatedSubtree(node, clockRate);
  }
  return sum;
}

Status LnBirthDeathPriorPr(const BinaryTree& tree, KesFlt& lnPrior, const std::string& sampleStrat,
                           KesFlt clockRate, KesFlt netSpeciation, KesFlt relativeExtinction,
                           KesFlt sampleProb) {
  const KesFlt speciation = netSpeciation / (1.0 - relativeExtinction);
  const BirthDeath rates = {speciation, speciation * relativeExtinction, sampleProb};
  Ages ages;
  for (const TreeNode* node : tree.intDownPass) ages.push_back(node->nodeDepth / clockRate);
  std::ranges::sort(ages);
  const auto n = static_cast<int>(ages.size()) + 1;
  // Every order of joining the tips is equally likely.
  lnPrior = (n - 1) * std::log(2.0) - LnFactorial(n);
  if (sampleStrat == "Random") {
    lnPrior += LnRandomSample(ages, rates);
    return NO_ERROR;
  }
  const bool isCluster = sampleStrat == "Cluster";
  if (!isCluster && sampleStrat != "Diversity") {
    KestrelPrint("\n   ERROR: Sampling strategy for birth-death process not implemented.\n");
    return ERROR;
  }
  if (rates.IsCritical()) {
    KestrelPrint("\n   ERROR: Critical branchin process for %s sampling not implemented\n",
                 isCluster ? "cluster" : "diversity");
    return ERROR;
  }
  const KesFlt oldestLeftOut = isCluster && n > 2 ? ages[n - 3] : ages[0];
  lnPrior += LnChosenSample(ages, rates, oldestLeftOut);
  return NO_ERROR;
}

KesFlt PloidyFactor(const std::string& ploidy) {
  if (ploidy == "Diploid") return 4.0;
  return ploidy == "Zlinked" ? 3.0 : 2.0;
}

KesFlt LnCoalescencePriorPr(const BinaryTree& tree, KesFlt clockRate, KesFlt theta, KesFlt growth) {
  struct Event {
    KesFlt time;
    int lineages;  // one more at a tip, one fewer at an interior node
  };
  std::vector<Event> events;
  for (const TreeNode* node : tree.allDownPass) {
    if (node == tree.root) continue;
    events.push_back({node->nodeDepth / clockRate, node->left == nullptr ? 1 : -1});
  }
  std::ranges::sort(events, [](const Event& a, const Event& b) {
    return a.time != b.time ? a.time < b.time : a.lineages > b.lineages;
  });
  // Over many units of time, a low growth rate matters too.
  constexpr KesFlt kNoGrowth = 1e-6;
  const bool isConstant =
      std::abs(growth) <= kNoGrowth && std::abs(growth) * events.back().time <= kNoGrowth;
  // Time in units of the population that there was. Beyond the bound no tree has any probability.
  const auto scaled = [=](KesFlt t) {
    return isConstant ? t : std::exp(std::min(growth * t, 600.0)) / growth;
  };
  KesFlt sum = tree.nIntNodes * std::log(2.0 / theta);
  KesFlt lineages = 0.0;
  KesFlt before = 0.0;
  for (const Event& event : events) {
    sum -= lineages * (lineages - 1.0) * (scaled(event.time) - scaled(before)) / theta;
    if (event.lineages < 0 && !isConstant) sum += growth * event.time;
    lineages += event.lineages;
    before = event.time;
  }
  return sum;
}

}  // namespace kestrel
