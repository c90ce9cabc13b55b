#pragma once

#include <memory>
#include <string>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// The BIONJ tree of the alignment's maximum-likelihood distances.
std::unique_ptr<Phylo_Tree> Dist_And_BioNJ(Compressed_Align& data, const Subst_Model& model,
                                           bool quiet);

// The tree that the user gave as text. Lengths that the text doesn't have are estimated from
// distances.
std::unique_ptr<Phylo_Tree> Read_User_Tree(const std::string& text, Compressed_Align& data,
                                           const Subst_Model& model, bool quiet);

// The user's tree, or the BIONJ tree when its text is empty.
std::unique_ptr<Phylo_Tree> MakeStartingTree(const std::string& userTree, Compressed_Align& data,
                                             const Subst_Model& model, bool quiet);

// Gives a prepared tree the lengths that its distances suggest, if they are better than its own.
void TryDistanceLengths(Phylo_Tree& tree);

}  // namespace sorrel
