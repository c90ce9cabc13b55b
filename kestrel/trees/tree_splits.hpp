#pragma once

#include <span>
#include <vector>

#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/types.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

int NumTips(const BinaryTree& tree);

// The tips below each node: `words` words for a node, at its place in memory. An unrooted tree's
// root holds itself, a rooted one's nothing.
void FillSplits(const BinaryTree& tree, int words, std::span<BitsLong> space);

// The splits of a tree apart from its own split space.
class TreeSplits {
 public:
  explicit TreeSplits(const BinaryTree& tree);

  std::span<const BitsLong> Of(const TreeNode& node) const;
  // The branch above the node by the tips at one end of it, the end without this tip. -1 takes the
  // lower end of every branch.
  BitSet SideWithout(int tip, const TreeNode& node) const;

 private:
  int numTips_;
  int words_;
  std::vector<BitsLong> space_;
};

}  // namespace kestrel
