#pragma once

#include <cstdint>
#include <vector>

#include "tarpan/search/saved_trees.hpp"

namespace tarpan {

// The best topologies of a search, each of them once.
struct bestTreeList {
  // Of trees whose likelihoods differ by less than `difference`, only the first is kept.
  explicit bestTreeList(int treeCount, double difference = 0.0)
      : capacity(treeCount), leastDifference(difference) {}
  int count() const { return static_cast<int>(entries.size()); }

  struct Entry {
    std::uint64_t topology = 0;  // its hash
    savedTopology tree;
  };
  int capacity;
  double leastDifference;
  std::vector<Entry> entries;  // the highest likelihood first
};

inline void resetBestTree(bestTreeList& list) { list.entries.clear(); }

// Keeps the tree if there is room, if it is no worse than the last one, or in place of an earlier
// save of its topology, even a better one. Returns its rank, from 1 on, or 0.
int saveBestTree(bestTreeList& list, const treeInstance& tr);

// Keeps this tree alone, even if there were better ones: under another model those scores mean
// nothing.
inline void ReplaceBestTree(bestTreeList& list, const treeInstance& tr) {
  resetBestTree(list);
  saveBestTree(list, tr);
}

// Brings the tree of this rank back and computes its vectors.
void recallBestTree(const bestTreeList& list, int rank, treeInstance& tr);
// The same where the vectors in `tr` are valid: computes only those that the difference of the two
// trees puts out of date.
void recallSimilarTree(const bestTreeList& list, int rank, treeInstance& tr);

}  // namespace tarpan
