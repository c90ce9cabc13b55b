/*
 * Improves a topology by parsimony with many interchanges in each step. Simu_Pars rescores the
 * tree, and TakeStep lets NNI_Pars score the internal edges and then applies the best part of the
 * promising swaps. Scores are found one edge at a time, so swaps made together can still make the
 * tree worse; Mov_Backward_Topo_Pars then retreats to fewer of them. The search ends when a step
 * brings no change or the limit is reached.
 */
#include "sorrel/toolbox/search/parsimony_nni.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/parsimony.hpp"
#include "sorrel/search/nni_evaluation.hpp"
#include "sorrel/search/nni_selection.hpp"
#include "sorrel/toolbox/likelihood/parsimony_steps.hpp"
#include "sorrel/trees/directions.hpp"
#include "sorrel/trees/progress.hpp"
#include "sorrel/trees/rearrangements.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

using Edges = std::vector<Phylo_Edge*>;

void ExchangeFirst(const Edges& edges, int count, Phylo_Tree& tree) {
  for (int i = 0; i < count; ++i) ExchangeSubtrees(*edges[i], tree);
}

// Undoes ExchangeFirst in reverse, since each swap was made on the tree that the earlier ones had
// left.
void PutFirstBack(const Edges& edges, int count, Phylo_Tree& tree) {
  for (int i = count - 1; i >= 0; --i) ExchangeSubtrees(*edges[i], tree);
}

// After a step that made the tree worse: takes a half, a third and so on of its swaps, until the
// tree is as good as before.
void Mov_Backward_Topo_Pars(Phylo_Tree& tree, int pars_old, const Edges& swapped) {
  int applied = static_cast<int>(swapped.size());
  for (int divisor = 2; tree.c_pars > pars_old && applied > 0; ++divisor) {
    // `applied` still holds the count of the round before, so this returns to the tree before the
    // step. Eight swaps are retried as 4, 2, 2, 1 and so on, down to none.
    PutFirstBack(swapped, applied, tree);
    applied = static_cast<int>(swapped.size()) / divisor;
    ExchangeFirst(swapped, applied, tree);
    Pars(tree, kBothSides);
  }
  // With no swap left the old topology is back, so a worse score here means that the tree was not
  // restored.
  if (tree.c_pars > pars_old) Exit("\n. Err: mov_back failed\n");
}

// Scores all edges and applies most of the swaps that pay. Returns the edges that were swapped.
Edges TakeStep(Phylo_Tree& tree) {
  constexpr double kShare = 0.75;
  Fill_Dir_Table(tree);
  for (Phylo_Edge& edge : tree.edges) {
    if (!edge.rght->is_tip) NNI_Pars(tree, &edge);
  }
  Edges swapped = Select_Edges_To_Swap(tree);
  Sort_Edges_NNI_Score(swapped);
  // Rounding up keeps at least one swap if there is any: 1 stays 1, 2 stays 2 and 5 becomes 4. The
  // sort has put the best first, so the weakest are cut.
  swapped.resize(static_cast<std::size_t>(std::ceil(kShare * static_cast<double>(swapped.size()))));
  tree.n_nni_swaps = static_cast<int>(swapped.size());
  ExchangeFirst(swapped, tree.n_nni_swaps, tree);
  return swapped;
}

}  // namespace

void NNI_Pars(Phylo_Tree& tree, Phylo_Edge* edge) {
  Phylo_Node* const left = edge->left;
  Phylo_Node* const rght = edge->rght;
  Phylo_Node* const p = left->v[edge->left_dirs[1]];
  const std::array<Phylo_Node*, 2> q{rght->v[edge->rght_dirs[0]], rght->v[edge->rght_dirs[1]]};
  const int before = tree.c_pars;
  std::array<int, 2> pars{};
  for (int i = 0; i < 2; ++i) {
    Swap(p, left, rght, q[i], tree);
    pars[i] = Update_Pars_At_Given_Edge(edge, tree);
    // The same exchange with p and q[i] in each other's place restores the tree before the next
    // trial.
    Swap(q[i], left, rght, p, tree);
  }
  // Scoring the restored tree brings the edge and c_pars back to their old state and proves that
  // the swaps were undone.
  const int current = Update_Pars_At_Given_Edge(edge, tree);
  if (current != before) {
    Sorrel_Printf("\n. pars_init = %d; pars0 = %d\n", before, current);
    Warn_And_Exit("\n. Err. in NNI (3)\n");
  }

  Nni_Record& record = edge->nni;
  const int better = std::min(pars[0], pars[1]);
  // From 10 steps, scores of 9 and 9 are a tie, as neither swap is preferred, and so are 10 and
  // 12. Scores of 9 and 11 are not: the record gets score -1 and configuration 1.
  const bool isTie = current >= better && (pars[0] == pars[1] || current == better);
  const bool stays = current < better || isTie;
  record.score = isTie ? 1.0 : better - current;
  record.best_conf = stays ? 0 : pars[0] < pars[1] ? 1 : 2;
  record.swap_node_v1 = stays ? nullptr : p;
  record.swap_node_v2 = stays ? nullptr : left;
  record.swap_node_v3 = stays ? nullptr : rght;
  // The index is used only when a swap is chosen, so best_conf is then 1 or 2.
  record.swap_node_v4 = stays ? nullptr : q[record.best_conf - 1];
}

void Simu_Pars(Phylo_Tree& tree, int n_step_max) {
  const bool verbose = tree.model->optim.print && !tree.options->quiet;
  Update_Dirs(tree);
  if (verbose) {
    Sorrel_Printf("\n. Starting simultaneous NNI moves (parsimony criterion)...\n");
  }
  Edges swapped;
  int before = 0;
  for (int step = 1;; ++step) {
    Pars(tree, kBothSides);
    if (verbose) {
      Print_Pars(tree);
      if (step > 1)
        Sorrel_Printf("[%4d %s]", tree.n_nni_swaps, swapped.size() < 2 ? "NNI " : "NNIs");
    }
    if (step > 1 && tree.c_pars > before) {
      if (verbose) Sorrel_Printf("\n\n. Moving backward (topology) \n");
      Mov_Backward_Topo_Pars(tree, before, swapped);
    }
    // This test follows the retreat, so a step that was taken back entirely counts as no change.
    // With a limit of 1, one step is made and the second pass still scores it, and retreats if
    // needed, before returning.
    if (tree.c_pars == before || step > n_step_max) return;
    before = tree.c_pars;
    swapped = TakeStep(tree);
  }
}

}  // namespace sorrel
