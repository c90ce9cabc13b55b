#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Improves tree, lengths and model by pruning and regrafting subtrees.
void Speed_Spr_Loop(Phylo_Tree& tree);

// The same for the topology alone, by parsimony.
void Spr_Pars(Phylo_Tree& tree);

}  // namespace sorrel
