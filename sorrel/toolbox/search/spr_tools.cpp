/*
 * Moves subtrees by regrafting: in a round over both ends of each edge, at random, or as one given
 * move that is kept only if it pays. Random and given moves share two steps: Prune_Subtree takes
 * the subtree out, and Graft_Subtree needs the residual edge that this leaves over. A given move
 * is measured against `best_lnL`, which must therefore be set beforehand and rises with each move
 * that is kept.
 */
#include "sorrel/toolbox/search/spr_tools.hpp"

#include <utility>

#include "sorrel/base/console.hpp"
#include "sorrel/base/random.hpp"
#include "sorrel/likelihood/parsimony.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/search/spr_moves.hpp"
#include "sorrel/toolbox/trees/subtree_queries.hpp"
#include "sorrel/trees/progress.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

// Draws the subtree and the target of a move. False when they don't make one.
bool DrawMove(Spr_Candidate& move, Phylo_Tree& tree) {
  const int edges = static_cast<int>(tree.edges.size());
  move.subtree_edge = &tree.edges[RandomIndex(edges)];
  move.target_edge = &tree.edges[RandomIndex(edges)];
  if (move.target_edge == move.subtree_edge) return false;
  move.prune_node = move.subtree_edge->left;
  move.subtree_root = move.subtree_edge->rght;
  // If the target lies behind the right end, the other side of the edge moves instead. Either way
  // the target is on the side of the prune node, which thus can't be a tip.
  if (!Check_Spr_Move_Validity(move)) std::swap(move.prune_node, move.subtree_root);
  // Next to the pruned node, the target is where the subtree hangs already.
  return move.target_edge->left != move.prune_node && move.target_edge->rght != move.prune_node;
}

}  // namespace

void Spr(const SprPhase& phase, Phylo_Tree& tree) {
  Reset_Spr_List(tree);
  for (Phylo_Edge& edge : tree.edges) {
    Spr_Subtree(&edge, edge.left, phase, tree);
    Spr_Subtree(&edge, edge.rght, phase, tree);
  }
}

void Random_Spr(int count, Phylo_Tree& tree) {
  // With three taxa each edge touches the one inner node, so DrawMove would fail forever and the
  // loop below would not end.
  if (count > 0 && tree.n_taxa < 4) Warn_And_Exit("\n. Could not find a valid move...\n");
  Spr_Candidate move;
  for (int i = 0; i < count; ++i) {
    while (!DrawMove(move, tree)) {
    }
    const Pruned pruned = Prune_Subtree(move.prune_node, move.subtree_root);
    Graft_Subtree(move.target_edge, move.prune_node, pruned.residual);
  }
}

bool Try_One_Spr_Move_Full(Spr_Candidate& move, Phylo_Tree& tree) {
  const Optim_Settings& optim = tree.model->optim;
  // Lengths and neighbours are saved before the pruning, since the move and the optimisation
  // change them.
  const std::vector<double> lengths = BranchLengths(tree);
  const std::array<Phylo_Node*, 3> neighbours = move.prune_node->v;
  const Pruned pruned = Prune_Subtree(move.prune_node, move.subtree_root);
  Graft_Subtree(move.target_edge, move.prune_node, pruned.residual);
  OptimiseAllLengths(tree);
  Lk(tree, kBothSides);
  // A gain of exactly `min_diff_lk_move` is still too small.
  if (tree.c_lnL <= tree.best_lnL + optim.min_diff_lk_move) {
    Prune_Subtree(move.prune_node, move.subtree_root);
    GraftBack(pruned, move.prune_node, neighbours);
    Restore_Br_Len(lengths, tree);
    Lk(tree, kBothSides);
    Pars(tree, kBothSides);
    return false;
  }
  Pars(tree, kBothSides);
  if (optim.print && !tree.options->quiet) Print_Lk(tree, "[Topology           ]");
  ++tree.n_swaps;
  tree.best_lnL = tree.c_lnL;
  Record_Br_Len(tree);
  return true;
}

std::unique_ptr<Spr_Candidate> Make_One_Spr(const Phylo_Tree& tree) {
  auto move = std::make_unique<Spr_Candidate>();
  // A path can't hold more than the n_taxa - 2 inner nodes and a tip at either end.
  move->path.resize(tree.n_taxa);
  return move;
}

bool Check_Spr_Move_Validity(const Spr_Candidate& move) {
  // One end is enough: both ends of the target lie on the same side of the subtree's edge, unless
  // it is that edge itself.
  return !Found_In_Subtree(move.prune_node, move.subtree_root, move.target_edge->left);
}

void Randomize_Spr_List(Phylo_Tree& tree) {
  for (int i = 0; i < tree.spr_list_size; ++i) {
    std::swap(tree.spr_list[i], tree.spr_list[RandomIndex(tree.spr_list_size)]);
  }
}

}  // namespace sorrel
