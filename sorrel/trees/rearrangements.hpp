#pragma once

#include <array>
#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// These change a tree in place. The sides that the change makes stale are recomputed by whoever
// needs them; all others stay valid.

// Node `a` moves from `b` to `c` and node `d` from `c` to `b`, each with its edge.
void Swap(Phylo_Node* a, Phylo_Node* b, Phylo_Node* c, Phylo_Node* d, Phylo_Tree& tree);

struct Pruned {
  Phylo_Edge* target;    // joins the former neighbours of the pruned node
  Phylo_Edge* residual;  // is free
};

// Takes `a` and all that is seen through its neighbour `d` out of the tree.
Pruned Prune_Subtree(Phylo_Node* a, Phylo_Node* d);

// Puts a pruned node into the edge `target`, whose halves get half its length each.
void Graft_Subtree(Phylo_Edge* target, Phylo_Node* link, Phylo_Edge* residual);

// Puts a pruned node back between its former neighbours, each into its old slot.
void GraftBack(const Pruned& pruned, Phylo_Node* link,
               const std::array<Phylo_Node*, 3>& neighbours);

// Copies all lengths from or to the edges; without an array, to or from their saved lengths.
std::vector<double> BranchLengths(const Phylo_Tree& tree);
void Restore_Br_Len(const std::vector<double>& lengths, Phylo_Tree& tree);
void Record_Br_Len(Phylo_Tree& tree);
void Restore_Br_Len(Phylo_Tree& tree);

// Saves the lengths and the parameters of the model.
void Fix_All(Phylo_Tree& tree);

// Convert lengths that count the variable sites alone to lengths over all sites, and back.
void Br_Len_Involving_Invar(Phylo_Tree& tree);
void Br_Len_Not_Involving_Invar(Phylo_Tree& tree);

// Sums the lengths over all sites.
void Get_Tree_Size(Phylo_Tree& tree);

}  // namespace sorrel
