/*
 * Computes the ln prior density of one parameter given the rest of a chain's state, and tells
 * which terms depend on a parameter. LnPriorTerm wraps the parameter in a Term and switches on its
 * type to a helper, which reads values, sub-values, trees or events from the state and adds up
 * logs. Several helpers return 0 for a fixed prior, so that the term cancels in a ratio. The
 * relaxed-clock helpers keep their branch densities in a cache that the caller owns. PriorReaders
 * follows the links listed in ReadersInDivision to find the terms to recompute after a change.
 */
#include "kestrel/model/prior_terms.hpp"

#include <algorithm>
#include <array>
#include <cmath>

#include "kestrel/model/clock_tree_priors.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/model/species_trees.hpp"
#include "kestrel/numerics/prior_densities.hpp"
#include "kestrel/numerics/special_functions.hpp"
#include "kestrel/records/m10_sub_values.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/trees/binary_tree.hpp"

namespace kestrel {
namespace {

using Values = std::span<const KesFlt>;

// A parameter in one state, with the settings and the model of its first division.
struct Term {
  // The members are references and views, so a Term must not outlive the parameter or the state.
  // relParts must have an entry, as the first one selects both the settings and the model.
  Term(const Param& p, const ChainState& s)
      : param(p),
        state(s),
        settings(modelParams[p.relParts[0]]),
        model(modelSettings[p.relParts[0]]),
        values(s.Values(p)),
        subValues(s.SubValues(p)) {}

  const Param& param;
  const ChainState& state;
  const ModelParams& settings;
  const ModelInfo& model;
  Values values;
  Values subValues;
};

// Maps ratios from 0 upwards into the range from 0 to below 1: a ratio of 1 gives 0.5, a ratio of
// 3 gives 0.75.
KesFlt Proportion(KesFlt ratio) { return ratio / (1.0 + ratio); }

// The 203 groupings of the six rates are equally likely; given the grouping, the sums of the rates
// of each group are Dirichlet distributed.
KesFlt LnMixedRates(const Term& term) {
  const std::span<const int> groups = term.state.IntValues(term.param);
  std::array<KesFlt, 6> sums{};
  std::array<int, 6> sizes{};
  for (int i = 0; i < 6; ++i) {
    sums[groups[i]] += term.values[i];
    ++sizes[groups[i]];
  }
  const KesFlt alpha = PriorOf(term.settings, kRevRatePr).numbers[0];
  KesFlt sum = LnGamma(6.0 * alpha) - std::log(203.0);
  // Stops at the first empty group, so the groups must be numbered from 0 without gaps. For the
  // groups 0 1 1 0 1 1 with alpha 1 the sizes are 2 and 4, and the sums enter with the powers 1
  // and 3.
  for (int group = 0; group < 6 && sizes[group] > 0; ++group) {
    const KesFlt shape = sizes[group] * alpha;
    sum += (shape - 1.0) * std::log(sums[group]) - LnGamma(shape);
  }
  return sum;
}

KesFlt LnRevmat(const Term& term) {
  if (term.param.paramId == kRevmatMixed) return LnMixedRates(term);
  // Six values are nucleotide rates; another count takes the prior for amino acids.
  const Prior prior = PriorOf(term.settings, term.values.size() == 6 ? kRevMatPr : kAaRevMatPr);
  return prior.Is(kFixed) ? 0.0 : LnProbDirichlet(prior.numbers, term.values);
}

// The prior's density at independent values.
KesFlt LnDensities(const Prior& prior, Values values) {
  KesFlt sum = 0.0;
  for (const KesFlt value : values) sum += prior.LnDensity(value);
  return sum;
}
// Start values may differ from what the prior fixes.
KesFlt LnUnlessFixed(const Prior& prior, Values values) {
  return prior.Is(kFixed) ? 0.0 : LnDensities(prior, values);
}

// Integrating the synonymous rate out of three exponential ratios leaves 3! / (1 + w1 + w2 +
// w3)^4, and the 3! orders of the omegas make it 36. Omegas of 0, 0.5 and 1.5 give 36 / 81.
KesFlt LogOmegaPrior(KesFlt w1, KesFlt w2, KesFlt w3) {
  return std::log(36.0) - 4.0 * std::log(1.0 + w1 + w2 + w3);
}

// Codon models with classes of sites.
KesFlt LnOmegaClasses(const Term& term) {
  const ModelParams& settings = term.settings;
  const Values omegas = term.values;
  const bool hasFreeFrequencies = !PriorOf(settings, kCodonCatFreqPr).Is(kFixed);
  KesFlt sum = 0.0;
  // The ids are tested from the highest down, so this relies on the order Ny98, M3, M10 in the
  // numbering of the ids.
  if (term.param.paramId >= kOmegaM10) {
    const M10SubValues m10(term.subValues);
    if (hasFreeFrequencies) sum += LnProbDirichlet(m10.dirichlet, m10.freqs);
    sum += LnUnlessFixed(PriorOf(settings, kM10BetaPr), m10.betaShapes);
    return sum + LnUnlessFixed(PriorOf(settings, kM10GammaPr), m10.gammaShapes);
  }
  if (hasFreeFrequencies) {
    // The first three sub-values are the class frequencies, the next three their Dirichlet
    // parameters.
    sum += LnProbDirichlet(term.subValues.subspan(3, 3), term.subValues.first(3));
  }
  if (term.param.paramId >= kOmegaM3) {
    // Each omega and the synonymous rate are exponential, and the omegas are in order.
    const bool isFree = !PriorOf(settings, kM3OmegaPr).Is(kFixed);
    return sum + (isFree ? LogOmegaPrior(omegas[0], omegas[1], omegas[2]) : 0.0);
  }
  // Only the first and the third omega have a density; the middle one adds nothing.
  sum += LnUnlessFixed(PriorOf(settings, kNy98Omega1Pr), omegas.first(1));
  return sum + LnUnlessFixed(PriorOf(settings, kNy98Omega3Pr), omegas.subspan(2, 1));
}

KesFlt LnOmega(const Term& term) {
  if (term.param.paramId >= kOmegaNy98) return LnOmegaClasses(term);
  const Prior prior = PriorOf(term.param);
  if (prior.Is(kFixed)) return 0.0;
  // The prior is on the proportion, the proposals move the ratio: hence the last summand.
  const KesFlt omega = term.values[0];
  // With alpha 2 and 3 and an omega of 1, the beta density at 0.5 is 12 * 0.5 * 0.25 = 1.5, and
  // dividing by (1 + 1)^2 gives 0.375 as the density of the ratio.
  const Values alpha = prior.numbers;
  return LnGamma(alpha[0] + alpha[1]) - LnGamma(alpha[0]) - LnGamma(alpha[1]) +
         LnBetaKernel(Proportion(omega), alpha) - 2.0 * std::log(1.0 + omega);
}

// Frequencies of standard characters: the hyperprior, and a symmetric Dirichlet for each character
// with more than two states.
KesFlt LnSymmetricFrequencies(const Term& term) {
  if (term.param.paramId == kSymDirEqual) return 0.0;
  const KesFlt alpha = term.values[0];
  KesFlt sum = LnUnlessFixed(PriorOf(term.settings, kSymDirPr), term.values);
  const Values freqs = term.state.StdStateFreqs(term.param);
  for (const MultistateFreqs& character : term.param.sympi) {
    // The normalizing constant depends on alpha, so it can't be dropped while alpha itself is
    // being sampled. With three states and alpha 2 it is Gamma(6) / Gamma(2)^3 = 120.
    sum += LnGamma(character.numStates * alpha) - character.numStates * LnGamma(alpha);
    for (const KesFlt freq : freqs.subspan(character.offset, character.numStates)) {
      sum += LnPower(freq, alpha - 1.0);
    }
  }
  return sum;
}

KesFlt LnStateFreqs(const Term& term) {
  // The ids of symmetric Dirichlet priors must come first in the numbering, up to and including
  // kSymDirEqual.
  if (term.param.paramId <= kSymDirEqual) return LnSymmetricFrequencies(term);
  return term.param.paramId == kStateFreqDirichlet ? LnProbDirichlet(term.values, term.subValues)
                                                   : 0.0;
}

// Multipliers of several divisions or genes. The second half of the sub-values is the Dirichlet
// prior's parameters.
KesFlt LnMultipliers(const Term& term) {
  // A single multiplier has nothing to share with others. Returning here also avoids reading
  // sub-values, which a fixed multiplier doesn't have.
  if (term.values.size() < 2) return 0.0;
  return LnProbDirichlet(term.subValues.subspan(term.values.size()), term.values);
}

// A k of 5 gives ln 15; a k of 1 or less gives 0, the ln of a single arrangement.
KesFlt LnOddFactorial(int k) {  // of k * (k - 2) * ... * 1
  KesFlt sum = 0.0;
  for (; k > 1; k -= 2) sum += std::log(k);
  return sum;
}

// All unrooted topologies that the locked nodes allow are equally likely. The topology of a clock
// tree belongs to the prior of its node depths.
KesFlt LnTopology(const Term& term) {
  const BinaryTree& tree = term.state.Tree(term.param);
  if (tree.isClock) return 0.0;
  // The nodes that aren't interior are the terminals, the root among them. Seven terminals give 9
  // * 7 * 5 * 3 = 945 trees.
  if (tree.nLockedNodes == 0) return -LnOddFactorial(2 * (tree.nNodes - tree.nIntNodes) - 5);
  // The terminals of each cluster between locked nodes: every cluster resolves on its own.
  std::vector<int> terminals(tree.nodes.size(), 1);
  KesFlt sum = 0.0;
  // Needs children before their ancestors, since each count is the sum of the two below it.
  for (const TreeNode* node : tree.intDownPass) {
    int& count = terminals[node->memIndex];
    count = terminals[node->left->memIndex] + terminals[node->right->memIndex];
    // A cluster ends at a locked node or at the top interior node. Other nodes just pass their
    // count on towards the root.
    if (!node->isLocked && node->anc != tree.root) continue;
    // The cluster counts as a rooted tree: three terminals give 3 resolutions, two give 1. At the
    // top the root isn't in the count, so 2 * count - 3 agrees with the unconstrained 2 * n - 5.
    sum -= LnOddFactorial(2 * count - 3);
    // From here on the resolved cluster is a single terminal of the cluster around it.
    count = 1;
  }
  return sum;
}

KesFlt LnBranchLengths(const Term& term) {
  const ModelParams& settings = term.settings;
  const BinaryTree& tree = term.state.Tree(term.param);
  const int branches = tree.nNodes - 1;
  switch (term.param.paramId) {
    case kBrlensUniform:
      // Depends on the number of branches alone, not on their lengths.
      return -branches * std::log(settings.brlensUni[1] - settings.brlensUni[0]);
    case kBrlensExponential:
      // The product of the exponential densities needs only the total length: three branches of
      // total length 0.6 at rate 10 give 3 * ln(10) - 6.
      return branches * std::log(settings.brlensExp) - settings.brlensExp * TreeLen(tree);
    default:
      return tree.isClock ? LnClockTree(term.param, term.state) : 0.0;
  }
}

KesFlt LnCppEvents(const Term& term) {
  const KesFlt rate = term.state.Value(term.model.cppRateParam, 1.0);
  const KesFlt sigma = term.state.Value(term.model.cppMultDevParam, 1.0);
  const std::span<const BranchEvents> events = term.state.Events(term.param);
  const BinaryTree& tree = term.state.Tree(term.param);
  // Events form a Poisson process along the tree. This is the part for the stretches without
  // events, and it remains when no branch has one; each event then adds ln(rate) and the density
  // of its multiplier.
  KesFlt sum = -rate * TreeLen(tree);
  for (const TreeNode* node : NodesWithBranch(tree)) {
    for (const CppEvent& event : events[node->index]) {
      sum += std::log(rate) + LnProbLogNormal(0.0, sigma, event.rateMult);
    }
  }
  return sum;
}

KesFlt LnTk02Rates(const Term& term, BranchDensities& known) {
  const KesFlt variance = term.state.Value(term.model.tk02VarParam, 1.0);
  KesFlt sum = 0.0;
  for (const TreeNode* node : NodesWithBranch(term.state.Tree(term.param))) {
    // Each rate is judged against that of its ancestor, with a variance that grows with the branch
    // length. The inputs hold everything the density reads, so a cached result can't be out of
    // date. They don't tell which density was used, so one cache must not serve parameters of
    // different types.
    sum += known.Get(
        node->index,
        {term.values[node->anc->index], variance * node->length, term.values[node->index]},
        [](const auto& inputs) { return LnProbTK02LogNormal(inputs[0], inputs[1], inputs[2]); });
  }
  return sum;
}

KesFlt LnIgrLengths(const Term& term, BranchDensities& known) {
  const KesFlt variance = term.state.Value(term.model.igrVarParam, 1.0);
  KesFlt sum = 0.0;
  for (const TreeNode* node : NodesWithBranch(term.state.Tree(term.param))) {
    // With the first input as shape and the second as rate, the gamma has node->length as its mean
    // before truncation: a length of 0.2 and a variance of 0.1 give 2 / 10.
    sum += known.Get(node->index,
                     {node->length / variance, 1.0 / variance, term.subValues[node->index]},
                     [](const auto& inputs) {
                       return LnProbTruncGamma(inputs[0], inputs[1], inputs[2], kMinBranchLength,
                                               kMaxBranchLength);
                     });
  }
  return sum;
}

// The parameters of a division whose terms read one of this type.
std::vector<Param * ModelInfo::*> ReadersInDivision(int paramType) {
  using Info = ModelInfo;
  // Member pointers let the caller apply one list to every division. A helper above that starts to
  // read another parameter needs an entry here, or PriorReaders won't report its term.
  switch (paramType) {
    case PARAM_SPECRATE:
    case PARAM_EXTRATE:
    case PARAM_GROWTH:
      return {&Info::brlensParam};
    case PARAM_POPSIZE:
    case PARAM_CLOCKRATE:
    case PARAM_TOPOLOGY:
    case PARAM_BRLENS:
      return {&Info::brlensParam, &Info::speciesTreeParam};
    case PARAM_CPPRATE:
    case PARAM_CPPMULTDEV:
      return {&Info::cppEventsParam};
    case PARAM_TK02VAR:
      return {&Info::tk02BranchRatesParam};
    case PARAM_IGRVAR:
      return {&Info::igrBranchRatesParam};
    default:
      return {};
  }
}

}  // namespace

// Starts with an empty cache, so every branch density is computed afresh.
KesFlt LnPriorTerm(const Param& param, const ChainState& state) {
  BranchDensities none;
  return LnPriorTerm(param, state, none);
}

KesFlt LnPriorTerm(const Param& param, const ChainState& state, BranchDensities& known) {
  const Term term(param, state);
  switch (param.paramType) {
    case PARAM_TRATIO: {
      // The prior is evaluated at the proportion with no correction for the change of variable,
      // unlike in LnOmega. The local variable has to live until the call returns, as the span
      // points to it.
      const KesFlt proportion = Proportion(term.values[0]);
      return LnUnlessFixed(PriorOf(param), {&proportion, 1});
    }
    case PARAM_REVMAT:
      return LnRevmat(term);
    case PARAM_OMEGA:
      return LnOmega(term);
    case PARAM_STATEFREQ:
      return LnStateFreqs(term);
    case PARAM_SHAPE:
    case PARAM_SWITCHRATES:
    case PARAM_SPECRATE:
    case PARAM_EXTRATE:
    case PARAM_GROWTH:
    case PARAM_CPPRATE:
    case PARAM_TK02VAR:
    case PARAM_IGRVAR:
      return LnUnlessFixed(PriorOf(param), term.values);
    case PARAM_POPSIZE:
    case PARAM_CLOCKRATE:
      // A fixed prior gets no shortcut to 0 here: its density is evaluated like that of the
      // others.
      return LnDensities(PriorOf(param), term.values);
    case PARAM_PINVAR:
      // A uniform density is the same all over its range, so the current value isn't read.
      return LnPriorProbUniform(0.0, term.settings.pInvarUni);
    case PARAM_CORRELATION:
      return LnPriorProbUniform(0.0, term.settings.rateCorrUni);
    case PARAM_RATEMULT:
    case PARAM_GENETREERATE:
      return LnMultipliers(term);
    case PARAM_TOPOLOGY:
      return LnTopology(term);
    case PARAM_BRLENS:
      return LnBranchLengths(term);
    case PARAM_AAMODEL:
      // The value is the index of the current model, the sub-values are the ln prior probabilities
      // of the models: a value of 2 picks the third.
      return param.paramId == kAaModelMixed ? term.subValues[static_cast<int>(term.values[0])]
                                            : 0.0;
    case PARAM_CPPEVENTS:
      return LnCppEvents(term);
    case PARAM_TK02BRANCHRATES:
      return LnTk02Rates(term, known);
    case PARAM_IGRBRANCHLENS:
      return LnIgrLengths(term, known);
    case PARAM_SPECIESTREE:
      return LnSpeciesTreeProb(state);
    default:
      return 0.0;
  }
}

// Returns indices into the list of parameters, with the parameter's own index first.
std::vector<int> PriorReaders(const Param& param) {
  std::vector<int> readers = {param.index};
  for (const int division : param.relParts) {
    for (const auto reader : ReadersInDivision(param.paramType)) {
      const Param* other = modelSettings[division].*reader;
      // Divisions often share parameters, and a parameter may be its own reader, as branch lengths
      // are. Without the search its term would be counted twice.
      if (other != nullptr && std::ranges::find(readers, other->index) == readers.end()) {
        readers.push_back(other->index);
      }
    }
  }
  return readers;
}

}  // namespace kestrel
