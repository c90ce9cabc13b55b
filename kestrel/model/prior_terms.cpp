#include "kestrel/model/prior_terms.hpp"

#include <algorithm>
#include <array>
#include <cmath>

#include "kestrel/model/clock_tree_priors.hpp"
#include "kestrel/model/species_trees.hpp"
#include "kestrel/numerics/prior_densities.hpp"
#include "kestrel/numerics/special_functions.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/trees/binary_tree.hpp"

namespace kestrel {
namespace {

using Values = std::span<const KesFlt>;

// A parameter in one state, with the settings and the model of its first division.
struct Term {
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

// A factor 1 counts as 1 also at x = 0.
KesFlt LnPower(KesFlt x, KesFlt exponent) { return exponent == 0.0 ? 0.0 : exponent * std::log(x); }

KesFlt LnBetaKernel(KesFlt x, std::span<const KesFlt, 2> p) {
  return LnPower(x, p[0] - 1.0) + LnPower(1.0 - x, p[1] - 1.0);
}

KesFlt LnExponential(KesFlt x, KesFlt rate) { return std::log(rate) - rate * x; }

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
  const KesFlt alpha = term.settings.revMatSymDir;
  KesFlt sum = LnGamma(6.0 * alpha) - std::log(203.0);
  for (int group = 0; group < 6 && sizes[group] > 0; ++group) {
    const KesFlt shape = sizes[group] * alpha;
    sum += (shape - 1.0) * std::log(sums[group]) - LnGamma(shape);
  }
  return sum;
}

KesFlt LnRevmat(const Term& term) {
  if (term.param.paramId == kRevmatMixed) return LnMixedRates(term);
  if (term.param.paramId != kRevmatDirichlet) return 0.0;
  const ModelParams& settings = term.settings;
  const Values alpha =
      term.values.size() == 6 ? Values(settings.revMatDir) : Values(settings.aaRevMatDir);
  return LnProbDirichlet(alpha, term.values);
}

// Two exponential or uniform parameters of a distribution of omegas.
KesFlt LnShapePair(int form, Values pair, KesFlt rate, std::span<const KesFlt, 2> bounds) {
  if (form == 0) return -2.0 * std::log(bounds[1] - bounds[0]);
  return form == 1 ? LnExponential(pair[0], rate) + LnExponential(pair[1], rate) : 0.0;
}

KesFlt LogOmegaPrior(KesFlt w1, KesFlt w2, KesFlt w3) {
  return std::log(36.0) - 4.0 * std::log(1.0 + w1 + w2 + w3);
}

// Codon models with classes of sites. The forms of their priors are counted up in the id.
KesFlt LnOmegaClasses(const Term& term) {
  const ModelParams& settings = term.settings;
  const int id = term.param.paramId;
  const Values omegas = term.values;
  const bool hasFreeFrequencies = id % 2 == 1;
  KesFlt sum = 0.0;
  if (id >= kOmegaM10) {
    const int form = (id - kOmegaM10) / 2;
    const Values rest = term.subValues.subspan(omegas.size());
    if (hasFreeFrequencies) sum += LnProbDirichlet(rest.subspan(2, 2), rest.first(2));
    sum += LnShapePair(form / 3, rest.subspan(4, 2), settings.m10betaExp, settings.m10betaUni);
    sum += LnShapePair(form % 3, rest.subspan(6, 2), settings.m10gammaExp, settings.m10gammaUni);
    return sum;
  }
  if (hasFreeFrequencies) {
    sum += LnProbDirichlet(term.subValues.subspan(3, 3), term.subValues.first(3));
  }
  if (id >= kOmegaM3) {
    // Each omega and the synonymous rate are exponential, and the omegas are in order.
    const bool isFree = id < kOmegaM3 + 2;
    return sum + (isFree ? LogOmegaPrior(omegas[0], omegas[1], omegas[2]) : 0.0);
  }
  const int form = (id - kOmegaNy98) / 2;
  const std::array<KesFlt, 2>& bounds = settings.ny98omega3Uni;
  if (form < 3) sum += LnBetaKernel(omegas[0], settings.ny98omega1Beta);
  if (form % 3 == 0) sum -= std::log(bounds[1] - bounds[0]);
  if (form % 3 == 1) sum += LnExponential(omegas[2], settings.ny98omega3Exp);
  return sum;
}

KesFlt LnOmega(const Term& term) {
  if (term.param.paramId == kOmegaFixed) return 0.0;
  if (term.param.paramId != kOmegaDirichlet) return LnOmegaClasses(term);
  // The prior is on the proportion, the proposals move the ratio: hence the last summand.
  const KesFlt omega = term.values[0];
  const std::array<KesFlt, 2>& alpha = term.settings.omegaDir;
  return LnGamma(alpha[0] + alpha[1]) - LnGamma(alpha[0]) - LnGamma(alpha[1]) +
         LnBetaKernel(Proportion(omega), alpha) - 2.0 * std::log(1.0 + omega);
}

// Frequencies of standard characters: the hyperprior, and a symmetric Dirichlet for each character
// with more than two states.
KesFlt LnSymmetricFrequencies(const Term& term) {
  const ModelParams& settings = term.settings;
  const int id = term.param.paramId;
  if (id == kSymDirEqual) return 0.0;
  const KesFlt alpha = term.values[0];
  KesFlt sum = 0.0;
  if (id == kSymDirUniform || id == kSymDirUniformMulti) {
    sum -= std::log(settings.symBetaUni[1] - settings.symBetaUni[0]);
  }
  if (id == kSymDirExponential || id == kSymDirExponentialMulti) {
    sum += LnExponential(alpha, settings.symBetaExp);
  }
  const Values freqs = term.state.StdStateFreqs(term.param);
  for (const MultistateFreqs& character : term.param.sympi) {
    sum += LnGamma(character.numStates * alpha) - character.numStates * LnGamma(alpha);
    for (const KesFlt freq : freqs.subspan(character.offset, character.numStates)) {
      sum += LnPower(freq, alpha - 1.0);
    }
  }
  return sum;
}

KesFlt LnStateFreqs(const Term& term) {
  if (term.param.paramId <= kSymDirEqual) return LnSymmetricFrequencies(term);
  return term.param.paramId == kStateFreqDirichlet ? LnProbDirichlet(term.values, term.subValues)
                                                   : 0.0;
}

// Multipliers of several divisions or genes. The second half of the sub-values is the Dirichlet
// prior's parameters.
KesFlt LnMultipliers(const Term& term) {
  if (term.values.size() < 2) return 0.0;
  return LnProbDirichlet(term.subValues.subspan(term.values.size()), term.values);
}

// A prior that is uniform, exponential or fixed, told by the ids.
struct Simple {
  int uniformId;
  int exponentialId;
  std::array<KesFlt, 2> bounds;
  KesFlt rate;
};
KesFlt LnSimple(const Term& term, const Simple& prior) {
  const int id = term.param.paramId;
  KesFlt sum = 0.0;
  for (const KesFlt value : term.values) {
    if (id == prior.uniformId) sum -= std::log(prior.bounds[1] - prior.bounds[0]);
    if (id == prior.exponentialId) sum += LnExponential(value, prior.rate);
  }
  return sum;
}

KesFlt LnGrowth(const Term& term) {
  const ModelParams& settings = term.settings;
  if (term.param.paramId == kGrowthNormal) {
    return LnPriorProbNormal(term.values[0], settings.growthNorm);
  }
  return LnSimple(term,
                  {kGrowthUniform, kGrowthExponential, settings.growthUni, settings.growthExp});
}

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
  if (tree.nLockedNodes == 0) return -LnOddFactorial(2 * (tree.nNodes - tree.nIntNodes) - 5);
  // The terminals of each cluster between locked nodes: every cluster resolves on its own.
  std::vector<int> terminals(tree.nodes.size(), 1);
  KesFlt sum = 0.0;
  for (const TreeNode* node : tree.intDownPass) {
    int& count = terminals[node->memIndex];
    count = terminals[node->left->memIndex] + terminals[node->right->memIndex];
    if (!node->isLocked && node->anc != tree.root) continue;
    sum -= LnOddFactorial(2 * count - 3);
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
      return -branches * std::log(settings.brlensUni[1] - settings.brlensUni[0]);
    case kBrlensExponential:
      return branches * std::log(settings.brlensExp) - settings.brlensExp * TreeLen(tree);
    default:
      return tree.isClock ? LnClockTree(term.param, term.state) : 0.0;
  }
}

// The nodes of a rooted tree whose branches a relaxed clock gives rates to.
std::span<TreeNode* const> Branches(const BinaryTree& tree) {
  return std::span(tree.allDownPass).first(tree.allDownPass.size() - 2);
}

KesFlt LnCppEvents(const Term& term) {
  const KesFlt rate = term.state.Value(term.model.cppRateParam, 1.0);
  const KesFlt sigma = term.state.Value(term.model.cppMultDevParam, 1.0);
  const std::span<const BranchEvents> events = term.state.Events(term.param);
  const BinaryTree& tree = term.state.Tree(term.param);
  KesFlt sum = -rate * TreeLen(tree);
  for (const TreeNode* node : Branches(tree)) {
    for (const CppEvent& event : events[node->index]) {
      sum += std::log(rate) + LnProbLogNormal(0.0, sigma, event.rateMult);
    }
  }
  return sum;
}

KesFlt LnTk02Rates(const Term& term) {
  const KesFlt variance = term.state.Value(term.model.tk02VarParam, 1.0);
  KesFlt sum = 0.0;
  for (const TreeNode* node : Branches(term.state.Tree(term.param))) {
    sum += LnProbTK02LogNormal(term.values[node->anc->index], variance * node->length,
                               term.values[node->index]);
  }
  return sum;
}

KesFlt LnIgrLengths(const Term& term) {
  const KesFlt variance = term.state.Value(term.model.igrVarParam, 1.0);
  KesFlt sum = 0.0;
  for (const TreeNode* node : Branches(term.state.Tree(term.param))) {
    sum += LnProbTruncGamma(node->length / variance, 1.0 / variance, term.subValues[node->index],
                            kMinBranchLength, kMaxBranchLength);
  }
  return sum;
}

// The first value with a density that the parameter itself names.
KesFlt LnByParam(const Term& term) {
  KesFlt sum = 0.0;
  for (const KesFlt value : term.values) {
    sum += term.param.LnPriorProb(value, term.param.priorParams);
  }
  return sum;
}

// The parameters of a division whose terms read one of this type.
std::vector<Param * ModelInfo::*> ReadersInDivision(int paramType) {
  using Info = ModelInfo;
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

KesFlt LnPriorTerm(const Param& param, const ChainState& state) {
  const Term term(param, state);
  const ModelParams& s = term.settings;
  switch (param.paramType) {
    case PARAM_TRATIO:
      return param.paramId == kTratioBeta ? LnBetaKernel(Proportion(term.values[0]), s.tratioBeta)
                                          : 0.0;
    case PARAM_REVMAT:
      return LnRevmat(term);
    case PARAM_OMEGA:
      return LnOmega(term);
    case PARAM_STATEFREQ:
      return LnStateFreqs(term);
    case PARAM_SHAPE:
      return LnSimple(term, {kShapeUniform, kShapeExponential, s.shapeUni, s.shapeExp});
    case PARAM_PINVAR:
      return -std::log(s.pInvarUni[1] - s.pInvarUni[0]);
    case PARAM_CORRELATION:
      return -std::log(s.rateCorrUni[1] - s.rateCorrUni[0]);
    case PARAM_SWITCHRATES:
      return LnSimple(term, {kSwitchUniform, kSwitchExponential, s.covSwitchUni, s.covSwitchExp});
    case PARAM_RATEMULT:
    case PARAM_GENETREERATE:
      return LnMultipliers(term);
    case PARAM_TOPOLOGY:
      return LnTopology(term);
    case PARAM_BRLENS:
      return LnBranchLengths(term);
    case PARAM_SPECRATE:
      return LnSimple(
          term, {kSpeciationUniform, kSpeciationExponential, s.speciationUni, s.speciationExp});
    case PARAM_EXTRATE:
      return param.paramId == kExtinctionBeta ? LnBetaKernel(term.values[0], s.extinctionBeta)
                                              : 0.0;
    case PARAM_POPSIZE:
    case PARAM_CLOCKRATE:
      return LnByParam(term);
    case PARAM_AAMODEL:
      return param.paramId == kAaModelMixed ? term.subValues[static_cast<int>(term.values[0])]
                                            : 0.0;
    case PARAM_GROWTH:
      return LnGrowth(term);
    case PARAM_CPPRATE:
      return LnSimple(term, {-1, kCppRateExponential, {}, s.cppRateExp});
    case PARAM_TK02VAR:
      return LnSimple(term, {kTk02VarUniform, kTk02VarExponential, s.tk02varUni, s.tk02varExp});
    case PARAM_IGRVAR:
      return LnSimple(term, {kIgrVarUniform, kIgrVarExponential, s.igrvarUni, s.igrvarExp});
    case PARAM_CPPEVENTS:
      return LnCppEvents(term);
    case PARAM_TK02BRANCHRATES:
      return LnTk02Rates(term);
    case PARAM_IGRBRANCHLENS:
      return LnIgrLengths(term);
    case PARAM_SPECIESTREE:
      return LnSpeciesTreeProb(state.Slot(), state.Copy());
    default:
      return 0.0;
  }
}

std::vector<int> PriorReaders(const Param& param) {
  std::vector<int> readers = {param.index};
  for (const int division : param.relParts) {
    for (const auto reader : ReadersInDivision(param.paramType)) {
      const Param* other = modelSettings[division].*reader;
      if (other != nullptr && std::ranges::find(readers, other->index) == readers.end()) {
        readers.push_back(other->index);
      }
    }
  }
  return readers;
}

}  // namespace kestrel
