#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Gives the tree the lengths that fit the maximum-likelihood distances. The sequences come into the
// order of the tips.
void Add_BioNJ_Branch_Lengths(Phylo_Tree& tree, Compressed_Align& data, const Subst_Model& model);

}  // namespace sorrel
