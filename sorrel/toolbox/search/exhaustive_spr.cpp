/*
 * Searches for better trees by cutting off subtrees and grafting them elsewhere. Each pass lists
 * places by tree length, estimates their gain in likelihood on the tree itself, and undoes each
 * trial. A move that pays is then made for good; if none does, the best candidates are tried again
 * with optimised lengths, first near the graft and then over the whole tree. The passes share the
 * current likelihood, the distances between subtrees and the list of candidates, so the first two
 * must be renewed after each move.
 */
#include "sorrel/toolbox/search/exhaustive_spr.hpp"

#include <algorithm>
#include <ctime>
#include <functional>

#include "sorrel/alignment/pairwise_distances.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/pair_likelihood.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/search/five_branches.hpp"
#include "sorrel/search/parameter_optimisation.hpp"
#include "sorrel/search/side_saver.hpp"
#include "sorrel/toolbox/search/fast_lengths.hpp"
#include "sorrel/toolbox/trees/subtree_queries.hpp"
#include "sorrel/trees/progress.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

constexpr double kGain = 1e-5;  // that makes a move worth while

std::vector<std::vector<double>> DistancesOfTaxa(const Phylo_Tree& tree) {
  const std::unique_ptr<Dist_Matrix> matrix = ML_Dist(*tree.data, *tree.model);
  Fill_Missing_Dist(*matrix);
  return matrix->dist;
}

// A subtree on its way to another place.
class MovedSubtree {
 public:
  // Cuts the subtree off at once. Lengths and neighbours are members declared before the pruned
  // part, so they are saved before the cut changes them. The move is held by reference and must
  // outlive this object.
  MovedSubtree(const Regraft_Candidate& move, Phylo_Tree& tree)
      : move_(move),
        tree_(tree),
        lengths_(BranchLengths(tree)),
        neighbours_(move.prune_node->v),
        pruned_(Prune_Subtree(move.prune_node, move.subtree_root)) {
    pruned_.target->len = move.joined_length;
  }

  // The lengths are set after the graft, because only then does the node have edges to the near
  // and far nodes.
  void Graft() {
    Phylo_Node* const node = move_.prune_node;
    Graft_Subtree(move_.target_edge, node, pruned_.residual);
    move_.subtree_edge->len = move_.subtree_edge_length;
    node->b[SlotOf(move_.near_node, node)]->len = move_.near_length;
    node->b[SlotOf(move_.far_node, node)]->len = move_.far_length;
  }

  // Brings back the shape and then all lengths, since both the cut and the graft change some.
  // Partial likelihoods are left to the caller.
  void PutBack() {
    Prune_Subtree(move_.prune_node, move_.subtree_root);
    GraftBack(pruned_, move_.prune_node, neighbours_);
    Restore_Br_Len(lengths_, tree_);
  }

 private:
  const Regraft_Candidate& move_;
  Phylo_Tree& tree_;
  std::vector<double> lengths_;
  std::array<Phylo_Node*, 3> neighbours_;
  Pruned pruned_;
};

// A negative setting counts as not given, so a 0 is kept.
void SetDefault(int& setting, int value) {
  if (setting < 0) setting = value;
}

// Each estimate is raised to kMinLength by itself, so a negative one can't pull the mean below it.
double MeanLength(double first, double second) {
  return (std::max(first, kMinLength) + std::max(second, kMinLength)) / 2.0;
}

}  // namespace

std::unique_ptr<SprEngine> Init_SPR(Phylo_Tree& tree) {
  Optim_Settings& optim = tree.model->optim;
  // With 17 edges, n_rgrft becomes 17 / 5 + 1 = 4 and n_globl 17 / 10 + 1 = 2. The values go into
  // the model's own settings, so a later engine for the same model finds them set.
  const int edges = static_cast<int>(tree.edges.size());
  SetDefault(optim.n_rgrft, edges / 5 + 1);
  SetDefault(optim.n_globl, edges / 10 + 1);
  SetDefault(optim.max_dist, edges / 10 + 1);
  SetDefault(optim.n_optim, 100);
  // This has to follow the default of n_rgrft, whose final value it copies.
  SetDefault(optim.n_best, optim.n_rgrft);
  return std::make_unique<SprEngine>(tree);
}

void Clean_SPR(std::unique_ptr<SprEngine>& engine) { engine.reset(); }

SprEngine::SprEngine(Phylo_Tree& tree)
    : tree_(tree), optim_(tree.model->optim), distances_(DistancesOfTaxa(tree)) {}

void SprEngine::OptimiseLengths() {
  OptimiseAllLengths(tree_);
  // Brings the partial likelihoods on both sides of the edges and c_lnL in line with the new
  // lengths.
  Lk(tree_, kBothSides);
}

// Distances say how long the edges of a move are: the three around the new place, and the one that
// closes the gap at the old one.
void SprEngine::EstimateLengths(Regraft_Candidate& move) const {
  const Phylo_Node* const v = move.prune_node;
  const int slot = SlotOf(move.subtree_root, v);
  // These are the two slots other than the subtree's: 1 and 2 for slot 0, 0 and 2 for slot 1, 0
  // and 1 for slot 2.
  const int before = slot == 0 ? 1 : 0;
  const int behind = slot == 2 ? 1 : 2;
  const Phylo_Node* const p = v->v[before];
  const Phylo_Node* const q = v->v[behind];
  const double gap =
      distances_.Between(p, q) - (distances_.Within(p, v) + distances_.Within(q, v)) / 2.0;
  // Averages the distance estimate with the present length of the two edges that become one: a gap
  // of 0.3 and edges of 0.2 and 0.3 give 0.4.
  move.joined_length = std::max((gap + v->b[before]->len + v->b[behind]->len) / 2.0, kMinLength);

  const double target = move.target_edge->len;
  const double within = distances_.Within(move.subtree_root, v);
  const double toNear = move.up_distance - (move.side_distance + within) / 2.0;
  const double toFar = distances_.Between(move.subtree_root, move.far_node) -
                       (within + distances_.Within(move.far_node, move.near_node)) / 2.0;
  // Each length is the mean of two estimates. One puts the graft in the middle of the target edge;
  // the other solves for the three lengths from the distances to both ends. With target 0.2,
  // toNear 0.4 and toFar 0.5, the subtree edge gets (0.4 + 0.35) / 2 = 0.375, the near one (0.1 +
  // 0.05) / 2 = 0.075 and the far one (0.1 + 0.15) / 2 = 0.125.
  move.subtree_edge_length = MeanLength(toFar - target / 2.0, (toFar + toNear - target) / 2.0);
  move.near_length = MeanLength(target / 2.0, (target + toNear - toFar) / 2.0);
  move.far_length = MeanLength(target / 2.0, (target + toFar - toNear) / 2.0);
}

// Only the sides along the way have to be computed for it.
void SprEngine::EstimateGain(Regraft_Candidate& move, bool refine) {
  // The estimate reads the neighbours and edge lengths of the uncut tree, so it comes before the
  // subtree is taken off.
  EstimateLengths(move);
  SideSaver saver(tree_);
  for (EdgeSide& side : move.prune_node->sides) saver.Save(side);
  MovedSubtree subtree(move, tree_);
  // Walks from the cut towards the new place, so that each side is computed from those already
  // renewed. A side is saved before it is overwritten. The last node of the path only gives the
  // direction.
  for (std::size_t k = 0; k + 1 < move.path.size(); ++k) {
    Phylo_Node* const node = move.path[k];
    const int slot = SlotOf(move.path[k + 1], node);
    saver.Save(node->sides[slot]);
    Update_P_Lk(tree_, node->b[slot], node);
  }
  subtree.Graft();
  if (refine) {
    Triple_Dist(move.prune_node, tree_, false);
    // The refined lengths go back into the move, so that making it later gives the tree that was
    // scored.
    move.subtree_edge_length = move.subtree_edge->len;
    move.near_length = move.prune_node->b[SlotOf(move.near_node, move.prune_node)]->len;
    move.far_length = move.prune_node->b[SlotOf(move.far_node, move.prune_node)]->len;
  }
  Update_P_Lk(tree_, move.subtree_edge, move.prune_node);
  move.lnl_gain = Lk_At_Given_Edge(move.subtree_edge, tree_) - lnL_;
  subtree.PutBack();
  // The tree has its old shape again, so its likelihood is set back as well.
  tree_.c_lnL = lnL_;
}

void SprEngine::KeepPromising(const Regraft_Candidate& move) {
  // The list runs from the highest gain down, and a tie goes behind its equals. When it grows past
  // n_optim, the last and lowest entry falls out.
  const auto place = std::ranges::upper_bound(promising_, move.lnl_gain, std::greater(),
                                              &Regraft_Candidate::lnl_gain);
  promising_.insert(place, move);
  if (static_cast<int>(promising_.size()) > optim_.n_optim) promising_.pop_back();
}

// Scores moves until one pays, which is returned.
Regraft_Candidate* SprEngine::Est_Lk_Change(std::vector<Regraft_Candidate>& moves) {
  for (Regraft_Candidate& move : moves) {
    EstimateGain(move, optim_.inside_opt);
    KeepPromising(move);
    // The pointer leads into the caller's vector, while the list of candidates holds a copy.
    if (move.lnl_gain > kGain) return &move;
  }
  return nullptr;
}

void SprEngine::Best_Lk_Change(std::vector<Regraft_Candidate>& moves) {
  for (Regraft_Candidate& move : moves) EstimateGain(move, false);
  const auto best = std::ranges::max_element(moves, {}, &Regraft_Candidate::lnl_gain);
  // Each subtree adds at most its best place to the list, and none when it has no places.
  if (best != moves.end()) KeepPromising(*best);
}

void SprEngine::Make_Move(const Regraft_Candidate& move, const std::vector<double>& lengths) {
  MovedSubtree(move, tree_).Graft();
  // Optimised lengths were read from the grafted tree, so they fit its edges only after the graft.
  // Without them the lengths stored in the move stay.
  if (!lengths.empty()) Restore_Br_Len(lengths, tree_);
  Lk(tree_, kBothSides);
  // A move is made because it promised a gain, so a real loss beyond the tolerance means that the
  // scores can't be relied on, and the run stops.
  if (tree_.c_lnL < lnL_ - optim_.min_diff_lk_local) {
    Sorrel_Printf("\n. tree->c_lnL = %f cur_lk = %f", tree_.c_lnL, lnL_);
    InternalError();
  }
  lnL_ = tree_.c_lnL;
  distances_.Refresh(tree_);
}

// Tries the most promising moves with their lengths optimised, and makes the first one that pays.
template <class Optimise>
bool SprEngine::MoveFirstThatPays(int count, const Optimise& optimise) {
  count = std::min(count, static_cast<int>(promising_.size()));
  for (int i = 0; i < count; ++i) {
    Regraft_Candidate& move = promising_[i];
    MovedSubtree subtree(move, tree_);
    subtree.Graft();
    Lk(tree_, kBothSides);
    optimise(move);
    move.lnl_gain = tree_.c_lnL - lnL_;
    const std::vector<double> lengths = BranchLengths(tree_);
    // The trial is undone even if it pays. Make_Move then repeats it with the saved lengths and
    // renews likelihood and distances in one place.
    subtree.PutBack();
    Lk(tree_, kBothSides);
    if (move.lnl_gain <= kGain) continue;
    Make_Move(move, lengths);
    return true;
  }
  // The tried moves now have gains from optimised lengths, so sorting again lets the next,
  // costlier round start with the best of them.
  std::ranges::stable_sort(promising_, std::greater(), &Regraft_Candidate::lnl_gain);
  return false;
}

bool SprEngine::Find_Optim_Local() {
  return MoveFirstThatPays(optim_.n_optim, [this](const Regraft_Candidate& move) {
    for (Phylo_Edge* const edge : move.prune_node->b) {
      // The side at the graft depends on the other two edges, whose lengths may just have changed,
      // so it is renewed before each edge is optimised.
      Update_P_Lk(tree_, edge, move.prune_node);
      OptimiseLength(edge, tree_);
    }
  });
}

bool SprEngine::Find_Optim_Globl() {
  return MoveFirstThatPays(optim_.n_globl,
                           [this](const Regraft_Candidate& /*move*/) { OptimiseLengths(); });
}

bool SprEngine::MoveSubtree(Phylo_Edge* edge, Phylo_Node* v, SprMethod method) {
  const int count = method == kBestMove ? optim_.n_best : optim_.n_rgrft;
  std::vector<Regraft_Candidate> moves =
      Calc_Tree_Length(edge, v, distances_, optim_.max_dist, count);
  if (method == kBestMove) {
    // Here subtrees are only scored; MoveSubtrees makes the best move once all have been seen.
    Best_Lk_Change(moves);
    return false;
  }
  const Regraft_Candidate* const move = Est_Lk_Change(moves);
  if (move != nullptr) Make_Move(*move, {});
  return move != nullptr;
}

bool SprEngine::MoveSubtrees(int limit, SprMethod method) {
  bool moved = false;
  for (Phylo_Edge& edge : tree_.edges) {
    // An edge separates two subtrees, and either can move if the node at the other end is not a
    // tip. With v on the left, the subtree on the right is the one that moves.
    for (const bool atLeft : {true, false}) {
      Phylo_Node* const v = atLeft ? edge.left : edge.rght;
      if (v->is_tip) continue;
      if (limit != 0 && Get_Subtree_Size(v, Across(edge, v)) > limit) continue;
      if (MoveSubtree(&edge, v, method)) moved = true;
      if (moved && method == kOneMove) return true;
    }
  }
  // For kBestMove nothing has moved yet, so the first candidate still fits the tree. It is made
  // only if its estimated gain is large enough.
  if (method != kBestMove || promising_.empty() || promising_[0].lnl_gain <= kGain) return moved;
  Make_Move(promising_[0], {});
  return true;
}

bool SprEngine::Perform(int limit, SprMethod method) {
  lnL_ = Return_Lk(tree_, kBothSides);
  distances_.Refresh(tree_);
  promising_.clear();
  // Stops at the first step that changes the tree. The optimising rounds therefore run only when
  // no move was made and the candidates still describe the present tree.
  const bool moved = MoveSubtrees(limit, method) || Find_Optim_Local() || Find_Optim_Globl();
  OptimiseLengths();
  lnL_ = tree_.c_lnL;
  tree_.t_current = std::time(nullptr);
  if (optim_.print) Print_Lk(tree_, "topology");
  return moved;
}

bool SprEngine::Optim_SPR(int limit, int method) {
  if (method < kAllMoves || method > kOneMove) {
    Sorrel_Printf("\n. Unknown SPR optimization method, bailing out...\n");
    Exit("");
  }
  if (optim_.print) Sorrel_Printf("\n\n. Starting SPR moves...\n");
  OptimiseLengths();
  if (optim_.print) Print_Lk(tree_, "topology");

  int moves = 0;
  while (Perform(limit, static_cast<SprMethod>(method))) {
    // The model's parameters are optimised after the first pass that moved something and then
    // after every fourth: the 1st, 5th, 9th and so on.
    if (++moves % 4 == 1) {
      Optimiz_All_Free_Param(tree_, optim_.print && !tree_.options->quiet);
      Lk(tree_, kBothSides);
    }
    if (method != kAllMoves) break;
  }
  if (optim_.print) Sorrel_Printf("\n\n. Number of SPR moves: %d\n", moves);
  Round_Optimize(tree_, 100);
  return Check_NNI_Five_Branches(tree_);
}

}  // namespace sorrel
