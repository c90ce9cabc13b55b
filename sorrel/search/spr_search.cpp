/*
 * Searches for better trees by rounds of SPR moves. Speed_Spr makes one cycle: it refreshes both
 * scores, tries to move each subtree, and checks at the end that the score has not got worse.
 * RunPhase repeats cycles and optimises the free parameters between them, while Spr_Pars repeats
 * them on parsimony alone. Speed_Spr_Loop chains the phases and ends with NNI. A cycle reports
 * through the tree's n_swaps, c_lnL and c_pars.
 */
#include "sorrel/search/spr_search.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/parsimony.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/search/nni_search.hpp"
#include "sorrel/search/parameter_optimisation.hpp"
#include "sorrel/search/search_trace.hpp"
#include "sorrel/search/spr_candidates.hpp"
#include "sorrel/search/spr_moves.hpp"
#include "sorrel/trees/progress.hpp"

namespace sorrel {
namespace {

bool IsVerbose(const Phylo_Tree& tree) { return tree.model->optim.print && !tree.options->quiet; }

// Repeats cycles while they move subtrees and gain something.
void RunPhase(const SprPhase& phase, Phylo_Tree& tree) {
  double before = tree.c_lnL;
  double change = 0.0;
  do {
    Speed_Spr(phase, tree);
    if (tree.n_swaps == 0) break;
    Optimiz_All_Free_Param(tree, IsVerbose(tree));
    // From -5000 to -4990.5 the change is 9.5 and another cycle follows; from there to -4990 it is
    // 0.5 and the phase ends.
    change = std::abs(tree.c_lnL - std::exchange(before, tree.c_lnL));
  } while (change >= 1.0);
}

}  // namespace

void Speed_Spr(const SprPhase& phase, Phylo_Tree& tree) {
  const bool byLikelihood = phase.judgement == kLikelihood;
  RefuseLockedTree(tree);
  Pars(tree, kBothSides);
  Lk(tree, kBothSides);
  const int oldPars = tree.best_pars = tree.c_pars;
  const double oldLnL = tree.best_lnL = tree.c_lnL;
  tree.n_swaps = 0;
  Reset_Spr_List(tree);
  for (Phylo_Edge& edge : tree.edges) {
    // An edge has a subtree at each end; Spr_Subtree returns at once for a link that is a tip.
    Spr_Subtree(&edge, edge.left, phase, tree);
    Spr_Subtree(&edge, edge.rght, phase, tree);
  }

  if (byLikelihood) {
    Optimize_Br_Len_Serie(&tree.nodes[0], tree.nodes[0].v[0], tree.nodes[0].b[0], tree);
    Lk(tree);
    if (IsVerbose(tree)) Print_Lk(tree, "[Branch lengths     ]");
  } else if (IsVerbose(tree)) {
    Print_Pars(tree);
  }
  Pars(tree);
  WriteTrace(tree, byLikelihood);
  tree.best_lnL = tree.c_lnL;
  tree.best_pars = tree.c_pars;
  if (byLikelihood && tree.c_lnL < oldLnL - tree.model->optim.min_diff_lk_local) {
    Sorrel_Printf("\n. old_lnL = %f c_lnL = %f", oldLnL, tree.c_lnL);
    InternalError();
  }
  if (!byLikelihood && tree.c_pars > oldPars) {
    Sorrel_Printf("\n. old_pars = %d c_pars = %d", oldPars, tree.c_pars);
    InternalError();
  }
}

void Speed_Spr_Loop(Phylo_Tree& tree) {
  const bool verbose = IsVerbose(tree);
  tree.best_pars = 100000000;
  if (verbose) Sorrel_Printf("\n. Maximizing likelihood (using SPR moves)...\n");
  Lk(tree);
  Optimiz_All_Free_Param(tree, verbose);
  tree.best_lnL = tree.c_lnL;
  // 2n - 3 is the number of edges, 17 for 10 taxa, so this depth shuts out no place.
  RunPhase({kParsimony, kLikelihood, 2 * tree.n_taxa - 3}, tree);
  if (tree.model->alphabet == kNucleotides) RunPhase({kLikelihood, kLikelihood, 10}, tree);
  FinishWithNNI(tree);
}

void Spr_Pars(Phylo_Tree& tree) {
  Sorrel_Printf("\n. Minimizing parsimony...\n");
  tree.best_pars = 100000000;
  tree.best_lnL = kUnsetLnL;
  do {
    // A move is applied only if it lowers best_pars, so the swaps must run out.
    Speed_Spr({.judgement = kParsimony}, tree);
  } while (tree.n_swaps > 0);
  Sorrel_Printf("\n");
}

}  // namespace sorrel
