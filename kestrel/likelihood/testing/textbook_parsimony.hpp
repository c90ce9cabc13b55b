#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <span>

#include "kestrel/records/tree.hpp"

namespace kestrel {

// Fewest changes that a character needs on a tree, by trying all states everywhere. `tips` holds
// the possible states of each taxon.
class TextbookParsimony {
 public:
  explicit TextbookParsimony(std::span<const std::uint64_t> tips) : tips_(tips) {}

  int Length(const BinaryTree& tree) const {
    Costs costs = Below(*tree.root->left);
    if (!tree.isRooted) AddBranch(costs, Tip(*tree.root));
    return *std::ranges::min_element(costs);
  }

 private:
  static constexpr int kStates = 64;
  using Costs = std::array<int, kStates>;  // by state of the node

  Costs Tip(const TreeNode& tip) const {
    constexpr int kImpossible = std::numeric_limits<int>::max() / 2;
    Costs costs{};
    for (int state = 0; state < kStates; ++state) {
      if ((tips_[tip.index] >> state & 1) == 0) costs[state] = kImpossible;
    }
    return costs;
  }

  Costs Below(const TreeNode& node) const {
    if (node.left == nullptr) return Tip(node);
    Costs costs{};
    AddBranch(costs, Below(*node.left));
    AddBranch(costs, Below(*node.right));
    return costs;
  }

  static void AddBranch(Costs& costs, const Costs& otherEnd) {
    const int afterChange = *std::ranges::min_element(otherEnd) + 1;
    for (int state = 0; state < kStates; ++state) {
      costs[state] += std::min(otherEnd[state], afterChange);
    }
  }

  std::span<const std::uint64_t> tips_;
};

}  // namespace kestrel
