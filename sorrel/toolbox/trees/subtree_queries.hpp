#pragma once

#include <string_view>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// A subtree is `d` and everything that `a`, its neighbour, sees through it.

int Get_Subtree_Size(const Phylo_Node* a, const Phylo_Node* d);  // tips

// Whether an internal node lies in the subtree. Tips are never found.
bool Found_In_Subtree(const Phylo_Node* a, const Phylo_Node* d, const Phylo_Node* target);

// The slots of x and y that lead to one another. They stay as they are when x is y.
void Find_Mutual_Direction(const Phylo_Node* x, const Phylo_Node* y, int& dir_x, int& dir_y);

// The node that two edges share; the run ends when they share none.
Phylo_Node* Common_Nodes_Btw_Two_Edges(const Phylo_Edge* e1, const Phylo_Edge* e2);

// The first edge with the label, or null.
Phylo_Edge* Find_Edge_With_Label(std::string_view label, Phylo_Tree& tree);

}  // namespace sorrel
