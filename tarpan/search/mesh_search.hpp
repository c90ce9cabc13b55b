#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Fits the model, tries once to move each subtree to every place near it, makes the best move if it
// beats the tree as it is, and writes the tree without branch lengths. With trees of single genes
// (-C) each move is scored in all of them. `thorough`: the branches at each place are fitted.
void meshTreeSearch(treeInstance& tr, const analysisDef& adef, bool thorough);

}  // namespace tarpan
