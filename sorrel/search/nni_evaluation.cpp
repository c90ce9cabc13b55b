/*
 * Tries both ways of exchanging a subtree across an inner edge, fits the length of that edge for
 * each and for the standing arrangement, and leaves log-likelihoods, lengths and the choice in the
 * edge's NNI record. The two alternatives are scored first; the standing arrangement comes last,
 * which also checks that the exchanges were undone. NNI then puts back the length and c_lnL, so
 * that edges can be scored one after another from the same state, and the scores order the edges.
 */
#include "sorrel/search/nni_evaluation.hpp"

#include <algorithm>
#include <cmath>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

// Fast evaluations are content with the first step towards the best length.
double OptimiseInnerLength(Phylo_Edge* edge, Phylo_Tree& tree) {
  const Optim_Settings& optim = tree.model->optim;
  if (!optim.fast_nni) return OptimiseLength(edge, tree);
  return Br_Len_Brent(kMaxLength, edge->len, kMinLength, optim.min_diff_lk_local, edge, tree, 2,
                      false);
}

// Scores the tree with `p` and `q` exchanged, and puts them back.
double ScoreAlternative(Phylo_Node* p, Phylo_Node* q, Phylo_Edge* edge, Phylo_Tree& tree,
                        double& length) {
  Phylo_Node* const left = edge->left;
  Phylo_Node* const rght = edge->rght;
  edge->len = edge->nni.init_len;
  Swap(p, left, rght, q, tree);
  Update_Lk_At_Given_Edge(edge, tree);
  const double lnL = OptimiseInnerLength(edge, tree);
  length = edge->len;
  // This names `q` first because it now hangs at `left`, where `p` was.
  Swap(q, left, rght, p, tree);
  return lnL;
}

double ScoreCurrent(Phylo_Edge* edge, Phylo_Tree& tree) {
  const Nni_Record& record = edge->nni;
  const double tolerance = tree.model->optim.min_diff_lk_local;
  edge->len = record.init_len;
  const double start = Update_Lk_At_Given_Edge(edge, tree);
  // At the length it had on entry the tree must give the log-likelihood it had on entry. A larger
  // difference means that an exchange was not fully undone or that c_lnL was not that of the tree
  // when NNI was called.
  if (std::abs(start - record.init_lnL) > tolerance) {
    Sorrel_Printf("\n. lk_init = %f; lk = %f diff = %f\n", record.init_lnL, start,
                  record.init_lnL - start);
    Sorrel_Printf("\n. Curr_lnL = %f\n", Return_Lk(tree));
    Warn_And_Exit("\n. Err. in NNI (3)\n");
  }
  return OptimiseInnerLength(edge, tree);
}

void ChooseArrangement(Nni_Record& record, const Phylo_Edge& edge, Phylo_Node* p,
                       const std::array<Phylo_Node*, 2>& q) {
  const double lk0 = record.lk0;
  const double lk1 = record.lk1;
  const double lk2 = record.lk2;
  // A tie for the best place meets none of the strict comparisons: -100, -100 and -105 give -1.
  // The tree then keeps its arrangement, with a positive score that reads as no gain.
  record.best_conf = lk0 > std::max(lk1, lk2)   ? 0
                     : lk1 > std::max(lk2, lk0) ? 1
                     : lk2 > std::max(lk1, lk0) ? 2
                                                : -1;
  if (record.best_conf < 0) {
    record.score = 1.0;
    record.best_conf = 0;
  }
  const bool stays = record.best_conf == 0;
  record.best_len = stays ? record.len0 : record.best_conf == 1 ? record.len1 : record.len2;
  record.swap_node_v1 = stays ? nullptr : p;
  record.swap_node_v2 = stays ? nullptr : edge.left;
  record.swap_node_v3 = stays ? nullptr : edge.rght;
  record.swap_node_v4 = stays ? nullptr : q[record.best_conf - 1];
}

}  // namespace

void NNI(Phylo_Tree& tree, Phylo_Edge* edge) {
  const double tolerance = tree.model->optim.min_diff_lk_local;
  Nni_Record& record = edge->nni;
  record.init_len = edge->len;
  record.init_lnL = tree.c_lnL;
  Phylo_Node* const p = edge->left->v[edge->left_dirs[1]];
  const std::array<Phylo_Node*, 2> q{edge->rght->v[edge->rght_dirs[0]],
                                     edge->rght->v[edge->rght_dirs[1]]};
  record.lk1 = ScoreAlternative(p, q[0], edge, tree, record.len1);
  record.lk2 = ScoreAlternative(p, q[1], edge, tree, record.len2);
  record.lk0 = ScoreCurrent(edge, tree);
  record.len0 = edge->len;

  // Negative scores are gains: -1000 against -998 and -1003 gives -2.
  record.score = record.lk0 - std::max(record.lk1, record.lk2);
  const bool equal = std::abs(record.score) < tolerance;
  if (equal) record.score = 0.0;
  ChooseArrangement(record, *edge, p, q);
  if (equal) record.lk1 = record.lk2 = record.lk0;
  edge->len = record.init_len;
  tree.c_lnL = record.init_lnL;
}

void Sort_Edges_NNI_Score(std::vector<Phylo_Edge*>& edges) {
  std::ranges::stable_sort(edges, [](const Phylo_Edge* first, const Phylo_Edge* second) {
    return first->nni.score < second->nni.score;
  });
}

}  // namespace sorrel
