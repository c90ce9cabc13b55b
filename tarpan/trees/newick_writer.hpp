#pragma once

#include <string>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"
#include "tarpan/trees/branch_lengths.hpp"

namespace tarpan {

// At most one of rellTree, branchLabelSupport and printSHSupport can be set.
struct NewickStyle {
  bool withLengths = false;
  bool withNames = true;            // of the taxa; otherwise their numbers
  bool rellTree = false;            // support as node labels; branch values are lengths as read
  bool finalOutput = false;         // rooted at the outgroup, if there is one
  int perGene = NO_BRANCHES;        // which lengths: see getBranchLength
  bool branchLabelSupport = false;  // as rellTree, but support in brackets after the lengths
  bool printSHSupport = false;      // support in brackets after the lengths
};

// The tree as one line of Newick text. p is tr.start->back.
std::string Tree2String(const treeInstance& tr, nodeptr p, const NewickStyle& style = {});

// With a set of branch lengths for each partition: writes the tree once for each, to the files
// "NAME.PARTITION.0", "NAME.PARTITION.1" and so on. `append` keeps the trees that this run has
// written there.
void printTreePerGene(const treeInstance& tr, const analysisDef& adef, const std::string& fileName,
                      bool append);

}  // namespace tarpan
