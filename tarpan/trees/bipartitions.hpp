#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The inner branches of the tree, each by its end that looks towards taxon 1. Their order depends
// on nothing but the tree's records, so a tree that is read again has the same.
std::vector<nodeptr> InnerBranches(const treeInstance& tr);

// The distinct splits of many trees with all taxa, numbered in the order in which they came. A
// split stands for the taxa on its side without taxon 1. It takes no room of its own: the taxa of
// any subtree are a stretch of the tree's tips in walking order, so only these orders are kept.
class bipartitionHashTable {
 public:
  // The split numbers of the tree's inner branches, in their order. New splits are added.
  std::vector<int> Insert(const treeInstance& tr);
  // The same, but new splits aren't added: their number is -1.
  std::vector<int> Find(const treeInstance& tr);

  int entryCount() const { return static_cast<int>(entries_.size()); }
  std::span<const int> Taxa(int split) const;  // in no order

  // All splits as a table with at least `capacity` buckets would list them: by bucket, and in it
  // the newest first. This order depends on the taxa of a split, but for ties not on the order of
  // trees.
  std::vector<int> BucketOrder(std::size_t capacity) const;

 private:
  struct Entry {
    std::uint32_t hash = 0;  // of its taxa: their tip hashes, combined by exclusive or
    int next = -1;           // in its bucket
    int order = 0, first = 0, size = 0;
  };
  struct Stretch {
    std::uint32_t hash = 0;
    int first = 0, size = 0;
  };
  std::vector<int> Number(const treeInstance& tr, bool add);
  void LayOut(const treeInstance& tr);
  int Lookup(const Stretch& stretch) const;
  void Grow();

  std::vector<Entry> entries_;
  std::vector<int> buckets_;
  std::vector<std::vector<int>> orders_;

  // The tree at hand.
  std::vector<int> tips_;           // in walking order
  std::vector<int> places_;         // of each taxon in it
  std::vector<Stretch> stretches_;  // behind each inner branch
};

// How much the tree differs from the one in `last`: the share of their splits that only one of them
// has, from 0 to 1. `last` then holds this tree. For the first tree the result means nothing.
double convergenceCriterion(const treeInstance& tr, bipartitionHashTable& last);

}  // namespace tarpan
