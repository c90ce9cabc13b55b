#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Makes the tree's list of candidate moves.
void Make_Spr_List(Phylo_Tree& tree);

// Empties the list.
void Reset_Spr_List(Phylo_Tree& tree);

// Lists the regrafts of the subtree that is seen from `link`, an end of `edge`, through `edge`:
// best first, by parsimony or by likelihood with the lengths as they are. The tree stays as it is,
// and both sides of every edge must be valid.
void Test_All_Spr_Targets(Phylo_Edge* edge, Phylo_Node* link, Phylo_Tree& tree);

}  // namespace sorrel
