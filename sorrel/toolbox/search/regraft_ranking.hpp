#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"
#include "sorrel/toolbox/search/subtree_distances.hpp"

namespace sorrel {

// A regraft of the subtree that `prune_node` sees through `subtree_root`.
struct Regraft_Candidate {
  Phylo_Node* prune_node = nullptr;
  Phylo_Node* subtree_root = nullptr;
  Phylo_Node* near_node = nullptr;  // the end of the target edge nearer to the old place
  Phylo_Node* far_node = nullptr;
  Phylo_Edge* subtree_edge = nullptr;
  Phylo_Edge* target_edge = nullptr;
  std::vector<Phylo_Node*> path;  // from the old place to `far_node`

  double length_gain = 0.0;  // by how much the balanced tree length falls
  // Average distances, without the subtree itself: between it and all on the near side, and between
  // the two halves of that side.
  double up_distance = 0.0;
  double side_distance = 0.0;

  double lnl_gain = 0.0;
  double joined_length = 0.0;  // of the edge that closes the gap
  double subtree_edge_length = 0.0;
  double near_length = 0.0;
  double far_length = 0.0;
};

// The regrafts of the subtree that hangs at `v` through `edge`, at most `maxDepth` steps away: the
// `count` ones with the largest `length_gain`, in that order.
std::vector<Regraft_Candidate> Calc_Tree_Length(Phylo_Edge* edge, Phylo_Node* v,
                                                const SubtreeDistances& distances, int maxDepth,
                                                int count);

}  // namespace sorrel
