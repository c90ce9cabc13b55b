#include "tarpan/run/modes.hpp"

#include <algorithm>
#include <array>
#include <string>

#include "tarpan/alignment/derived_alignments.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/models/binary_model_file.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/reports/result_files.hpp"
#include "tarpan/run/inference.hpp"
#include "tarpan/start/starting_tree.hpp"
#include "tarpan/treesets/bootstopping.hpp"
#include "tarpan/treesets/consensus.hpp"
#include "tarpan/treesets/rf_distances.hpp"
#include "tarpan/treesets/rogue_taxa.hpp"
#include "tarpan/treesets/split_comparison.hpp"
#include "tarpan/treesets/supports.hpp"

namespace tarpan {
namespace {

void OptimiseModel(treeInstance& tr, analysisDef& adef) {
  initModel(tr, adef);
  getStartingTree(tr, adef);
  modOpt(tr, adef, true, true, adef.likelihoodEpsilon);
  writeBinaryModel(tr);
  printLog(tr, adef, true);
  printResult(tr, adef, true);
}

// Adds the taxa that the tree lacks.
void CompleteTree(treeInstance& tr, analysisDef& adef) {
  initModel(tr, adef);
  getStartingTree(tr, adef);
  printStartingTree(tr, adef, true);
}

// -y: the run ends when it has written the tree.
void BuildStartingTree(treeInstance& tr, analysisDef& adef) {
  initModel(tr, adef);
  getStartingTree(tr, adef);
}

void WriteReplicates(treeInstance& tr, analysisDef& adef) { generateBS(tr, adef); }

void DrawSupports(treeInstance& tr, analysisDef& adef) {
  calcBipartitions(tr, adef, runFiles.tree_file, runFiles.bootStrapFile);
}

// Most analyses read the file of several trees.
template <auto Analyse>
void AnalyseTrees(treeInstance& tr, analysisDef& adef) {
  Analyse(tr, runFiles.bootStrapFile, adef);
}

bool FitsOneTree(const analysisDef& adef) { return !adef.likelihoodTest; }
bool LooksForRogueTaxa(const analysisDef& adef) { return adef.leaveDropMode; }
bool WantsStartingTree(const analysisDef& adef) { return adef.parsimonyTreeOnly; }
bool WantsBestTree(const analysisDef& adef) {
  return adef.boot == 0 && adef.rapidBootstrapSeed == 0;
}

// The first row that applies counts.
constexpr auto kModes = std::to_array<Mode>({
    {ML_SEARCH, WantsStartingTree, BuildStartingTree, false},
    {ML_SEARCH, WantsBestTree, doInference, false},
    {DRAW_SUPPORT, nullptr, DrawSupports, true},
    {PARSIMONY_ADDITION, nullptr, CompleteTree, true},
    {BOOTSTRAP_ALIGNMENTS, nullptr, WriteReplicates, false},
    {BOOTSTOP_ONLY, nullptr, AnalyseTrees<computeBootStopOnly>, false},
    {COMPARE_BIPARTITIONS, nullptr, AnalyseTrees<compareBips>, false},
    {RF_DISTANCES, nullptr, AnalyseTrees<computeRF>, false},
    {CONSENSUS_TREE, LooksForRogueTaxa, AnalyseTrees<computeRogueTaxa>, false},
    {CONSENSUS_TREE, nullptr, AnalyseTrees<computeConsensusOnly>, false},
    {MODEL_OPTIMIZATION, FitsOneTree, OptimiseModel, true},
});

}  // namespace

const Mode& FindMode(const analysisDef& adef) {
  const auto found = std::ranges::find_if(kModes, [&](const Mode& row) {
    return row.mode == adef.mode && (row.applies == nullptr || row.applies(adef));
  });
  if (found != kModes.end()) return *found;
  Refuse("\n Error, this analysis is not available in this version of Tarpan, exiting ...\n");
}

}  // namespace tarpan
