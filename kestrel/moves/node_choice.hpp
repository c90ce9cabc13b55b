#pragma once

#include <algorithm>
#include <span>

#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// One of the nodes that `isCandidate` accepts, each equally likely; null when there is none. Where
// a proposal changes their number, its ratio must say so.
template <class Predicate>
TreeNode* RandomNode(std::span<TreeNode* const> nodes, Predicate isCandidate, Seed& seed) {
  const auto count = static_cast<int>(std::ranges::count_if(nodes, isCandidate));
  if (count == 0) return nullptr;
  int skip = RandomIndex(count, seed);
  for (TreeNode* node : nodes) {
    if (isCandidate(node) && skip-- == 0) return node;
  }
  return nullptr;
}

}  // namespace kestrel
