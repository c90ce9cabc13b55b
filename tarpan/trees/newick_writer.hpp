#pragma once

#include <string>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"
#include "tarpan/trees/branch_lengths.hpp"

namespace tarpan {

// The tree as one line of Newick text. p is tr.start->back. `finalOutput` roots it at the outgroup,
// if there is one. At most one of these can be set:
// rellTree            support as node labels; branch values are lengths, as they were read
// branchLabelSupport  the same in brackets after the lengths
// printSHSupport      support in brackets after the lengths
// `withLikelihood` changes nothing. `perGene`: see getBranchLength; NO_BRANCHES without lengths.
std::string Tree2String(const treeInstance& tr, nodeptr p, bool withLengths, bool withNames,
                        bool withLikelihood, bool rellTree, bool finalOutput,
                        const analysisDef& adef, int perGene, bool branchLabelSupport,
                        bool printSHSupport);

// With a set of branch lengths for each partition: writes the tree once for each, to the files
// "NAME.PARTITION.0", "NAME.PARTITION.1" and so on. `append` keeps the trees that this run has
// written there.
void printTreePerGene(const treeInstance& tr, const analysisDef& adef, const std::string& fileName,
                      bool append);

}  // namespace tarpan
