/*
 * Builds a small model in the program's global records from a short description, for tests and
 * benchmarks of moves. Taxa, sites and constraints come first, since the parameters and trees are
 * sized and checked by them. Then the parameters are laid out in shared rows, linked to each
 * other, filled with their start values and given trees. Many records hold pointers into others,
 * so the vectors pointed into must not grow after that. One model exists at a time: making one
 * frees the former.
 */
#include "kestrel/moves/testing/bench_model.hpp"

#include <algorithm>

#include <gtest/gtest.h>

#include "kestrel/model/parameter_types.hpp"
#include "kestrel/moves/move_table.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/clock_trees.hpp"
#include "kestrel/trees/testing/tree_text.hpp"
#include "kestrel/trees/tree_constraints.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

void DefineTaxa(const BinaryTree& tree) {
  const int numTaxa = NumTips(tree);
  taxa.numTaxa = localTaxa.numLocalTaxa = numTaxa;
  taxa.taxaInfo.resize(numTaxa);
  taxa.tipCalibration.resize(numTaxa);
  for (int i = 1; i <= numTaxa; ++i) taxa.taxaNames.push_back(std::to_string(i));
  localTaxa.localTaxonNames.assign(taxa.taxaNames.begin(), taxa.taxaNames.end());
  // These pointers lead into the vector sized above; calibrations of dated tips are later written
  // into the same elements, so they show up here too.
  for (const Calibration& calibration : taxa.tipCalibration) {
    localTaxa.localTaxonCalibration.push_back(&calibration);
  }
  localTaxa.localOutGroup = tree.isRooted ? 0 : tree.root->index;
}

// Each site stands as a pattern of its own with weight 1, and each division gets the full number
// of sites. The matrix has one row per sequence, so the sequences must be as long as the first:
// with 5 sites, site 2 of sequence 1, both from 0, is entry 7.
void DefineSites(const std::vector<std::string>& sequences) {
  const int numSites = static_cast<int>(sequences[0].size());
  for (ModelInfo& info : modelSettings) {
    info.dataType = DNA;
    info.numStates = 4;
    info.numCompChars = info.numDivChars = numSites;
  }
  for (ModelParams& settings : modelParams) settings.nStates = 4;
  compressedData.numCompressedChars = compressedData.compMatrixRowSize = numSites;
  compressedData.numSitesOfPat.assign(numSites, 1.0F);
  for (const std::string& sequence : sequences) {
    for (const char nucleotide : sequence) compressedData.compMatrix.push_back(NucID(nucleotide));
  }
}

void DefineConstraint(const BenchClade& clade) {
  BitSet inside(WordsInBitSet(taxa.numTaxa));
  BitSet outside(inside);
  for (int tip = 1; tip <= taxa.numTaxa; ++tip) {
    // Tips count from 1 and bits from 0: of 4 taxa, a clade of tips 1 and 3 sets bits 0 and 2
    // inside, and bits 1 and 3 outside.
    SetBit(tip - 1, std::ranges::count(clade.tips, tip) > 0 ? inside : outside);
  }
  constraints.constraintNames.push_back("c" + std::to_string(constraints.constraintNames.size()));
  constraints.definedConstraintsType.push_back(HARD_CONSTRAINT);
  constraints.definedConstraintPruned.push_back(inside);
  constraints.definedConstraintTwoPruned.push_back(outside);
  constraints.nodeCalibration.push_back(clade.calibration);
}

// A rooted text makes a clock tree. Dates and constraints are put on the tree before lengths are
// made up, because InitClockBrlens gets nothing but the tree. Lengths count as given as soon as
// the text has a colon.
TreePtr StartTree(const std::string& text, const BenchModel& model) {
  TreePtr tree = TreeFrom(text);
  const bool hasLengths = text.find(':') != std::string::npos;
  for (const BenchClade& tip : model.datedTips) {
    TreeNode& node = tree->nodes[tip.tips[0] - 1];
    node.isDated = YES;
    node.calib = &taxa.tipCalibration[node.index];
  }
  tree->isClock = tree->isRooted;
  if (!model.clades.empty()) {
    tree->hasConstraints = YES;
    tree->nActiveConstraints = constraints.numDefinedConstraints();
    tree->constraintFlags.assign(tree->nActiveConstraints, YES);
    EXPECT_EQ(CheckSetConstraints(*tree), NO_ERROR);
  }
  if (!tree->isClock) {
    if (!hasLengths) InitBrlens(*tree, 0.1);
    return tree;
  }
  if (hasLengths) {
    SetNodeDepths(*tree);
  } else {
    EXPECT_EQ(InitClockBrlens(*tree), NO_ERROR);
  }
  tree->isCalibrated = std::ranges::any_of(tree->nodes, &TreeNode::isDated);
  return tree;
}

// The settings get the form of prior that the id stands for.
void ChooseForm(const Param& param) {
  ModelParams& settings = modelParams[param.relParts[0]];
  // Only the settings of the parameter's first division are written.
  const bool isSymDir = param.paramType == PARAM_STATEFREQ && param.paramId <= kSymDirEqual;
  const PriorRow* const row = isSymDir ? &kSymDirPr : DefinitionOf(param).prior;
  if (row == nullptr) return;
  for (const PriorForm& form : row->forms) {
    // A form of the symmetric Dirichlet prior stands for two ids, its own and the next one.
    const bool isMulti = isSymDir && form.id + 1 == param.paramId;
    if (form.distribution == nullptr || (form.id != param.paramId && !isMulti)) continue;
    settings.*row->keyword = form.distribution->keyword;
  }
}

// The type of the parameters that hang on one of this type, and whether there is another such type.
std::vector<int> TypesBelow(int type) {
  switch (type) {
    case PARAM_TOPOLOGY:
      return {PARAM_BRLENS};
    case PARAM_SPECIESTREE:
      return {PARAM_TOPOLOGY};
    case PARAM_BRLENS:
      return {PARAM_CPPEVENTS, PARAM_TK02BRANCHRATES, PARAM_IGRBRANCHLENS};
    case PARAM_CPPRATE:
    case PARAM_CPPMULTDEV:
      return {PARAM_CPPEVENTS};
    case PARAM_TK02VAR:
      return {PARAM_TK02BRANCHRATES};
    case PARAM_IGRVAR:
      return {PARAM_IGRBRANCHLENS};
    default:
      return {};
  }
}

// Links two parameters if their types fit and they share at least one division: {0, 1} and {1, 2}
// meet in 1. The links are pointers into `params`, which must be complete by now.
void LinkParams() {
  for (Param& param : params) {
    const std::vector<int> types = TypesBelow(param.paramType);
    for (Param& other : params) {
      const bool isBelow = std::ranges::count(types, other.paramType) > 0;
      if (isBelow &&
          std::ranges::find_first_of(param.relParts, other.relParts) != param.relParts.end()) {
        param.subParams.push_back(&other);
      }
    }
    // A tree without branch lengths belongs to the topology itself.
    if (param.paramType == PARAM_TOPOLOGY && param.subParams.empty()) {
      param.subParams.push_back(&param);
    }
  }
}

// Running totals: while parameters are made, each total is the offset of the next one, and in the
// end the size of the row to allocate.
struct RowSizes {
  int values = 0;
  int intValues = 0;
  int stdStateFreqs = 0;
  int events = 0;
};

// Relaxed clocks have entries for every node.
BenchParam WithBranches(BenchParam param) {
  const int type = param.type;
  const bool hasRates = type == PARAM_TK02BRANCHRATES || type == PARAM_IGRBRANCHLENS;
  if (hasRates || type == PARAM_CPPEVENTS) param.subValues.resize(2 * taxa.numTaxa);
  if (hasRates) param.values.resize(2 * taxa.numTaxa, 1.0);
  return param;
}

// Every branch has rate 1.
void SetEffectiveLengths() {
  for (const Param& param : params) {
    // Uses WithBranches as a test of the type: it gives sub-values to an empty parameter only if
    // that is a relaxed clock.
    if (WithBranches({.type = param.paramType}).subValues.empty()) continue;
    for (const TreeNode* node : GetTree(param, 0, 0).allDownPass) {
      GetParamSubVals(param, 0, 0)[node->index] = node->length;
    }
  }
}

void MakeParam(const BenchParam& source, RowSizes& sizes) {
  // The reference, and the pointers stored in the model settings below, hold only because the
  // caller has reserved room for all parameters.
  Param& param = params.emplace_back();
  param.index = static_cast<int>(params.size()) - 1;
  param.paramType = source.type;
  param.paramId = source.id;
  param.nValues = static_cast<int>(source.values.size());
  param.nSubValues = static_cast<int>(source.subValues.size());
  param.nIntValues = static_cast<int>(source.intValues.size());
  param.nStdStateFreqs = static_cast<int>(source.stdStateFreqs.size());
  param.nEventNodes = source.type == PARAM_CPPEVENTS ? 2 * taxa.numTaxa : 0;
  param.valuesAt = sizes.values;
  param.intValuesAt = sizes.intValues;
  param.stdStateFreqsAt = sizes.stdStateFreqs;
  param.eventsAt = sizes.events;
  // Values and sub-values lie next to each other in one row: after a parameter with 1 value and 4
  // sub-values at offset 0, the next begins at 5.
  sizes.values += param.nValues + param.nSubValues;
  sizes.intValues += param.nIntValues;
  sizes.stdStateFreqs += param.nStdStateFreqs;
  sizes.events += param.nEventNodes;
  param.min = source.min;
  param.max = source.max;
  param.relParts = source.divisions;
  param.treeIndex = source.tree;
  param.sympi = source.sympi;
  // Reads the type, the id and the first division, so these must be set already.
  ChooseForm(param);
  for (const int division : source.divisions) {
    ParamOfType(modelSettings[division], source.type) = &param;
  }
}

void MakeRows(const std::vector<BenchParam>& sources, int trees, const RowSizes& sizes) {
  chainStates.numGlobalChains = chainStates.numLocalChains = 1;
  chainStates.state = {0};
  chainStates.chainId = {0};
  chainStates.paramValues.Allocate(1, sizes.values);
  chainStates.intValues.Allocate(1, sizes.intValues);
  chainStates.stdStateFreqs.Allocate(1, sizes.stdStateFreqs);
  chainStates.cppEvents.Allocate(1, sizes.events);
  chainStates.mcmcTree.Allocate(1, trees);
  for (const Param& param : params) {
    // The index of a parameter is its place in the description, so both lists must keep the same
    // order.
    const BenchParam& source = sources[param.index];
    std::ranges::copy(source.values, GetParamVals(param, 0, 0).begin());
    std::ranges::copy(source.subValues, GetParamSubVals(param, 0, 0).begin());
    std::ranges::copy(source.intValues, GetParamIntVals(param, 0, 0).begin());
    std::ranges::copy(source.stdStateFreqs, GetParamStdStateFreqs(param, 0, 0).begin());
  }
}

// Each of the two copies parses its own trees, so that a change in one leaves the other alone. The
// divisions of a tree are those of its branch length parameter.
void MakeTrees(const BenchModel& model) {
  for (int copy = 0; copy < 2; ++copy) {
    for (int i = 0; i < static_cast<int>(model.trees.size()); ++i) {
      chainStates.mcmcTree.Row(0, copy)[i] = StartTree(model.trees[i], model);
      for (const Param& param : params) {
        if (param.treeIndex != i || param.paramType != PARAM_BRLENS) continue;
        GetTreeFromIndex(i, 0, copy).divisions = param.relParts;
      }
    }
  }
}

}  // namespace

BenchModel UnrootedTree(const std::string& tree, int brlensId) {
  return {.trees = {tree},
          .params = {{.type = PARAM_TOPOLOGY, .id = kTopologyUniform, .tree = 0},
                     {.type = PARAM_BRLENS, .id = brlensId, .tree = 0}}};
}

BenchModel ClockTree(const std::string& tree, int brlensId) {
  return {.trees = {tree},
          .params = {{.type = PARAM_TOPOLOGY, .id = kClockTopologyUniform, .tree = 0},
                     {.type = PARAM_BRLENS, .id = brlensId, .tree = 0}}};
}

void MakeBenchModel(const BenchModel& model) {
  // Has to come first, because the definitions below append to the global lists, and because it
  // also clears the move types.
  FreeBenchModel();
  SetUpMoveTypes();
  int divisions = 1;
  for (const BenchParam& param : model.params) {
    // The highest division decides: parameters on divisions 0 and 2 make three. Each parameter
    // needs at least one division.
    divisions = std::max(divisions, 1 + *std::ranges::max_element(param.divisions));
  }
  modelParams.resize(divisions);
  modelSettings.resize(divisions);
  for (int i = 0; i < divisions; ++i) modelSettings[i].division = i;
  if (!model.trees.empty()) DefineTaxa(*TreeFrom(model.trees[0]));
  if (!model.sequences.empty()) DefineSites(model.sequences);
  for (const BenchClade& clade : model.clades) DefineConstraint(clade);
  for (const BenchClade& tip : model.datedTips) {
    // Written before the trees are made, whose dated tips point at these calibrations.
    taxa.tipCalibration[tip.tips[0] - 1] = tip.calibration;
  }
  std::vector<BenchParam> sources;
  std::ranges::transform(model.params, std::back_inserter(sources), WithBranches);
  // Without this a later parameter could move the earlier ones and leave the pointers to them
  // dangling.
  params.reserve(sources.size());
  RowSizes sizes;
  for (const BenchParam& source : sources) MakeParam(source, sizes);
  LinkParams();
  MakeRows(sources, static_cast<int>(model.trees.size()), sizes);
  MakeTrees(model);
  // Needs both the rows and the trees, as it copies the branch lengths of the trees into the rows.
  SetEffectiveLengths();
}

// Also works when no model has been made yet, since clearing empty records changes nothing.
void FreeBenchModel() {
  usedMoves.clear();
  moves.clear();
  moveTypes.clear();
  params.clear();
  chainStates = {};
  compressedData = {};
  modelSettings.clear();
  modelParams.clear();
  constraints = {};
  taxa = {};
  localTaxa = {};
}

}  // namespace kestrel
