/*
 * Reads a file of trees into lists of split indices and answers how often and where each split
 * occurs. The indices come from the table of the TreeSet, so they have a meaning only together
 * with it.
 */
#include "tarpan/treesets/tree_set.hpp"

#include <cmath>
#include <numeric>

#include "tarpan/trees/newick_reader.hpp"
#include "tarpan/trees/taxa_of_trees.hpp"

namespace tarpan {

std::vector<int> TreeSet::Supports() const {
  std::vector<int> supports(splits.entryCount());
  for (const std::vector<int>& tree : trees) {
    for (const int split : tree) ++supports[split];
  }
  return supports;
}

// A counting sort by split. Trees {0, 1} and {0, 2} with three splits give the counts 0, 2, 1, 1
// and, summed up, 0, 2, 3, 4: the places of split 0 are 0 and 1, that of split 2 is 3. Each index
// must be below splitCount.
SplitPlaces::SplitPlaces(std::span<const std::vector<int>> trees, int splitCount)
    : ends_(splitCount + 1) {
  for (const std::vector<int>& tree : trees) {
    for (const int split : tree) ++ends_[split + 1];
  }
  std::partial_sum(ends_.begin(), ends_.end(), ends_.begin());
  places_.resize(ends_.back());
  // A copy that moves on as places are filled, while ends_ keeps the bounds that Of needs.
  std::vector<std::size_t> next(ends_.begin(), ends_.end() - 1);
  for (int tree = 0; tree < static_cast<int>(trees.size()); ++tree) {
    for (int i = 0; i < static_cast<int>(trees[tree].size()); ++i) {
      places_[next[trees[tree][i]]++] = {tree, i};
    }
  }
}

int Percent(int count, int trees) {
  // Halves go away from zero: 1 of 3 gives 33, 1 of 8 gives 13. There must be at least one tree.
  return static_cast<int>(std::lround(static_cast<double>(count) / trees * 100));
}

TreeSet ReadTreeSet(treeInstance& tr, const std::string& path, const analysisDef& adef) {
  const File file = getNumberOfTrees(tr, path, adef);
  TreeSet set;
  for (int i = 0; i < tr.treeCount; ++i) {
    ReadTree(file.get(), tr, false, false);
    RequireAllTaxa(tr);
    set.Add(tr);
  }
  return set;
}

}  // namespace tarpan
