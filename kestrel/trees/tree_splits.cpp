/*
 * Works out which tips lie below the nodes of a tree, as bit sets in one block where a node's
 * words start at memIndex times `words`. FillSplits fills such a block in a single down pass, and
 * TreeSplits owns one and reads from it.
 */
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {

int NumTips(const BinaryTree& tree) {
  // The extra root of a rooted tree is neither tip nor interior: 8 - 3 - 1 and 6 - 2 both give 4.
  return tree.nNodes - tree.nIntNodes - (tree.isRooted ? 1 : 0);
}

void FillSplits(const BinaryTree& tree, int words, std::span<BitsLong> space) {
  const auto split = [words, space](const TreeNode* node) {
    return space.subspan(static_cast<std::size_t>(node->memIndex) * words, words);
  };
  ClearBits(space);
  for (const TreeNode* node : tree.allDownPass) {
    const std::span<BitsLong> own = split(node);
    if (node->right != nullptr) {
      const std::span<const BitsLong> left = split(node->left);
      const std::span<const BitsLong> right = split(node->right);
      // Children come first in the down pass, so their sets are complete here.
      for (int i = 0; i < words; ++i) own[i] = left[i] | right[i];
    } else if (node != tree.root || !tree.isRooted) {
      SetBit(node->index, own);
    }
  }
}

TreeSplits::TreeSplits(const BinaryTree& tree)
    : numTips_(NumTips(tree)), words_(WordsInBitSet(numTips_)), space_(tree.nodes.size() * words_) {
  FillSplits(tree, words_, space_);
}

std::span<const BitsLong> TreeSplits::Of(const TreeNode& node) const {
  return std::span(space_).subspan(static_cast<std::size_t>(node.memIndex) * words_, words_);
}

BitSet TreeSplits::SideWithout(int tip, const TreeNode& node) const {
  const std::span<const BitsLong> split = Of(node);
  BitSet side(split.begin(), split.end());
  if (tip < 0 || !IsBitSet(tip, side)) return side;
  // Flips the bits of real tips and no others, so the unused ones stay 0 and equal sides compare
  // equal. With four tips, 0b1001 without tip 0 becomes 0b0110.
  for (int i = 0; i < numTips_; ++i) FlipOneBit(i, side);
  return side;
}

}  // namespace kestrel
