#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Writers of the current tree. `finalOutput` roots it at the outgroup, if there is one.

// The result file, which holds the latest tree only.
void printResult(const treeInstance& tr, const analysisDef& adef, bool finalOutput);

// Another line of the bootstrap file.
void printBootstrapResult(const treeInstance& tr, const analysisDef& adef, bool finalOutput);

// Two files with the support values of the tree, as node labels and as branch labels. Its branch
// values are lengths, as they were read.
void printBipartitionResult(const treeInstance& tr, const analysisDef& adef, bool finalOutput);

void printStartingTree(const treeInstance& tr, const analysisDef& adef, bool finalOutput);

// Time and likelihood in the log file, and with -j the tree in a file of its own.
void printLog(treeInstance& tr, const analysisDef& adef, bool finalOutput);

}  // namespace tarpan
