#include "sorrel/search/spr_moves.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <ctime>
#include <span>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/parsimony.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/search/side_saver.hpp"
#include "sorrel/trees/progress.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

// The edges of a candidate's pruned node: into the subtree, to the neighbour with the lower number
// and to the one with the higher number.
std::array<Phylo_Edge*, 3> EdgesAround(const Spr_Candidate& move) {
  const Phylo_Node* const node = move.prune_node;
  std::array<Phylo_Edge*, 3> edges{move.subtree_edge, nullptr, nullptr};
  for (Phylo_Edge* const edge : node->b) {
    if (edge == move.subtree_edge) continue;
    (edges[1] == nullptr ? edges[1] : edges[2]) = edge;
  }
  if (Across(*edges[1], node)->num > Across(*edges[2], node)->num) std::swap(edges[1], edges[2]);
  return edges;
}

void SetLengths(const Spr_Candidate& move) {
  const std::array<Phylo_Edge*, 3> edges = EdgesAround(move);
  edges[0]->len = move.subtree_edge_length;
  edges[1]->len = move.low_length;
  edges[2]->len = move.high_length;
}

void KeepLengths(Spr_Candidate& move) {
  const std::array<Phylo_Edge*, 3> edges = EdgesAround(move);
  move.subtree_edge_length = edges[0]->len;
  move.low_length = edges[1]->len;
  move.high_length = edges[2]->len;
}

// Optimises the three lengths around the new place of a subtree, unless the first one shows that
// the move is far worse than the best one.
double OptimiseAround(const Spr_Candidate& move, double best, Phylo_Tree& tree) {
  for (Phylo_Edge* const edge : EdgesAround(move)) {
    Update_P_Lk(tree, edge, move.prune_node);
    OptimiseLength(edge, tree);
    if (tree.c_lnL < best - tree.model->optim.spr_lnL_window) break;
  }
  return tree.c_lnL;
}

// Scores a candidate by the likelihood of the tree with the move applied. `joined` is the length of
// the edge that closes the gap, the same for all candidates; negative until the first one has
// found it.
void ScoreLocally(Spr_Candidate& move, double& joined, double best, Phylo_Tree& tree) {
  const double before = tree.c_lnL;
  const std::vector<double> lengths = BranchLengths(tree);
  const std::array<Phylo_Node*, 3> neighbours = move.prune_node->v;
  SideSaver saver(tree);
  for (EdgeSide& side : move.prune_node->sides) saver.Save(side);

  const Pruned pruned = Prune_Subtree(move.prune_node, move.subtree_root);
  if (joined < 0.0) {
    OptimiseLength(pruned.target, tree);
    joined = pruned.target->len;
  }
  move.joined_length = pruned.target->len = joined;
  for (int k = 0; k < move.path_depth; ++k) {
    Phylo_Node* const node = move.path[k];
    const int slot = SlotOf(move.path[k + 1], node);
    saver.Save(node->sides[slot]);
    Update_P_Lk(tree, node->b[slot], node);
  }

  Graft_Subtree(move.target_edge, move.prune_node, pruned.residual);
  SetLengths(move);
  move.lnL = OptimiseAround(move, best, tree);
  KeepLengths(move);

  Prune_Subtree(move.prune_node, move.subtree_root);
  GraftBack(pruned, move.prune_node, neighbours);
  Restore_Br_Len(lengths, tree);
  tree.c_lnL = before;
}

// Scores the first candidates until one beats the tree, and returns the best of them.
Spr_Candidate* Evaluate_List_Of_Regraft_Pos_Triple(int count, Phylo_Tree& tree) {
  const double gain = tree.model->optim.min_diff_lk_move;
  Spr_Candidate* best = nullptr;
  double bestLnL = kUnsetLnL;
  double joined = -1.0;
  for (int i = 0; i < count; ++i) {
    Spr_Candidate* const move = tree.spr_list[i].get();
    if (move->target_edge == nullptr) continue;
    ScoreLocally(*move, joined, bestLnL, tree);
    if (move->lnL > bestLnL + gain) {
      best = move;
      bestLnL = move->lnL;
    }
    if (move->lnL > tree.best_lnL + gain) break;
  }
  if (best == nullptr) InternalError();
  return best;
}

void Try_One_Spr_Move_Triple(const Spr_Candidate& move, Phylo_Tree& tree) {
  const bool verbose = tree.model->optim.print && !tree.options->quiet;
  const Pruned pruned = Prune_Subtree(move.prune_node, move.subtree_root);
  pruned.target->len = move.joined_length;
  Graft_Subtree(move.target_edge, move.prune_node, pruned.residual);
  SetLengths(move);
  Lk(tree, kBothSides);
  Pars(tree, kBothSides);
  if (std::abs(tree.c_lnL - move.lnL) > 0.001) {
    Sorrel_Printf("\n. c_lnL = %f move_lnL = %f", tree.c_lnL, move.lnL);
    InternalError();
  }
  if (verbose) Print_Lk_And_Pars(tree);
  ++tree.n_swaps;
  tree.best_lnL = tree.c_lnL;
}

void ApplyByParsimony(int count, Phylo_Tree& tree) {
  const auto candidates = std::span(tree.spr_list).first(count);
  const Spr_Candidate& move = **std::ranges::min_element(
      candidates, {}, [](const auto& candidate) { return candidate->pars; });
  if (move.target_edge == nullptr || move.pars >= tree.best_pars) return;
  const Pruned pruned = Prune_Subtree(move.prune_node, move.subtree_root);
  Graft_Subtree(move.target_edge, move.prune_node, pruned.residual);
  Pars(tree, kBothSides);
  tree.best_pars = tree.c_pars;
  if (tree.c_pars != move.pars) InternalError();
  ++tree.n_swaps;
}

// How many of the listed candidates are worth a closer look.
int CountPromising(int tested, const SprPhase& phase, const Phylo_Tree& tree) {
  const int limit = std::min(tested, tree.spr_list_size);
  if (phase.ranking == kLikelihood) return std::min(phase.mostRefined, limit);
  const int threshold = tree.c_pars + tree.model->optim.pars_thresh;
  const auto count =
      std::count_if(tree.spr_list.begin(), tree.spr_list.begin() + limit,
                    [threshold](const auto& candidate) { return candidate->pars <= threshold; });
  return std::max(static_cast<int>(count), 1);
}

}  // namespace

void Spr_Subtree(Phylo_Edge* edge, Phylo_Node* link, const SprPhase& phase, Phylo_Tree& tree) {
  if (link != edge->left && link != edge->rght) InternalError();
  if (link->is_tip) return;
  const int tested = Test_All_Spr_Targets(edge, link, phase, tree);
  if (tested == 0) return;
  const int count = CountPromising(tested, phase, tree);
  if (phase.judgement == kParsimony) {
    ApplyByParsimony(count, tree);
  } else {
    const Spr_Candidate& best = *Evaluate_List_Of_Regraft_Pos_Triple(count, tree);
    const double goal = tree.best_lnL + tree.model->optim.min_diff_lk_move;
    if (best.lnL > goal) Try_One_Spr_Move_Triple(best, tree);
  }
  Reset_Spr_List(tree);
}

}  // namespace sorrel
