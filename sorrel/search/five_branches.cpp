/*
 * Tries nearest-neighbour interchanges, judging each arrangement at an internal edge after
 * optimising that edge and its four neighbours. Check_NNI_Five_Branches scores the internal edges
 * one after another without changing the tree, then applies the one interchange that stands out
 * most. Scoring works in place: subtrees are swapped, optimised and swapped back, and the partial
 * likelihoods must be refreshed after every such change. `c_lnL` must be up to date on entry, as
 * it serves to check that the tree came back unchanged.
 */
#include "sorrel/search/five_branches.hpp"

#include <algorithm>
#include <cmath>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/trees/progress.hpp"
#include "sorrel/trees/rearrangements.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

// The four subtrees around an internal edge. The first alternative exchanges v2 and v3, the second
// v2 and v4.
struct Surroundings {
  explicit Surroundings(const Phylo_Edge& e)
      : left(e.left),
        rght(e.rght),
        v1(left->v[e.left_dirs[0]]),
        v2(left->v[e.left_dirs[1]]),
        v3(rght->v[e.rght_dirs[0]]),
        v4(rght->v[e.rght_dirs[1]]),
        edges{left->b[e.left_dirs[0]], left->b[e.left_dirs[1]], left->b[e.dir_at_left],
              rght->b[e.rght_dirs[0]], rght->b[e.rght_dirs[1]]} {}

  // `left` and `rght` must stay first: members are initialised in the order of declaration, and
  // the others are read through these two.
  Phylo_Node *left, *rght, *v1, *v2, *v3, *v4;
  // The edge itself is in the middle, between the two at its left end and the two at its right.
  std::array<Phylo_Edge*, 5> edges;
};

void OptimiseOuter(Phylo_Node* node, const Phylo_Edge* e, Phylo_Tree& tree) {
  for (Phylo_Edge* const edge : node->b) {
    if (edge == e) continue;
    // The second edge thereby sees the new length of the first.
    Update_P_Lk(tree, edge, node);
    OptimiseLength(edge, tree);
  }
}

// Optimises the edge and the four next to it until nothing is gained, or until it is plain that the
// log-likelihood stays below `goal`: a round gains less than the one before it.
double OptimiseFiveBranches(Phylo_Edge* e, double goal, Phylo_Tree& tree) {
  const Optim_Settings& optim = tree.model->optim;
  for (double before = Lk_At_Given_Edge(e, tree);;) {
    OptimiseOuter(e->left, e, tree);
    Update_P_Lk(tree, e, e->left);
    OptimiseLength(e, tree);
    OptimiseOuter(e->rght, e, tree);
    Update_P_Lk(tree, e, e->rght);
    if (tree.c_lnL < before - optim.min_diff_lk_local) {
      Sorrel_Printf("\n. Edge %3d lk_temp = %f lktodo = %f\n", e->num, tree.c_lnL, before);
      InternalError();
    }
    const double gain = tree.c_lnL - before;
    // Takes the last gain as the most that the next round can bring. At -1010 after a gain of 4, a
    // goal of -1000 is out of reach, since -1006 is still below it.
    if (gain <= optim.min_diff_lk_global || tree.c_lnL + gain < goal) return tree.c_lnL;
    before = tree.c_lnL;
  }
}

// Makes the sides at the two ends of the edge follow a change next to it.
void RefreshSides(Phylo_Edge* e, Phylo_Tree& tree) {
  // The edge's own sides come first, because the sides of the outer edges are computed from them.
  for (Phylo_Node* const end : {e->left, e->rght}) Update_P_Lk(tree, e, end);
  for (Phylo_Node* const end : {e->left, e->rght}) {
    for (Phylo_Edge* const edge : end->b) {
      if (edge != e) Update_P_Lk(tree, edge, end);
    }
  }
}

// Optimises the arrangement that the tree has now, keeps the sites' log-likelihoods and restores
// the lengths.
double ScoreArrangement(Phylo_Edge* e, const Surroundings& around,
                        const std::array<double, 5>& lengths, double goal,
                        std::vector<double>& siteLogs, Phylo_Tree& tree) {
  RefreshSides(e, tree);
  const double lnL = OptimiseFiveBranches(e, goal, tree);
  siteLogs.assign(tree.log_site_lk.begin(), tree.log_site_lk.begin() + tree.n_patterns);
  // Only the lengths go back here. The sides still belong to the optimised ones until the next
  // RefreshSides.
  for (int i = 0; i < 5; ++i) around.edges[i]->len = lengths[i];
  return lnL;
}

}  // namespace

int NNI_Neigh_BL(Phylo_Edge* e, Phylo_Tree& tree, bool exact) {
  const double tolerance = tree.model->optim.min_diff_lk_local;
  const double before = tree.c_lnL;
  const Surroundings around(*e);
  std::array<double, 5> lengths{};
  std::ranges::transform(around.edges, lengths.begin(),
                         [](const Phylo_Edge* edge) { return edge->len; });
  Nni_Record& record = e->nni;
  auto& [left, rght, v1, v2, v3, v4, edges] = around;

  // The present arrangement is scored without a goal, as its full optimum is what the alternatives
  // have to beat.
  record.lk0 = ScoreArrangement(e, around, lengths, kUnsetLnL, tree.nni_site_lk[0], tree);
  const double goal = exact ? kUnsetLnL : record.lk0;
  Swap(v2, left, rght, v3, tree);
  record.lk1 = ScoreArrangement(e, around, lengths, goal, tree.nni_site_lk[1], tree);
  // `v3` now hangs at the left end, so the same call with the two exchanged undoes the swap.
  // Without this, the second alternative would start from the first instead of from the tree.
  Swap(v3, left, rght, v2, tree);
  Swap(v2, left, rght, v4, tree);
  record.lk2 = ScoreArrangement(e, around, lengths, goal, tree.nni_site_lk[2], tree);
  Swap(v4, left, rght, v2, tree);

  RefreshSides(e, tree);
  Lk_At_Given_Edge(e, tree);
  if (std::abs(tree.c_lnL - before) > tolerance) {
    Sorrel_Printf("\n. lk_temp = %f lk_init = %f\n", tree.c_lnL, before);
    InternalError();
  }
  record.score = record.lk0 - std::max(record.lk1, record.lk2);
  // A near tie counts as no improvement. Making the three values equal lets the strict comparisons
  // below return 0.
  if (std::abs(record.score) < tolerance) {
    record.score = 0.0;
    record.lk1 = record.lk2 = record.lk0;
  }
  const double lk0 = record.lk0;
  const double lk1 = record.lk1;
  const double lk2 = record.lk2;
  // With -100 for the tree, -95 for the first alternative and -98 for the second, the result is 3:
  // the first wins, and the second beats the tree too.
  if (lk1 > lk0 && lk1 > lk2) return lk0 > lk2 ? 1 : 3;
  if (lk2 > lk0 && lk2 > lk1) return lk0 > lk1 ? 2 : 4;
  return 0;
}

void Make_Target_Swap(Phylo_Tree& tree, Phylo_Edge* e, int configuration) {
  const double before = tree.c_lnL;
  const Surroundings around(*e);
  e->nni.score = 0.0;
  // Anything but 1 means the second alternative, so the codes 3 and 4 of NNI_Neigh_BL must be
  // translated to 1 and 2 before the call.
  Swap(around.v2, around.left, around.rght, configuration == 1 ? around.v3 : around.v4, tree);
  RefreshSides(e, tree);
  OptimiseFiveBranches(e, kUnsetLnL, tree);
  if (tree.c_lnL < before) {
    Sorrel_Printf("\n. [%3d] v1=%d v2=%d v3=%d v4=%d", e->num, around.v1->num, around.v2->num,
                  around.v3->num, around.v4->num);
    Sorrel_Printf("\n. tree->c_lnL = %f lk_init = %f\n", tree.c_lnL, before);
    InternalError();
  }
}

bool Check_NNI_Five_Branches(Phylo_Tree& tree) {
  const Optim_Settings& optim = tree.model->optim;
  const bool verbose = optim.print && !tree.options->quiet;
  // Surroundings reads the directions stored in the edges, so they must fit the topology before
  // any edge is scored.
  Update_Dirs(tree);
  if (verbose) Sorrel_Printf("\n\n. Checking for NNIs, optimizing five branches...\n");
  const double before = Return_Lk(tree, kBothSides);
  Phylo_Edge* best = nullptr;
  int configuration = 0;
  double largestLoss = 0.0;  // of the second-best arrangement against the best, negative
  for (Phylo_Edge& edge : tree.edges) {
    if (edge.rght->is_tip) continue;
    const int code = NNI_Neigh_BL(&edge, tree, false);
    if (code == 0) continue;
    const bool first = code == 1 || code == 3;
    const auto [worse, better] = std::minmax(edge.nni.lk1, edge.nni.lk2);
    // The lead over the runner-up decides, not the gain over the tree. With the tree at -1000,
    // alternatives at -990 and -995 give -5, while -993 and -1003 give -7 and are preferred.
    const double loss = std::max(edge.nni.lk0, worse) - better;
    if (loss >= largestLoss) continue;
    largestLoss = loss;
    best = &edge;
    configuration = first ? 1 : 2;
  }
  const auto check = [&](bool sound) {
    if (sound) return;
    Sorrel_Printf("\n\n. tree->c_lnL = %f init_lnL = %f.", tree.c_lnL, before);
    InternalError();
  };
  check(std::abs(tree.c_lnL - before) <= optim.min_diff_lk_local);
  // With a fixed topology the function ends here, but the NNI records have been filled all the
  // same.
  if (!optim.opt_topo || best == nullptr) return false;

  Make_Target_Swap(tree, best, configuration);
  // The swap refreshed the sides near the edge only; those further away still describe the old
  // topology.
  Lk(tree);
  check(tree.c_lnL >= before);
  if (verbose) Print_Lk(tree, "[Topology           ]");
  return true;
}

}  // namespace sorrel
