/*
 * Brings the chains to the state from which a run begins. A fresh start settles the parameter
 * values, then the trees, and perturbs the trees last; an appended run takes its state from the
 * checkpoint file by executing it as commands. Both ways end with an update of the clock rate of
 * each chain. Work stops at the first failure, which may leave the chains partly changed.
 */
#include "kestrel/mcmc/start_state.hpp"

#include <string>

#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/likelihood/parsimony_start_trees.hpp"
#include "kestrel/mcmc/append_check.hpp"
#include "kestrel/model/clock_rate_start.hpp"
#include "kestrel/model/species_trees.hpp"
#include "kestrel/model/standard_characters.hpp"
#include "kestrel/model/start_branch_lengths.hpp"
#include "kestrel/model/start_topologies.hpp"
#include "kestrel/model/start_values.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/trees/start_trees.hpp"
#include "kestrel/trees/tree_conversions.hpp"

namespace kestrel {
namespace {

// Whether the start state has to be drawn anew: the seed that the user has set decides about it,
// but not about what an earlier run has left.
bool HasOldStart() { return analysis.isOlderThanSeed && !analysis.hasRun; }

// keepGiven spares the start values that the user has given; a reset overwrites them too.
Status DrawValues(Seed& seed, bool keepGiven) {
  const int numChains = chainStates.numGlobalChains;
  if (FillNormalParams(seed, 0, numChains, keepGiven) != NO_ERROR) return ERROR;
  if (chainStates.stdStateFreqs.RowSize() > 0) FillStdStateFreqs(0, numChains, seed, keepGiven);
  return NO_ERROR;
}

Status ResetValues(Seed& seed) {
  // Without a reset, values are drawn only if they come from before the seed, so a run can go on
  // from the present state.
  if (chainParams.startParams != "Reset") return HasOldStart() ? DrawValues(seed, YES) : NO_ERROR;
  PrintMessage("Resetting starting values for substitution model parameters\n");
  return DrawValues(seed, NO);
}

Status ResetTrees(Seed& seed) {
  const int numChains = chainStates.numGlobalChains;
  // All trees are drawn anew here, so it doesn't matter whether they are older than the seed.
  if (chainParams.startTree == "Random") {
    PrintMessage("Resetting starting trees and tree parameters\n");
    return FillTreeParams(seed, 0, numChains);
  }
  // Parsimony trees depend on the trees before them, and constrained ones aren't built.
  if (HasOldStart() && FillTreeParams(seed, 0, numChains, YES) != NO_ERROR) return ERROR;
  if (chainParams.startTree == "Parsimony") {
    PrintMessage("Rebuilding starting trees using random addition sequences and parsimony\n");
    return BuildParsTrees(seed);
  }
  return NO_ERROR;
}

// The other trees of the topology follow, each with its own branch lengths. A clock tree starts
// like a random one.
Status PerturbTopology(const Param& topology, int chain, Seed& seed) {
  BinaryTree& tree = GetTree(topology, chain, 0);
  if (RandPerturb(tree, chainParams.numStartPerts, seed) != NO_ERROR) return ERROR;
  // The clock tree's subparameters are filled as a whole, so the loop below is for trees without a
  // clock.
  if (tree.isClock) return FillTopologySubParams(topology, chain, seed);
  for (const Param* param : topology.subParams) {
    BinaryTree& follower = GetTree(*param, chain, 0);
    // The topology's own tree may be among those of its subparameters; it is perturbed already and
    // must not be reset from itself.
    if (&follower != &tree) {
      ResetTopologyFromTree(follower, tree);
      if (InitializeTreeCalibrations(follower) != NO_ERROR) return ERROR;
    }
    if (param->paramType == PARAM_BRLENS) FillBrlensSubParams(*param, chain);
  }
  return NO_ERROR;
}

Status PerturbTrees(Seed& seed) {
  if (chainParams.numStartPerts <= 0) return NO_ERROR;
  PrintMessage("Randomly perturbing starting trees\n");
  for (const Param& param : params) {
    if (param.paramType != PARAM_TOPOLOGY) continue;
    // A fixed topology has to stay, however many perturbations are asked for.
    if (modelParams[param.relParts[0]].topologyPr == "Fixed") continue;
    for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
      if (PerturbTopology(param, chain, seed) != NO_ERROR) return ERROR;
    }
  }
  // The topologies may have changed, so the species tree is filled in after all of them.
  if (FindSpeciesTree() == nullptr) return NO_ERROR;
  return FillSpeciesTreeParams(seed, 0, chainStates.numGlobalChains);
}

Status StartAfresh(Seed& seed) {
  if (ResetValues(seed) != NO_ERROR) return ERROR;
  if (ResetTrees(seed) != NO_ERROR) return ERROR;
  return PerturbTrees(seed);
}

// The checkpoint's commands set values, trees and tuning of all chains.
Status ReadCheckpoint(CheckPointInfo& earlier) {
  PrintMessage("Getting values from previous run\n");
  const std::string name = chainParams.chainFileName + ".ckp";
  if (!TestOpenTextFileR(name)) {
    PrintMessage("Could not find the checkpoint file '%s'.\n", name.c_str());
    return Refuse("Make sure it is in the working directory.\n");
  }
  if (ReadCheckPointInfo(name, earlier) != NO_ERROR) return ERROR;
  if (earlier.generation == 0) {
    return Refuse("Could not find the number of generations in previous run.\n");
  }
  // With numGen at 400, a checkpoint at generation 400 leaves nothing to do, while one at 200
  // leaves 200 generations.
  if (earlier.generation >= chainParams.numGen) {
    PrintMessage("The specified number of generations (%d) was already finished in\n",
                 chainParams.numGen);
    return Refuse("the previous run you are trying to append to.\n");
  }
  // The comparison comes before the checkpoint's commands, so that a mismatch is refused while the
  // chains still have their own state.
  if (AnyFailed(CompareWithEarlier(earlier) != NO_ERROR)) return ERROR;
  chainParams.isResuming = YES;
  const Status restored = ExecuteFile(name);
  // Lowered before the result is tested, so that a failure doesn't leave later commands in
  // resuming mode.
  chainParams.isResuming = NO;
  if (restored != NO_ERROR) return ERROR;
  PrintMessage("Using samples up to generation %d from previous analysis.\n", earlier.generation);
  return NO_ERROR;
}

}  // namespace

Status SetStartState(Seed& seed, CheckPointInfo& earlier) {
  const Status status = chainParams.append ? ReadCheckpoint(earlier) : StartAfresh(seed);
  if (status != NO_ERROR) return ERROR;
  for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
    if (UpdateClockRate(chain, 0.0) != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

}  // namespace kestrel
