#pragma once

#include <memory>
#include <string>
#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// A tree of `n` tips whose nodes and edges are not linked yet.
std::unique_ptr<Phylo_Tree> Make_Tree(int n);

// The same with the names of the alignment's taxa.
std::unique_ptr<Phylo_Tree> Make_Tree_From_Scratch(int n, Compressed_Align& data);

void Free_Tree(std::unique_ptr<Phylo_Tree>& tree);  // leaves the caller's pointer null

std::vector<std::string> TipNames(const Phylo_Tree& tree);

// Makes each node the other's neighbour, in the given slots.
void LinkNodes(Phylo_Node* a, int slotOfA, Phylo_Node* d, int slotOfD);

// Lays `edge` between two neighbours and numbers it with the tree's next edge number, which the
// caller raises. Its length is the one that `a` has stored towards `d`.
void Connect_One_Edge_To_Two_Nodes(Phylo_Node* a, Phylo_Node* d, Phylo_Edge* edge,
                                   Phylo_Tree& tree);

// Lays the next edges of the tree along the subtree seen from `a` through `d`.
void Connect_Edges_To_Nodes_Recur(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree);

// Finds the slots that the edge occupies at `a`, its left end, and `d`, its right end.
void Make_Edge_Dirs(Phylo_Edge* edge, Phylo_Node* a, Phylo_Node* d);

// Orders the side slots of every edge: the first leads to the neighbour with the higher number.
void Update_Dirs(Phylo_Tree& tree);

// The same for the three edges of an internal node, at its end.
void UpdateDirsAround(Phylo_Node* node);

// Unlinks all nodes.
void Clean_Tree_Connections(Phylo_Tree& tree);

// Gives `dst` the topology, lengths and names of `src`, a tree of the same size.
void Copy_Tree(const Phylo_Tree& src, Phylo_Tree& dst);

}  // namespace sorrel
