#pragma once

#include <string>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Take a tree as text and return it with supports: the number of bootstrap replicates that have an
// edge, or the result of its likelihood-ratio test. The replicates start from the user's tree, if
// there is one.
std::string Bootstrap_From_String(const std::string& newick, const std::string& userTree,
                                  Compressed_Align& data, Subst_Model& model, Run_Options& options);
std::string aLRT_From_String(const std::string& newick, Compressed_Align& data, Subst_Model& model,
                             Run_Options& options);

// Draws as many sites as the alignment has, with replacement.
std::unique_ptr<Compressed_Align> ResampleSites(const Compressed_Align& data);

}  // namespace sorrel
