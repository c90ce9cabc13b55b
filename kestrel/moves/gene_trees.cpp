/*
 * Proposes changes to gene trees and to the species tree that holds them. After a gene tree
 * changes shape, ChangeGeneTree draws a species tree that fits it, while Move_SpeciesTree draws
 * one under gene trees that stay. Both go through DrawSpeciesTree, which weighs the state in
 * attempt.before against the one in attempt.now and adds the result to lnProposalRatio.
 * Move_NodeSliderGeneTree shifts the age of one gene tree node and leaves the species tree alone.
 */
#include "kestrel/moves/gene_trees.hpp"

#include <algorithm>

#include "kestrel/model/species_trees.hpp"
#include "kestrel/moves/clock_steps.hpp"
#include "kestrel/moves/clock_topology.hpp"
#include "kestrel/moves/relaxed_lengths.hpp"
#include "kestrel/moves/value_steps.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

constexpr KesFlt kMaxRootDepth = 1000.0;

const Param& SpeciesTreeOf(const Param& param) {
  return *modelSettings[param.relParts[0]].speciesTreeParam;
}

PairDepths MinDepths(const Param& speciesTree, const ChainState& state) {
  return GetMinDepthMatrix(GeneTreesIn(speciesTree, state));
}

// New trees come as close to the gene trees as the present one is.
KesFlt RateOfDraw(const BinaryTree& speciesTree, const PairDepths& minDepths, KesFlt divider) {
  // A mean distance of 0.5 and a divider of 1.2 give 1 / 0.6, about 1.67. The lower limit keeps a
  // mean of zero from being divided by.
  return 1.0 / (divider * std::max(GetMeanDist(speciesTree, minDepths), kMinBranchLength));
}

// Those that had no room between nodes were put together by force.
bool HasLengths(const BinaryTree& tree) {
  return std::ranges::all_of(tree.allDownPass, [&tree](const TreeNode* node) {
    return node == tree.root || node == tree.root->left || node->length > 2.0 * kMinBranchLength;
  });
}

// Draws a new species tree under the gene trees as they are now.
void DrawSpeciesTree(Try& attempt, const Param& param, KesFlt divider) {
  const BinaryTree& former = attempt.before.Tree(param);
  const PairDepths formerMinDepths = MinDepths(param, attempt.before);
  const PairDepths minDepths = MinDepths(param, attempt.now);
  const KesFlt rate = RateOfDraw(former, formerMinDepths, divider);
  PairDepths depths = minDepths;
  ModifyDepthMatrix(depths, attempt.seed, rate);
  BinaryTree& tree = attempt.now.Edit(param);
  GetSpeciesTreeFromMinDepths(tree, depths);
  if (!HasLengths(tree)) {
    attempt.abortMove = YES;
    return;
  }
  // Backward minus forward. The way back would start from the new tree, so its rate comes from
  // that tree and the new minimum depths. The term is added, not assigned, to keep what the gene
  // tree's own move put there.
  attempt.lnProposalRatio +=
      LnProposalProbSpeciesTree(former, formerMinDepths, RateOfDraw(tree, minDepths, divider)) -
      LnProposalProbSpeciesTree(tree, minDepths, rate);
}

// The gene tree has to change first, since the minimum depths are read from attempt.now. The
// divider is 1.0 because attempt.tuning holds the values of the gene tree's move.
void ChangeGeneTree(Try& attempt, void (*change)(Try&)) {
  change(attempt);
  if (!attempt.abortMove) DrawSpeciesTree(attempt, SpeciesTreeOf(attempt.param), 1.0);
}

}  // namespace

void Move_SpeciesTree(Try& attempt) { DrawSpeciesTree(attempt, attempt.param, attempt.tuning[0]); }

void Move_GeneTree1(Try& attempt) { ChangeGeneTree(attempt, Move_ExtSPRClock); }

void Move_GeneTree2(Try& attempt) { ChangeGeneTree(attempt, Move_NNIClock); }

void Move_GeneTree3(Try& attempt) { ChangeGeneTree(attempt, Move_ParsSPRClock); }

void Move_NodeSliderGeneTree(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  TreeNode& node = *tree.intDownPass[RandomIndex(tree.nIntNodes, attempt.seed)];
  const BinaryTree& speciesTree = attempt.now.Tree(SpeciesTreeOf(attempt.param));
  const TreeNode* species = MapGeneTreeToSpeciesTree(tree, speciesTree)[node.index];
  // The node must stay older than its children and than the species tree node it maps to.
  const KesFlt lowest =
      std::max({node.left->nodeDepth, node.right->nodeDepth, species->nodeDepth}) +
      kMinBranchLength;
  const KesFlt highest =
      &node == tree.root->left ? kMaxRootDepth : node.anc->nodeDepth - kMinBranchLength;
  if (highest <= lowest) {
    attempt.abortMove = YES;
    return;
  }
  // The window is never wider than the free interval. Between 3 and 5 with a tuning value of 10 it
  // is 2: a node at 4.8 and a random 0.9 give 5.6, which is reflected to 4.4.
  const KesFlt window = std::min(highest - lowest, attempt.tuning[0]);
  const KesFlt depth = node.nodeDepth + (RandomNumber(attempt.seed) - 0.5) * window;
  SetDepth(node, Reflect(depth, lowest, highest));
  KeepBranchRates(attempt, attempt.param);
}

}  // namespace kestrel
