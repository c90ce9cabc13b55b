/*
 * Picks the function that does the work of a run, by its mode and a few options. FindMode goes
 * through kModes from the top and returns the first row that fits, so a row with a test has to
 * stand above the row of the same mode without one. The wrappers give the analyses one common
 * signature and prepare what these work on: a model, a start tree, fitted parameters or the name
 * of a tree file. They pass results on through the tree object, which makes the order of their
 * calls matter.
 */
#include "tarpan/run/modes.hpp"

#include <algorithm>
#include <array>
#include <cassert>

#include "tarpan/alignment/derived_alignments.hpp"
#include "tarpan/analyses/ancestral_states.hpp"
#include "tarpan/analyses/calibrated_weights.hpp"
#include "tarpan/analyses/distances.hpp"
#include "tarpan/analyses/tree_set_scores.hpp"
#include "tarpan/analyses/tree_tests.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/binary_model_file.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/placement/likelihood_placement.hpp"
#include "tarpan/placement/parsimony_placement.hpp"
#include "tarpan/placement/placement_bias.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/reports/result_files.hpp"
#include "tarpan/run/bootstrap.hpp"
#include "tarpan/run/full_analysis.hpp"
#include "tarpan/run/inference.hpp"
#include "tarpan/search/fast_search.hpp"
#include "tarpan/search/mesh_search.hpp"
#include "tarpan/search/sh_supports.hpp"
#include "tarpan/start/starting_tree.hpp"
#include "tarpan/start/tree_reader.hpp"
#include "tarpan/trees/unknown_nodes.hpp"
#include "tarpan/treesets/bootstopping.hpp"
#include "tarpan/treesets/consensus.hpp"
#include "tarpan/treesets/rf_distances.hpp"
#include "tarpan/treesets/rogue_taxa.hpp"
#include "tarpan/treesets/split_comparison.hpp"
#include "tarpan/treesets/supports.hpp"

namespace tarpan {
namespace {

// Serves both as the whole job of a run that ends with its start tree and as the first step of
// wrappers that need a model and a tree.
void BuildStartingTree(treeInstance& tr, const analysisDef& adef) {
  initModel(tr, adef);
  getStartingTree(tr, adef);
}

void OptimiseModel(treeInstance& tr, const analysisDef& adef) {
  BuildStartingTree(tr, adef);
  // The model is fitted before the files are written, so that they show the fitted state.
  modOpt(tr, adef, true, true, adef.likelihoodEpsilon);
  writeBinaryModel(tr);
  printLog(tr, adef, true);
  printResult(tr, adef, true);
}

// Adds the taxa that the tree lacks.
void CompleteTree(treeInstance& tr, const analysisDef& adef) {
  // No separate insertion step follows, because getStartingTree already returns with the complete
  // tree.
  BuildStartingTree(tr, adef);
  printStartingTree(tr, adef, true);
}

void WriteReplicates(treeInstance& tr, const analysisDef& adef) { generateBS(tr, adef); }

// Needs two files, the tree to draw on and the set that the supports come from, so AnalyseTrees
// with its single file doesn't fit.
void DrawSupports(treeInstance& tr, const analysisDef& adef) {
  calcBipartitions(tr, adef, runFiles.tree_file, runFiles.bootStrapFile);
}

// Most analyses read the file of several trees.
template <auto Analyse>
void AnalyseTrees(treeInstance& tr, const analysisDef& adef) {
  Analyse(tr, runFiles.bootStrapFile, adef);
}

// The analysis is a template argument, so each instance is a plain function whose address fits
// Mode::run. No start tree is made, as the trees come from the file.
template <auto Analyse>
void ScoreTrees(treeInstance& tr, const analysisDef& adef) {
  initModel(tr, adef);
  CheckTreeSet(tr, runFiles.bootStrapFile);
  Analyse(tr, adef, runFiles.bootStrapFile);
}

// The file is checked ahead of the start tree, before time is spent on building that.
void TestTrees(treeInstance& tr, const analysisDef& adef) {
  CheckTreeSet(tr, runFiles.bootStrapFile);
  BuildStartingTree(tr, adef);
  computeLHTest(tr, adef, runFiles.bootStrapFile);
}

void ListDistances(treeInstance& tr, const analysisDef& adef) {
  BuildStartingTree(tr, adef);
  computeDistances(tr, adef);
}

// The calibration works with the tree and the model, so the parameters are fitted to the alignment
// first.
void WeighColumns(treeInstance& tr, const analysisDef& adef) {
  BuildStartingTree(tr, adef);
  modOpt(tr, adef, true, false, adef.likelihoodEpsilon);
  morphologicalCalibration(tr, adef);
}

void TryAllMoves(treeInstance& tr, const analysisDef& adef) {
  BuildStartingTree(tr, adef);
  meshTreeSearch(tr, adef, adef.thoroughLazySpr);
}

void PlaceByLikelihood(treeInstance& tr, const analysisDef& adef) {
  BuildStartingTree(tr, adef);
  classifyML(tr, adef);
}

// Parsimony counts changes and uses no likelihood model, hence no initModel here, unlike in
// PlaceByLikelihood.
void PlaceByParsimony(treeInstance& tr, const analysisDef& adef) {
  getStartingTree(tr, adef);
  classifyMP(tr, adef);
}

void FindAncestralStates(treeInstance& tr, const analysisDef& adef) {
  BuildStartingTree(tr, adef);
  modOpt(tr, adef, true, false, adef.likelihoodEpsilon);
  // The nodes are placed after the fit but before the evaluation, so that the likelihood handed
  // over is that of the tree as it stands after placement.
  PlaceUnknownNodes(tr);
  computeAncestralStates(tr, adef, evaluateGenericInitrav(tr, tr.start));
}

void MeasurePlacementBias(treeInstance& tr, const analysisDef& adef) {
  // Comes first, before the costly fit of the model.
  checkSlidingWindow(tr, adef);
  BuildStartingTree(tr, adef);
  modOpt(tr, adef, true, false, adef.likelihoodEpsilon);
  computePlacementBias(tr, adef);
}

// These tests fill the `applies` column of the table and look at the settings alone, so they can
// be called before there is a tree.
bool LooksForRogueTaxa(const analysisDef& adef) { return adef.leaveDropMode; }
bool ComparesTrees(const analysisDef& adef) { return adef.likelihoodTest; }
// -y: the run ends when it has written the tree.
bool WantsStartingTree(const analysisDef& adef) { return adef.parsimonyTreeOnly; }
// A seed of 0 means that no bootstraps are wanted. If both seeds are set, this row stands above
// the one for rapid bootstraps and wins.
bool WantsBootstraps(const analysisDef& adef) { return adef.boot != 0; }
bool WantsRapidBootstraps(const analysisDef& adef) { return adef.rapidBootstrapSeed != 0; }

// The first row that applies counts.
constexpr auto kModes = std::to_array<Mode>({
    {MODEL_OPTIMIZATION, ComparesTrees, TestTrees, false},
    {MODEL_OPTIMIZATION, nullptr, OptimiseModel, true},
    {ML_SEARCH, WantsStartingTree, BuildStartingTree, false},
    {PAIRWISE_DISTANCES, WantsStartingTree, BuildStartingTree, false},
    {MESH_SEARCH, WantsStartingTree, BuildStartingTree, false},
    {ML_SEARCH, WantsBootstraps, doBootstrap, false},
    {ML_SEARCH, WantsRapidBootstraps, doAllInOne, false},
    {ML_SEARCH, nullptr, doInference, false},
    {DRAW_SUPPORT, nullptr, DrawSupports, true},
    {SITE_LIKELIHOODS, nullptr, ScoreTrees<computePerSiteLLs>, true},
    {PARSIMONY_ADDITION, nullptr, CompleteTree, true},
    {CLASSIFY_ML, nullptr, PlaceByLikelihood, false},
    {PAIRWISE_DISTANCES, nullptr, ListDistances, false},
    {BOOTSTRAP_ALIGNMENTS, nullptr, WriteReplicates, false},
    {ELW_TEST, nullptr, ScoreTrees<computeELW>, false},
    {BOOTSTOP_ONLY, nullptr, AnalyseTrees<computeBootStopOnly>, false},
    {TREE_SET_LIKELIHOODS, nullptr, ScoreTrees<computeAllLHs>, false},
    {COMPARE_BIPARTITIONS, nullptr, AnalyseTrees<compareBips>, false},
    {RF_DISTANCES, nullptr, AnalyseTrees<computeRF>, false},
    {MORPH_CALIBRATOR, nullptr, WeighColumns, false},
    {CLASSIFY_MP, nullptr, PlaceByParsimony, false},
    {ANCESTRAL_STATES, nullptr, FindAncestralStates, true},
    {PLACEMENT_BIAS, nullptr, MeasurePlacementBias, false},
    {CONSENSUS_TREE, LooksForRogueTaxa, AnalyseTrees<computeRogueTaxa>, false},
    {CONSENSUS_TREE, nullptr, AnalyseTrees<computeConsensusOnly>, false},
    {MESH_SEARCH, nullptr, TryAllMoves, false},
    {FAST_SEARCH, nullptr, fastSearch, false},
    {SH_SUPPORTS, nullptr, shSupports, false},
});

}  // namespace

// The mode must have a row. Each mode in the table ends with a row without a test, so the
// assertion fails just for modes that the table lacks. For ML_SEARCH with only rapidBootstrapSeed
// set, the tests for a start tree and for standard bootstraps fail and doAllInOne is chosen; with
// no option set, doInference is. The reference points into a constant table and stays valid.
const Mode& FindMode(const analysisDef& adef) {
  const auto found = std::ranges::find_if(kModes, [&](const Mode& row) {
    // The null check has to come before the call, since rows without a test hold no function.
    return row.mode == adef.mode && (row.applies == nullptr || row.applies(adef));
  });
  assert(found != kModes.end());
  return *found;
}

}  // namespace tarpan
