#pragma once

#include "sorrel/records/tree_records.hpp"
#include "sorrel/search/spr_candidates.hpp"

namespace sorrel {

// Tries every subtree once, and counts the moves in `n_swaps`.
void Speed_Spr(const SprPhase& phase, Phylo_Tree& tree);

// Improves tree, lengths and model by pruning and regrafting subtrees.
void Speed_Spr_Loop(Phylo_Tree& tree);

// The same for the topology alone, by parsimony.
void Spr_Pars(Phylo_Tree& tree);

}  // namespace sorrel
