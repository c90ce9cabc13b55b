#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Ends the run when the side slots of an edge are not in the order that Update_Dirs gives them.
void Check_Dirs(const Phylo_Tree& tree);

// Prints a line for every node on the way from `a` to `d`, as the direction table shows it.
void Check_Path(const Phylo_Node* a, const Phylo_Node* d, const Phylo_Tree& tree);

// The tree from `a` towards `d`, a line for each node.
void Print_Node(const Phylo_Node* a, const Phylo_Node* d);

}  // namespace sorrel
