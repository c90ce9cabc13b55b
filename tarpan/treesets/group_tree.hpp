#pragma once

#include <span>
#include <vector>

namespace tarpan {

// A tree that grows by splits that fit together. It is seen from taxon 1, so each of them is a
// group of the others. Adding a group takes time in proportion to its size at most.
class GroupTree {
 public:
  explicit GroupTree(int taxonCount);

  // Adds the group, unless it contradicts one that is there. Whether it was added.
  bool Add(std::span<const int> taxa);

  // Nodes are numbered: 0 is the top, which holds all taxa but 1, then the taxa, then the groups in
  // the order in which they came.
  std::span<const int> Parents() const { return parents_; }  // the smallest group around each node
  std::span<const int> Sizes() const { return sizes_; }      // in taxa

 private:
  std::vector<int> parents_, sizes_;
  std::vector<int> visits_;  // the last group for which each node was visited
  int visit_ = 0;
  std::vector<int> parts_;  // the nodes that the group at hand puts together
};

}  // namespace tarpan
