#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Scores the two rearrangements around an internal edge in its NNI record. The tree stays as it is;
// its likelihoods must be valid.
void NNI(Phylo_Tree& tree, Phylo_Edge* edge);

// Sorts by the score of the NNI record, best gain first.
void Sort_Edges_NNI_Score(std::vector<Phylo_Edge*>& edges);

}  // namespace sorrel
