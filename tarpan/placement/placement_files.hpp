#pragma once

#include <string>
#include <vector>

#include "tarpan/placement/branch_records.hpp"

namespace tarpan {

// The reference tree as one line of Newick text. Branches have their labels in brackets, or with
// `jointLabels` edge numbers in braces, where a root is back in the middle of its branch. Without
// `originalTree` the queries hang on their best branches, with their lengths if `queryLengths`.
std::string Tree2StringClassify(const treeInstance& tr, const referenceTree& reference,
                                bool originalTree, bool jointLabels, bool queryLengths);

// Writes the portable tree and the places of each query as JSON. `placements` has the list of each
// query, `fields` names the values of its elements.
void WritePortableFile(const treeInstance& tr, const referenceTree& reference,
                       const std::vector<std::string>& placements, const char* fields,
                       const std::string& path);

}  // namespace tarpan
