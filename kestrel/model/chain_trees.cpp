/*
 * Decides which parameters own a tree, connects the others to them and makes the trees for each
 * chain in two copies. AllocateTreeParams runs the whole sequence: number the trees, link the
 * parameters, make room and fill it. The links depend on the numbers, because topologies and
 * relaxed clocks take over the index of the tree they use. MakeChainTrees relies on both and can
 * be called again later for a range of added chains, without linking anew.
 */
#include "kestrel/model/chain_trees.hpp"

#include <algorithm>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/model/parameter_links.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/tree_constraints.hpp"

namespace kestrel {
namespace {

bool IsParsimonyTopology(const Param& param) {
  // Relies on the parsimony topologies being numbered in one unbroken row from the uniform to the
  // fixed one.
  return param.paramId >= kParsimonyTopologyUniform && param.paramId <= kParsimonyTopologyFixed;
}

bool HasOwnTree(const Param& param) {
  // Other topologies have no tree of their own and use the one of their branch lengths.
  return param.paramType == PARAM_BRLENS || param.paramType == PARAM_SPECIESTREE ||
         IsParsimonyTopology(param);
}

// Returns their number.
int NumberTrees() {
  int count = 0;
  for (Param& param : params) {
    // Numbers run from 0 in the order of the parameter table and are the places in each chain's
    // row of trees.
    if (HasOwnTree(param)) param.treeIndex = count++;
  }
  return count;
}

void AddSubParam(Param& param, Param* subParam) {
  // Null, the parameter itself and repeats are passed over, so callers can go through divisions
  // without checking.
  if (subParam == nullptr || subParam == &param) return;
  if (std::ranges::find(param.subParams, subParam) == param.subParams.end()) {
    param.subParams.push_back(subParam);
  }
}

// Says how the two divisions can get one set of branch lengths, or two trees.
Status ExplainSecondBrlens(int division, int other) {
  const char* setting = WhatParts(division, other);
  // Null means that no setting tells the two apart, so only the missing link keeps their branch
  // lengths separate.
  if (setting == nullptr) {
    PrintMessage("Those of partitions %d and %d are unlinked: link them ('link brlens=(all)')\n",
                 division + 1, other + 1);
  } else {
    PrintMessage("Partitions %d and %d differ in '%s': give both the same\n", division + 1,
                 other + 1, setting);
  }
  return Refuse("or give them trees of their own ('unlink topology=(all)')\n");
}

Status LinkTopology(Param& topology) {
  for (const int division : topology.relParts) {
    AddSubParam(topology, modelSettings[division].brlensParam);
  }
  // A topology without branch lengths stands for itself, so that there is a first sub-parameter to
  // take the tree from.
  if (topology.subParams.empty()) topology.subParams.push_back(&topology);
  topology.treeIndex = topology.subParams[0]->treeIndex;
  for (Param* param : topology.subParams) {
    // Set on the parameters that own the trees, because InitializeChainTrees looks for it there.
    param->checkConstraints = SettingsOf(topology).topologyPr == "Constraints";
  }
  // Several sets of branch lengths on one topology mean several trees that must keep the same
  // shape; the prior is changed to its variant for many. Only the three kinds below have one.
  if (topology.subParams.size() == 1) return NO_ERROR;
  switch (topology.paramId) {
    case kTopologyUniform:
      topology.paramId = kTopologyUniformMany;
      return NO_ERROR;
    case kTopologyConstrained:
      topology.paramId = kTopologyConstrainedMany;
      return NO_ERROR;
    case kTopologyFixed:
      topology.paramId = kTopologyFixedMany;
      return NO_ERROR;
    default:
      PrintMessage("A clock tree cannot have more than one set of branch lengths\n");
      return ExplainSecondBrlens(topology.subParams[0]->relParts[0],
                                 topology.subParams[1]->relParts[0]);
  }
}

// The values by branch hang on the branch lengths and on the parameters of their distribution.
void LinkRelaxedClock(Param& clock) {
  const ModelInfo& model = ModelOf(clock);
  Param& brlens = *model.brlensParam;
  clock.treeIndex = brlens.treeIndex;
  // The link goes from the branch lengths to the clock, and likewise from the parameters of its
  // distribution below. Those that the model doesn't use are null.
  AddSubParam(brlens, &clock);
  for (Param* param :
       {model.cppRateParam, model.cppMultDevParam, model.tk02VarParam, model.igrVarParam}) {
    if (param != nullptr) AddSubParam(*param, &clock);
  }
}

Status LinkParams() {
  // Counted afresh on each set up; a species tree counts as a topology in addition to those of its
  // genes.
  analysis.numTopologies = 0;
  for (Param& param : params) {
    switch (param.paramType) {
      case PARAM_TOPOLOGY:
        ++analysis.numTopologies;
        if (LinkTopology(param) != NO_ERROR) return ERROR;
        break;
      case PARAM_SPECIESTREE:
        ++analysis.numTopologies;
        for (const int division : param.relParts) {
          AddSubParam(param, modelSettings[division].topology);
        }
        break;
      case PARAM_CPPEVENTS:
      case PARAM_TK02BRANCHRATES:
      case PARAM_IGRBRANCHLENS:
        LinkRelaxedClock(param);
        break;
      default:
        break;
    }
  }
  return NO_ERROR;
}

// Those of the parameter, then divisions under parsimony that share the tree.
std::vector<int> DivisionsWithTree(const Param& param) {
  // The parameter's own divisions stay in front: the clock rate code takes the first one to look
  // up a tree's settings.
  std::vector<int> divisions = param.relParts;
  for (int i = 0; i < static_cast<int>(modelSettings.size()); ++i) {
    const ModelInfo& model = modelSettings[i];
    // When the parameter is itself the parsimony topology, its divisions are in the list already
    // and would be added twice.
    if (model.parsModelId && model.topology != &param &&
        model.topology->treeIndex == param.treeIndex) {
      divisions.push_back(i);
    }
  }
  return divisions;
}

// Without branch lengths in the files, the topology stands for them.
bool IsPrintedTree(const Param& param) {
  switch (param.paramType) {
    case PARAM_TOPOLOGY:
      return param.printParam || param.nPrintSubParams() == 0;
    case PARAM_BRLENS:
      return param.printParam || param.nPrintSubParams() > 0;
    default:
      return param.paramType == PARAM_SPECIESTREE;
  }
}

bool HasNodeAges(const ModelParams& settings) {
  // Without a fixed clock rate, 0.0 stands in and differs from 1, so ages are used. A rate fixed
  // to 1.0 gives none unless the ages are calibrated; one fixed to 0.5 does.
  return settings.nodeAgePr == "Calibrated" ||
         !AreDoublesEqual(FixedValue(settings, kClockRatePr).value_or(0.0), 1.0, 1e-6);
}

// Both copies, without links yet. A rooted tree is a clock tree.
void InitializeChainTrees(const Param& param, int fromChain, int toChain, bool isRooted) {
  const ModelParams& settings = SettingsOf(param);
  const int numTips =
      param.paramType == PARAM_SPECIESTREE ? taxa.numSpecies : localTaxa.numLocalTaxa;
  for (int chain = fromChain; chain < toChain; ++chain) {
    for (int copy = 0; copy < 2; ++copy) {
      TreePtr& tree = chainStates.mcmcTree.Row(chain, copy)[param.treeIndex];
      tree = AllocateFixedTree(numTips, isRooted);
      tree->name = TreeName(param.treeIndex, chain);
      tree->divisions = DivisionsWithTree(param);
      tree->isClock = isRooted;
      // A species tree is rooted even while its gene trees have no clock yet.
      tree->isCalibrated = isRooted && settings.brlensPr == "Clock" && HasNodeAges(settings);
      if (!param.checkConstraints) continue;
      tree->hasConstraints = YES;
      tree->constraintFlags = settings.activeConstraints;
      tree->nActiveConstraints =
          static_cast<int>(std::ranges::count(tree->constraintFlags, int{YES}));
      // Comes last because it is worked out from the tree, whose constraint flags have to be in
      // place.
      tree->nLockedNodes = static_cast<int>(HardConstraints(*tree).size());
    }
  }
}

}  // namespace

Status AllocateTreeParams() {
  // Must come before the linking, which copies these numbers from one parameter to another.
  const int count = NumberTrees();
  if (LinkParams() != NO_ERROR) return ERROR;
  chainStates.mcmcTree.Allocate(chainStates.numGlobalChains, count);
  MakeChainTrees(0, chainStates.numGlobalChains);
  return NO_ERROR;
}

void MakeChainTrees(int fromChain, int toChain) {
  for (const Param& param : params) {
    if (!HasOwnTree(param)) continue;
    // Branch lengths under a clock and species trees are rooted; parsimony trees and branch
    // lengths without a clock aren't.
    const bool isClock = param.paramType == PARAM_BRLENS && SettingsOf(param).brlensPr == "Clock";
    InitializeChainTrees(param, fromChain, toChain,
                         isClock || param.paramType == PARAM_SPECIESTREE);
  }
}

std::string TreeName(int treeIndex, int chain) {
  // Both numbers count from 1. Chain 2 has "mcmc.tree_3" when there is a single tree, while its
  // second tree among several is "mcmc.tree2_3".
  if (numTrees() < 2) return common::Format("mcmc.tree_%d", chain + 1);
  return common::Format("mcmc.tree%d_%d", treeIndex + 1, chain + 1);
}

std::vector<const Param*> PrintedTrees() {
  std::vector<const Param*> trees;
  for (const Param& param : params) {
    if (IsPrintedTree(param)) trees.push_back(&param);
  }
  return trees;
}

}  // namespace kestrel
