/*
 * Changes the number of runs or of chains per run without setting the analysis up again. A map
 * from new to old chain numbers drives the work: the stored states are rearranged by it, the moves
 * are renewed, and each stretch of new chains gets start values and trees. The new count must be
 * stored first, because the map is built from it. When no set up is in place, storing the count is
 * all that happens.
 */
#include "kestrel/model/chain_counts.hpp"

#include <algorithm>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/model/proposal_instances.hpp"
#include "kestrel/model/standard_characters.hpp"
#include "kestrel/model/start_topologies.hpp"
#include "kestrel/model/start_values.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

// The old number of each chain after a change of the counts, -1 for a new one. Chains keep their
// run and their position in it.
std::vector<int> FormerChains(int formerRuns, int formerChains) {
  std::vector<int> former;
  for (int run = 0; run < chainParams.numRuns; ++run) {
    for (int chain = 0; chain < chainParams.numChains; ++chain) {
      // Going from two to three chains in each of three runs gives 0, 1, -1, 2, 3, -1, 4, 5, -1.
      const bool isNew = run >= formerRuns || chain >= formerChains;
      former.push_back(isNew ? -1 : run * formerChains + chain);
    }
  }
  return former;
}

void MoveStates(const std::vector<int>& former) {
  chainStates.numGlobalChains = static_cast<int>(former.size());
  // Copy 0 becomes the current one for every chain, kept or new.
  chainStates.state.assign(former.size(), 0);
  chainStates.paramValues.Rearrange(former);
  chainStates.intValues.Rearrange(former);
  chainStates.stdStateFreqs.Rearrange(former);
  chainStates.cppEvents.Rearrange(former);
  chainStates.isGiven.Rearrange(former);
  chainStates.mcmcTree.Rearrange(former);
}

Status StartChains(int from, int to) {
  Seed& seed = settings.globalSeed;
  if (FillNormalParams(seed, from, to) != NO_ERROR) return ERROR;
  if (chainStates.stdStateFreqs.RowSize() > 0) FillStdStateFreqs(from, to, seed);
  // The trees come without links, so they must exist before FillTreeParams fills them.
  MakeChainTrees(from, to);
  return FillTreeParams(seed, from, to);
}

Status StartNewChains(const std::vector<int>& former) {
  const int count = static_cast<int>(former.size());
  for (int from = 0; from < count; ++from) {
    if (former[from] >= 0) continue;
    int to = from;
    while (to < count && former[to] < 0) ++to;
    if (StartChains(from, to) != NO_ERROR) return ERROR;
    // Chain `to` is a kept one or the end, so the loop's increment may skip it. New chains 2, 5
    // and 8 are started as 2 to 3, 5 to 6 and 8 to 9.
    from = to;
  }
  return NO_ERROR;
}

void NameTrees(int chain) {
  for (int copy = 0; copy < 2; ++copy) {
    for (int tree = 0; tree < numTrees(); ++tree) {
      GetTreeFromIndex(tree, chain, copy).name = TreeName(tree, chain);
    }
  }
}

// Chains that stay keep their probabilities and tuning.
void MoveProposalSettings(const std::vector<int>& former) {
  const bool hasTargetRates = std::ranges::any_of(moves, [](const auto& move) {
    return std::ranges::any_of(move->chains, [&move](const ChainMove& chain) {
      return chain.targetRate != move->moveType->targetAcceptance;
    });
  });
  if (hasTargetRates) PrintMessage("NOTE: This resets the target rates of the proposals\n");
  for (const auto& move : moves) {
    // A newly allocated move supplies the defaults for all chains; only the two values below are
    // carried over, so changed target rates are lost.
    std::vector<ChainMove> chains = AllocateMove(*move->moveType, *move->parm)->chains;
    for (std::size_t i = 0; i < former.size(); ++i) {
      if (former[i] < 0) continue;
      chains[i].relProposalProb = move->chains[former[i]].relProposalProb;
      chains[i].tuningParam = move->chains[former[i]].tuningParam;
    }
    move->chains = std::move(chains);
  }
}

// An analysis whose new chains have no start is set up again by the next command that needs it.
Status EndChange(Status status) {
  if (status != NO_ERROR) analysis.setUpAnalysisSuccess = NO;
  return status;
}

}  // namespace

Status ChangeNumRuns(int from, int to) {
  // Stored even when nothing else is done, so that a later set up finds the new count.
  chainParams.numRuns = to;
  if (from == to || !analysis.setUpAnalysisSuccess) return NO_ERROR;
  const std::vector<int> former = FormerChains(from, chainParams.numChains);
  MoveStates(former);
  SetMoves();
  return EndChange(StartNewChains(former));
}

Status ChangeNumChains(int from, int to) {
  chainParams.numChains = to;
  if (from == to || !analysis.setUpAnalysisSuccess) return NO_ERROR;
  const std::vector<int> former = FormerChains(chainParams.numRuns, from);
  MoveStates(former);
  // Growth shifts the chains of later runs. From two to three chains, old chain 2 becomes chain 3,
  // and without a new name it would share "mcmc.tree_3" with the new chain 2. Shrinking leaves the
  // names alone.
  for (int chain = 0; to > from && chain < chainStates.numGlobalChains; ++chain) {
    if (former[chain] >= 0) NameTrees(chain);
  }
  MoveProposalSettings(former);
  return EndChange(StartNewChains(former));
}

}  // namespace kestrel
