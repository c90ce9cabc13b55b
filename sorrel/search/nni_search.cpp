/*
 * Climbs by taking many interchanges in one step and checking the result afterwards. Each pass of
 * Simu evaluates the tree; if the last step made it worse, Mov_Backward_Topo_Bl shrinks that step,
 * and then TakeStep scores the inner edges and makes the next one. Both measure changes of length
 * from saved_len, the lengths before the step. FinishWithNNI alternates these passes with fits of
 * the model until neither gains enough.
 */
#include "sorrel/search/nni_search.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/search/five_branches.hpp"
#include "sorrel/search/nni_evaluation.hpp"
#include "sorrel/search/nni_selection.hpp"
#include "sorrel/search/parameter_optimisation.hpp"
#include "sorrel/search/search_trace.hpp"
#include "sorrel/trees/directions.hpp"
#include "sorrel/trees/progress.hpp"
#include "sorrel/trees/rearrangements.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

constexpr double kStep = 0.75;  // share of the candidates, and of the way to the best lengths

using Edges = std::vector<Phylo_Edge*>;

void ApplySwaps(const Edges& edges, int count, Phylo_Tree& tree) {
  for (int i = 0; i < count; ++i) {
    ExchangeSubtrees(*edges[i], tree);
    edges[i]->len = edges[i]->nni.best_len;
  }
}

void UndoSwaps(const Edges& edges, int count, Phylo_Tree& tree) {
  // Later swaps may have moved the subtrees of earlier ones, so they are taken back last to first.
  for (int i = count - 1; i >= 0; --i) {
    ExchangeSubtrees(*edges[i], tree);
    edges[i]->len = edges[i]->saved_len;
  }
}

// After a step that made the tree worse: takes a half, a third and so on of its swaps and of its
// changes of length, until the tree is as good as before.
void Mov_Backward_Topo_Bl(Phylo_Tree& tree, double lk_old, const Edges& swapped) {
  constexpr int kMaxDivisor = 1000;
  const int count = static_cast<int>(swapped.size());
  const std::vector<double> lengths = BranchLengths(tree);
  int divisor = 2;
  do {
    for (Phylo_Edge& edge : tree.edges) {
      edge.len = edge.saved_len + (lengths[edge.num] - edge.saved_len) / divisor;
    }
    // With six swaps, divisor 2 undoes 6 and applies 3, divisor 3 undoes 3 and applies 2, and
    // divisor 7 leaves none. UndoSwaps needs the count that the round before applied, hence
    // divisor - 1.
    UndoSwaps(swapped, count / (divisor - 1), tree);
    ApplySwaps(swapped, count / divisor, tree);
    Lk(tree);
    ++divisor;
  } while (tree.c_lnL < lk_old && divisor < kMaxDivisor);
  if (tree.c_lnL < lk_old) {
    UndoSwaps(swapped, count / (divisor - 1), tree);
    Restore_Br_Len(tree);
    Lk(tree);
  }
  for (Phylo_Edge& edge : tree.edges) edge.nni.score = 1.0;
  if (tree.c_lnL <= lk_old - tree.model->optim.min_diff_lk_local) {
    Exit("\n. Err: mov_back failed\n");
  }
}

// Scores all edges and takes the step that they promise. Returns the edges that were swapped.
Edges TakeStep(Phylo_Tree& tree) {
  Fill_Dir_Table(tree);
  Fix_All(tree);
  for (Phylo_Edge& edge : tree.edges) {
    if (!edge.rght->is_tip) NNI(tree, &edge);
  }
  Edges swapped = Select_Edges_To_Swap(tree);
  Sort_Edges_NNI_Score(swapped);
  Optimiz_Ext_Br(tree);
  for (Phylo_Edge& edge : tree.edges) {
    edge.len = edge.saved_len + kStep * (edge.nni.len0 - edge.saved_len);
  }
  // Rounding up keeps at least one swap if there is a candidate: 1 gives 1, and 5 give 4. The list
  // is sorted, so the weakest are dropped. ApplySwaps then gives the swapped edges their full
  // best_len, not three quarters of the way to it.
  const int count = static_cast<int>(std::ceil(kStep * static_cast<double>(swapped.size())));
  swapped.resize(count);
  ApplySwaps(swapped, count, tree);
  tree.n_nni_swaps = count;
  return swapped;
}

}  // namespace

int Simu(Phylo_Tree& tree, int n_step_max) {
  const Optim_Settings& optim = tree.model->optim;
  const bool verbose = optim.print && !tree.options->quiet;
  const int patience = tree.model->invar ? 8 : 5;  // steps without a swap
  RefuseLockedTree(tree);
  Update_Dirs(tree);
  tree.c_lnL = kUnsetLnL;
  Edges swapped;
  int withoutSwap = 0;
  // The limit is tested after the evaluation, so that the last step is still checked and, if need
  // be, shrunk: with n_step_max 10 the eleventh pass evaluates and leaves.
  for (int step = 1;; ++step) {
    const double before = tree.c_lnL;
    Lk(tree, kBothSides);
    if (tree.c_lnL < before) {
      if (verbose) Sorrel_Printf("\n\n. Moving backward\n");
      Mov_Backward_Topo_Bl(tree, before, swapped);
      Record_Br_Len(tree);
      Lk(tree, kBothSides);
    }
    if (step > n_step_max) break;
    WriteTrace(tree, true);
    if (verbose) Print_Lk(tree, "[Topology           ]");
    const bool settled = tree.c_lnL > before && tree.c_lnL - before < optim.min_diff_lk_global;
    if (settled || withoutSwap > patience) break;
    swapped = TakeStep(tree);
    withoutSwap = swapped.empty() ? withoutSwap + 1 : 0;
  }
  // Counts the swaps that the last TakeStep made, even if moving backward then took some of them
  // back.
  return static_cast<int>(swapped.size());
}

void FinishWithNNI(Phylo_Tree& tree) {
  const Optim_Settings& optim = tree.model->optim;
  const bool verbose = optim.print && !tree.options->quiet;
  do {
    double before = 0.0;
    do {
      before = tree.c_lnL;
      if (Simu(tree, 10) == 0) break;
      Optimiz_All_Free_Param(tree, verbose);
    } while (tree.c_lnL > before + optim.min_diff_lk_global);
    Round_Optimize(tree, 100);
  } while (optim.five_branch && Check_NNI_Five_Branches(tree));
  if (verbose) Sorrel_Printf("\n");
}

void Simu_Loop(Phylo_Tree& tree) {
  const bool verbose = tree.model->optim.print && !tree.options->quiet;
  Lk(tree);
  if (verbose) Sorrel_Printf("\n. Maximizing likelihood (using NNI moves)...\n");
  Optimiz_All_Free_Param(tree, verbose);
  FinishWithNNI(tree);
}

}  // namespace sorrel
