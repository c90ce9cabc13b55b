/*
 * Ranks the places to which one subtree can be moved. Test_All_Spr_Targets cuts the subtree out,
 * lets RegraftWalk go outwards from the closed gap in both directions, and puts everything back.
 * At each edge the walk refreshes the side that lost the subtree, grafts, scores by parsimony or
 * likelihood, and prunes again. Results are built in a spare entry of spr_list and copied into the
 * sorted part if they are good enough. Make_Spr_List must have run, and Reset_Spr_List must empty
 * the list between subtrees, or old candidates would compete with new ones.
 */
#include "sorrel/search/spr_candidates.hpp"

#include <algorithm>
#include <array>
#include <memory>
#include <vector>

#include "sorrel/likelihood/graft_score.hpp"
#include "sorrel/likelihood/parsimony.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/search/side_saver.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

// Puts a candidate into the sorted list, whose last entry it replaces if it is better. Among
// equals, the newest comes first by parsimony and the oldest by likelihood.
void Include_One_Spr_To_List_Of_Spr(const Spr_Candidate& candidate, SprCriterion ranking,
                                    Phylo_Tree& tree) {
  // Whether the second one comes after the first.
  const auto staysBehind = [ranking](const Spr_Candidate& first, const Spr_Candidate& second) {
    return ranking == kLikelihood ? second.lnL <= first.lnL : first.pars < second.pars;
  };
  const auto last = tree.spr_list.begin() + tree.spr_list_size - 1;
  if (staysBehind(**last, candidate)) return;
  **last = candidate;
  const auto place = std::partition_point(tree.spr_list.begin(), last, [&](const auto& listed) {
    return staysBehind(*listed, candidate);
  });
  // With parsimony scores 10, 12, 15 and a new 12, the 15 is overwritten, the place found is that
  // of the old 12, and the list becomes 10, new 12, old 12. Only pointers move here.
  std::rotate(place, last, last + 1);
}

// Walks through a tree from which a subtree has been taken, and tries the subtree on every edge.
class RegraftWalk {
 public:
  RegraftWalk(Phylo_Edge* subtreeEdge, Phylo_Node* link, Phylo_Edge* residual,
              const SprPhase& phase, Phylo_Tree& tree)
      : tree_(tree),
        phase_(phase),
        subtreeEdge_(subtreeEdge),
        link_(link),
        root_(Across(*subtreeEdge, link)),
        residual_(residual) {
    const int slot =
        link == subtreeEdge->left ? subtreeEdge->dir_at_left : subtreeEdge->dir_at_rght;
    if (phase.ranking == kLikelihood) score_ = std::make_unique<GraftScore>(link, slot, tree);
  }

  // Goes from `a`, an end of the edge that closes the gap, through its other end `d`.
  void Start(Phylo_Node* a, Phylo_Node* d) {
    path_.assign(1, d);
    Test_One_Spr_Target_Recur(a, d);
  }
  int Tested() const { return tested_; }

 private:
  void Test_One_Spr_Target_Recur(const Phylo_Node* a, Phylo_Node* d) {
    // A tip has no edges beyond it. After a hit, the other edges at nodes already entered are
    // still tried, but none beyond them.
    if (found_ || d->is_tip) return;
    for (int slot = 0; slot < 3; ++slot) {
      if (d->v[slot] == a) continue;
      Phylo_Edge* const edge = d->b[slot];
      Phylo_Node* const next = d->v[slot];
      // This side still has the subtree behind it.
      SideSaver saver(tree_);
      // The saver lives until the end of this pass, because deeper steps build on the refreshed
      // side.
      saver.Save(d->sides[slot]);
      Update(edge, d);
      path_.push_back(next);
      // path_ starts with one node, so the first edge beyond the gap has depth 1. With maxDepth
      // 10, edges at depth 10 are still tried but not passed.
      const int depth = static_cast<int>(path_.size()) - 1;
      if (depth <= phase_.maxDepth) Test_One_Spr_Target(edge);
      if (depth < phase_.maxDepth) Test_One_Spr_Target_Recur(d, next);
      path_.pop_back();
    }
  }

  void Update(Phylo_Edge* edge, Phylo_Node* node) {
    (phase_.ranking == kLikelihood ? Update_P_Lk : Update_P_Pars)(tree_, edge, node);
  }

  void Test_One_Spr_Target(Phylo_Edge* target) {
    ++tested_;
    const double lnL = tree_.c_lnL;
    const int pars = tree_.c_pars;
    Graft_Subtree(target, link_, residual_);
    if (phase_.ranking == kLikelihood) {
      tree_.c_lnL = score_->Evaluate();
      found_ = found_ || tree_.c_lnL > tree_.best_lnL + tree_.model->optim.min_diff_lk_move;
    } else {
      Update_P_Pars(tree_, residual_, link_);
      Pars_At_Given_Edge(residual_, tree_);
    }

    // The entry behind the sorted ones is scratch space.
    Spr_Candidate& scratch = *tree_.spr_list[tree_.spr_list_size];
    scratch.prune_node = link_;
    scratch.subtree_root = root_;
    scratch.subtree_edge = subtreeEdge_;
    scratch.target_edge = target;
    // ScoreLocally later follows this path to refresh the same sides, one for each step.
    scratch.path = path_;
    scratch.path_depth = static_cast<int>(path_.size()) - 1;
    scratch.subtree_edge_length = subtreeEdge_->len;
    scratch.low_length = scratch.high_length = target->len;
    scratch.lnL = tree_.c_lnL;
    scratch.pars = tree_.c_pars;
    scratch.target_distance = target->topo_dist;
    Include_One_Spr_To_List_Of_Spr(scratch, phase_.ranking, tree_);

    Prune_Subtree(link_, root_);
    tree_.c_lnL = lnL;
    tree_.c_pars = pars;
  }

  Phylo_Tree& tree_;
  const SprPhase& phase_;
  Phylo_Edge* subtreeEdge_;
  Phylo_Node* link_;
  Phylo_Node* root_;
  Phylo_Edge* residual_;
  std::unique_ptr<GraftScore> score_;
  std::vector<Phylo_Node*> path_;
  int tested_ = 0;
  bool found_ = false;  // a regraft that is good enough: the walk goes no deeper
};

}  // namespace

void Make_Spr_List(Phylo_Tree& tree) {
  // An unrooted binary tree of 5 taxa has 2 * 5 - 3 = 7 edges; the list then gets 8 entries, the
  // last one as scratch.
  tree.spr_list_size = 2 * tree.n_taxa - 3;
  tree.spr_list.clear();
  for (int i = 0; i <= tree.spr_list_size; ++i) {
    tree.spr_list.push_back(std::make_unique<Spr_Candidate>());
  }
}

void Reset_Spr_List(Phylo_Tree& tree) {
  for (int i = 0; i < tree.spr_list_size; ++i) {
    Spr_Candidate& candidate = *tree.spr_list[i];
    candidate.path_depth = 0;
    // Meant to lose against real scores, so that tested places push these entries out; a null
    // target edge marks an entry as empty.
    candidate.pars = 1000000000;
    candidate.lnL = kUnsetLnL;
    candidate.prune_node = candidate.subtree_root = nullptr;
    candidate.target_edge = nullptr;
  }
}

int Test_All_Spr_Targets(Phylo_Edge* edge, Phylo_Node* link, const SprPhase& phase,
                         Phylo_Tree& tree) {
  Phylo_Node* const root = Across(*edge, link);
  std::vector<Phylo_Edge*> others;
  for (Phylo_Edge* const other : link->b) {
    if (other != edge) others.push_back(other);
  }
  // The rest of the tree is then a single edge between two tips, which is the old place itself.
  if (Across(*others[0], link)->is_tip && Across(*others[1], link)->is_tip) return 0;
  const double lnL = tree.c_lnL;
  const std::array<double, 2> lengths{others[0]->len, others[1]->len};
  SideSaver saver(tree);
  // Grafting link elsewhere changes what lies behind its sides. They come back when the saver goes
  // out of scope, after GraftBack.
  for (EdgeSide& side : link->sides) saver.Save(side);

  const std::array<Phylo_Node*, 3> neighbours = link->v;
  const Pruned pruned = Prune_Subtree(link, root);
  Phylo_Edge* const joined = pruned.target;
  if (phase.ranking == kLikelihood) OptimiseLength(joined, tree);
  RegraftWalk walk(edge, link, pruned.residual, phase, tree);
  // One start for each end of the closed gap. The joined edge is no target, as it is the old
  // place.
  walk.Start(joined->rght, joined->left);
  walk.Start(joined->left, joined->rght);
  GraftBack(pruned, link, neighbours);
  for (int i = 0; i < 2; ++i) others[i]->len = lengths[i];
  tree.c_lnL = lnL;
  return walk.Tested();
}

}  // namespace sorrel
