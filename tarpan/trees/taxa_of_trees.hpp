#pragma once

#include <string>

#include "tarpan/base/files.hpp"
#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Takes the taxa from the first tree of `runFiles.bootStrapFile`, in the order in which they stand
// there: their number, their names and the table of these.
void extractTaxaFromTopology(treeInstance& tr);

// The number of taxa in `runFiles.tree_file`.
int countTaxaInTopology();

// The number of trees in a file. None, or one without an end, ends the run with a message.
int CountTrees(const std::string& path);

// Counts the trees of a file into `treeCount`. Returns the file, open at its first tree.
File getNumberOfTrees(treeInstance& tr, const std::string& path, const analysisDef& adef);

}  // namespace tarpan
