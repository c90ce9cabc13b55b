#pragma once

#include <vector>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Turns the columns into weighted patterns, ordered by partition and then by their codes. Columns
// that pair become one first. Gives every partition its patterns and its number of states; one that
// has no data is dropped. The rows of the alignment are used up.
void makeweights(const analysisDef& adef, treeInstance& tr);

// The patterns of all columns, in the order of the alignment. Only when the mode lists columns.
std::vector<int> PatternsOfColumns(const compressedAlignment& cdta);

// Without compression: the pattern of each column as the file has them, -1 where it has no weight.
// Columns that pair have the same one.
std::vector<int> PatternsInFile(const treeInstance& tr);

}  // namespace tarpan
