#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// These work on the NNI records of a tree whose edges have been scored.

// Lowers `best` to the best score of the internal edges at `d`, but for the one to `a`. One that
// has the same score steps back for good, so that at most one of the two is chosen.
void Check_NNI_Scores_Around(const Phylo_Node* a, const Phylo_Node* d, double& best);

// The edges whose best swap pays and no neighbour of which promises more.
std::vector<Phylo_Edge*> Select_Edges_To_Swap(Phylo_Tree& tree);

// Exchanges the two subtrees of an edge's best swap, or puts them back. Other swaps may have put
// other nodes between, so the direction table of the scored tree says where the subtrees are.
void ExchangeSubtrees(const Phylo_Edge& edge, Phylo_Tree& tree);

}  // namespace sorrel
