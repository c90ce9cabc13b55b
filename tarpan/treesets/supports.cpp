/*
 * Draws support values on a tree: the share of a set of trees that has each of its inner branches.
 * The splits of that tree alone fill a table, the trees of the set are looked up in it, and the
 * tree is then read again to carry the percentages into the output. All trees are read into the
 * same tr, so each one replaces the last.
 */
#include "tarpan/treesets/supports.hpp"

#include <vector>

#include "tarpan/base/console.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/reports/result_files.hpp"
#include "tarpan/trees/bipartitions.hpp"
#include "tarpan/trees/newick_reader.hpp"
#include "tarpan/trees/taxa_of_trees.hpp"
#include "tarpan/treesets/tree_set.hpp"

namespace tarpan {
namespace {

void readSingleTree(treeInstance& tr, const std::string& path, bool readBranches) {
  const int count = CountTrees(path);
  if (count != 1) {
    Refuse("Error: file %s must hold exactly one tree, but there are %d, exiting ...\n",
           path.c_str(), count);
  }
  printBothOpen("\n\nFound 1 tree in File %s\n\n", path.c_str());
  const File file = myfopen(path, "r");
  ReadTree(file.get(), tr, readBranches, false);
  RequireAllTaxa(tr);
}

// In how many trees of the file each split of the table occurs.
std::vector<int> CountSupports(treeInstance& tr, const analysisDef& adef,
                               const std::string& treeSetFileName, bipartitionHashTable& splits) {
  const File file = getNumberOfTrees(tr, treeSetFileName, adef);
  std::vector<int> counts(splits.entryCount());
  for (int i = 0; i < tr.treeCount; ++i) {
    ReadTree(file.get(), tr, false, false);
    RequireAllTaxa(tr);
    for (const int split : splits.Find(tr)) {
      // A negative index marks a split that the drawn tree lacks. Find leaves the table as it is,
      // so the counts keep their size.
      if (split >= 0) ++counts[split];
    }
  }
  return counts;
}

}  // namespace

void calcBipartitions(treeInstance& tr, const analysisDef& adef,
                      const std::string& bestTreeFileName, const std::string& treeSetFileName) {
  readSingleTree(tr, bestTreeFileName, false);
  bipartitionHashTable splits;
  splits.Insert(tr);
  const std::vector<int> counts = CountSupports(tr, adef, treeSetFileName, splits);

  // Read again, the tree has its branches in the same order.
  readSingleTree(tr, bestTreeFileName, true);
  // The i-th inner branch must belong to split i of the table, which holds because the table was
  // filled from this tree alone.
  const std::vector<nodeptr> branches = InnerBranches(tr);
  std::vector<branchInfo> supports(branches.size());
  for (std::size_t i = 0; i < branches.size(); ++i) {
    const nodeptr p = branches[i];
    supports[i] = {.support = Percent(counts[i], tr.treeCount), .oP = p, .oQ = p->back};
    // Both ends of a branch point to its entry. The vector has its full size already, so the
    // addresses stay valid.
    p->bInf = p->back->bInf = &supports[i];
  }
  printBipartitionResult(tr, adef, true);
  // The entries die with this function, so the nodes must not keep pointing to them.
  for (const nodeptr p : branches) p->bInf = p->back->bInf = nullptr;
}

}  // namespace tarpan
