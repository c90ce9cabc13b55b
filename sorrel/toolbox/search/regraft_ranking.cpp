#include "sorrel/toolbox/search/regraft_ranking.hpp"

#include <algorithm>
#include <cmath>
#include <functional>

namespace sorrel {
namespace {

// Moves a subtree on from edge to edge. Each step exchanges it with the next subtree beside the
// way, and the tree length changes as for any such exchange.
class LengthWalk {
 public:
  LengthWalk(const Regraft_Candidate& start, const Phylo_Node* opposite,
             const SubtreeDistances& distances, int maxDepth, int count,
             std::vector<Regraft_Candidate>& ranking)
      : current_(start),
        subtree_(start.subtree_root),
        opposite_(opposite),
        distances_(distances),
        maxDepth_(maxDepth),
        count_(count),
        ranking_(ranking) {}

  // Goes on behind `near`, which was reached from `from`. `up` is the average distance between the
  // subtree and everything passed so far, `gain` what the way has gained.
  void Tree_Length(Phylo_Node* near, const Phylo_Node* from, double up, double gain, int depth) {
    if (near->is_tip || depth > maxDepth_) return;
    current_.path.push_back(near);
    for (int slot = 0; slot < 3; ++slot) {
      Phylo_Node* const far = near->v[slot];
      if (far == from) continue;
      const int sibling = 3 - slot - SlotOf(from, near);
      TryTarget(near, slot, near->v[sibling], from, up, gain, depth);
    }
    current_.path.pop_back();
  }

 private:
  void TryTarget(Phylo_Node* near, int slot, const Phylo_Node* sibling, const Phylo_Node* from,
                 double up, double gain, int depth) {
    Phylo_Node* const far = near->v[slot];
    const double side = DistanceBack(sibling, from, depth);
    gain +=
        (up + distances_.Between(sibling, far) - side - distances_.Between(subtree_, far)) / 4.0;
    up = (distances_.Between(subtree_, sibling) + up) / 2.0;

    current_.near_node = near;
    current_.far_node = far;
    current_.target_edge = near->b[slot];
    current_.length_gain = gain;
    current_.up_distance = up;
    current_.side_distance = side;
    Rank(far);
    Tree_Length(far, near, up, gain, depth + 1);
  }

  // The distance between the subtree beside the way and everything passed so far. The table still
  // has the moved subtree there, with a weight that halves at each step.
  double DistanceBack(const Phylo_Node* sibling, const Phylo_Node* from, int depth) const {
    if (depth == 1) return distances_.Between(sibling, opposite_);
    const double weight = std::ldexp(1.0, -depth);
    return distances_.Between(sibling, from) + weight * (distances_.Between(sibling, opposite_) -
                                                         distances_.Between(sibling, subtree_));
  }

  void Rank(Phylo_Node* far) {
    const auto place = std::ranges::upper_bound(ranking_, current_.length_gain, std::greater(),
                                                &Regraft_Candidate::length_gain);
    if (place - ranking_.begin() == count_) return;
    ranking_.insert(place, current_)->path.push_back(far);
    if (static_cast<int>(ranking_.size()) > count_) ranking_.pop_back();
  }

  Regraft_Candidate current_;
  const Phylo_Node* subtree_;
  const Phylo_Node* opposite_;  // the pruned node's other neighbour, behind the start
  const SubtreeDistances& distances_;
  int maxDepth_;
  int count_;
  std::vector<Regraft_Candidate>& ranking_;
};

}  // namespace

std::vector<Regraft_Candidate> Calc_Tree_Length(Phylo_Edge* edge, Phylo_Node* v,
                                                const SubtreeDistances& distances, int maxDepth,
                                                int count) {
  std::vector<Regraft_Candidate> ranking;
  Regraft_Candidate start;
  start.prune_node = v;
  start.subtree_root = Across(*edge, v);
  start.subtree_edge = edge;
  const std::array<int, 2>& slots = v == edge->left ? edge->left_dirs : edge->rght_dirs;
  for (int side = 0; side < 2; ++side) {
    const Phylo_Node* const opposite = v->v[slots[1 - side]];
    LengthWalk walk(start, opposite, distances, maxDepth, count, ranking);
    walk.Tree_Length(v->v[slots[side]], v, distances.Between(start.subtree_root, opposite), 0.0, 1);
  }
  return ranking;
}

}  // namespace sorrel
