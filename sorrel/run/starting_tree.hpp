#pragma once

#include <memory>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// The BIONJ tree of the alignment's maximum-likelihood distances.
std::unique_ptr<Phylo_Tree> Dist_And_BioNJ(Compressed_Align& data, const Subst_Model& model,
                                           bool quiet);

// The next tree of the user's file, or its first one again when it is the only one. Lengths that
// the text doesn't have are estimated from distances.
std::unique_ptr<Phylo_Tree> Read_User_Tree(Compressed_Align& data, const Subst_Model& model,
                                           Run_Options& options, bool quiet);

// Gives a prepared tree the lengths that its distances suggest, if they are better than its own.
void TryDistanceLengths(Phylo_Tree& tree);

}  // namespace sorrel
