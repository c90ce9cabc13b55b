/*
 * Turns data and settings into an analysis held in global records. DescribeData derives taxa,
 * links, division models and patterns, MakeStartState then builds the chain states, trees and
 * start values, and the proposals come last. A guard clears the former analysis at the start and a
 * partial one after a failure, so each step can return ERROR without cleaning up. Setting the
 * success flag is the last step, and EnsureAnalysis relies on it to skip work already done.
 */
#include "kestrel/model/analysis_setup.hpp"

#include <string>
#include <utility>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/model/data_compression.hpp"
#include "kestrel/model/division_models.hpp"
#include "kestrel/model/dummy_characters.hpp"
#include "kestrel/model/expanded_models.hpp"
#include "kestrel/model/link_table.hpp"
#include "kestrel/model/parameter_table.hpp"
#include "kestrel/model/proposal_instances.hpp"
#include "kestrel/model/standard_characters.hpp"
#include "kestrel/model/start_topologies.hpp"
#include "kestrel/model/start_values.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/binary_tree.hpp"

namespace kestrel {
namespace {

// Proposals point at parameters, and parameters at the settings of divisions.
void ForgetAnalysis() {
  usedMoves.clear();
  moves.clear();
  chainStates = {};
  params.clear();
  compressedData = {};
  // This resets each division's record but keeps their number. FreeModel is what drops the records
  // themselves.
  modelSettings.assign(modelSettings.size(), {});
  analysis = {};
}

Status CheckNumberOfTaxa() {
  const int count = localTaxa.numLocalTaxa;
  if (count > 2) return NO_ERROR;
  if (count == 2) {
    return Refuse("There must be at least three included taxa, now there are only two\n");
  }
  return Refuse("There must be at least two included taxa, now there is %s\n",
                count == 0 ? "none" : "only one");
}

Status DescribeData() {
  // The check below reads the count that this call renews.
  SetLocalTaxa();
  if (CheckNumberOfTaxa() != NO_ERROR) return ERROR;
  SetUpLinkTable();
  if (CheckExpandedModels() != NO_ERROR || SetModelInfo() != NO_ERROR) return ERROR;
  GetNumDivisionChars();
  if (CompressData() != NO_ERROR) return ERROR;
  AddDummyChars();
  return NO_ERROR;
}

Status MakeStartState(Seed& seed) {
  // Each chain of each run has a slot of its own: 2 runs of 4 chains make 8.
  const int numChains = chainParams.numRuns * chainParams.numChains;
  chainStates.numGlobalChains = numChains;
  // Copy 0 is the current one in each slot at the start.
  chainStates.state.assign(numChains, 0);
  SetModelParams();
  AllocateNormalParams();
  if (AllocateTreeParams() != NO_ERROR) return ERROR;
  sumtParams.numTrees = static_cast<int>(PrintedTrees().size());
  if (FillNormalParams(seed, 0, numChains) != NO_ERROR) return ERROR;
  if (ProcessStdChars(seed) != NO_ERROR) return ERROR;
  return FillTreeParams(seed, 0, numChains);
}

// However a set-up ends, no part of an analysis outlives a failure.
class SetUpGuard {
 public:
  SetUpGuard() {
    // This has to come first, since ForgetAnalysis resets the flags that the report reads.
    ReportLosses();
    ForgetAnalysis();
  }
  ~SetUpGuard() {
    // This runs on each way out of SetUpAnalysis. An early return leaves the flag unset, so
    // whatever was built until then goes.
    if (!analysis.setUpAnalysisSuccess) ForgetAnalysis();
  }
  SetUpGuard(const SetUpGuard&) = delete;
  SetUpGuard& operator=(const SetUpGuard&) = delete;
};

}  // namespace

// Joins the names of the flags that are set, as in "start values, proposal settings", and prints
// nothing when none is.
void ReportLosses() {
  std::string lost;
  for (const auto& [isLost, what] : {std::pair(analysis.hasStartValues, "start values"),
                                     std::pair(analysis.hasProposalSettings, "proposal settings"),
                                     std::pair(analysis.hasRun, "state of the last run")}) {
    if (isLost) lost += std::string(lost.empty() ? "" : ", ") + what;
  }
  if (lost.empty()) return;
  PrintMessage("NOTE: The analysis is set up anew. This resets: %s\n", lost.c_str());
}

Status SetUpAnalysis(Seed& seed) {
  const SetUpGuard guard;
  if (DescribeData() != NO_ERROR || MakeStartState(seed) != NO_ERROR) return ERROR;
  SetMoves();
  analysis.setUpAnalysisSuccess = YES;
  return NO_ERROR;
}

Status EnsureAnalysis() {
  return analysis.setUpAnalysisSuccess ? NO_ERROR : SetUpAnalysis(settings.globalSeed);
}

void SetLocalTaxa() {
  localTaxa = {};
  for (int i = 0; i < taxa.numTaxa; ++i) {
    if (taxa.taxaInfo[i].isDeleted) continue;
    // The count so far is the local number of this taxon, so this must precede the increment. With
    // taxon 0 deleted and outgroup 2, the count is 1 here. A deleted outgroup never gets here, and
    // localOutGroup keeps its reset value.
    if (i == taxa.outGroupNum) localTaxa.localOutGroup = localTaxa.numLocalTaxa;
    localTaxa.localTaxonNames.emplace_back(taxa.taxaNames[i]);
    // The pointer leads into taxa, so it holds only while the calibrations there stay in place.
    localTaxa.localTaxonCalibration.push_back(&taxa.tipCalibration[i]);
    ++localTaxa.numLocalTaxa;
  }
}

Status MoveOutgroup() {
  // Without an analysis there are no trees to move, and the next set-up reads the new outgroup
  // itself.
  if (!analysis.setUpAnalysisSuccess) return NO_ERROR;
  SetLocalTaxa();
  for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
    for (int i = 0; i < numTrees(); ++i) {
      BinaryTree& tree = GetTreeFromIndex(i, chain, 0);
      if (tree.isRooted) continue;
      if (MoveCalculationRoot(tree, localTaxa.localOutGroup) != NO_ERROR) return ERROR;
      if (InitializeTreeCalibrations(tree) != NO_ERROR) return ERROR;
    }
  }
  return NO_ERROR;
}

void FreeModel() {
  // Parameters point at the settings of divisions, so they must go before modelParams does.
  ForgetAnalysis();
  modelSettings.clear();
  modelParams.clear();
  localTaxa = {};
}

}  // namespace kestrel
