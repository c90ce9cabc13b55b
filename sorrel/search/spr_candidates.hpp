#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Makes the tree's list of candidate moves.
void Make_Spr_List(Phylo_Tree& tree);

// Empties the list.
void Reset_Spr_List(Phylo_Tree& tree);

// Tests every regraft of the subtree that is seen from `link`, an end of `edge`, through `edge`,
// and applies the best one if it pays.
void Spr_Subtree(Phylo_Edge* edge, Phylo_Node* link, Phylo_Tree& tree);

}  // namespace sorrel
