/*
 * Maps each topology to a number and back, by way of the order in which tips are added to a
 * growing tree. Each added tip has a known count of branches to join, and these choices are the
 * digits of the number, the last tip's being the lowest. Shares walks through all numbers, so
 * tests can give exact probabilities.
 */
#include "kestrel/moves/testing/topologies.hpp"

#include <algorithm>
#include <numeric>

#include "kestrel/base/bit_sets.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/packed_trees.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {

int Topologies::Count() const {
  int count = 1;
  // Unrooted trees of 5 taxa give 3 * 5 = 15, rooted trees of 4 taxa 3 * 5 = 15 as well.
  for (int tip = FirstTip(); tip < numTaxa_; ++tip) count *= Choices(tip);
  return count;
}

// A tip joins a branch that is named for an older tip, or for the interior node that the addition
// of an older tip made.
int Topologies::NumberOf(const BinaryTree& tree) const {
  std::vector<int> order(numTaxa_ - FirstTip());
  if (isRooted_) {
    StoreRTopology(tree, order);
  } else {
    StoreUTopology(tree, order);
  }
  int number = 0;
  for (int tip = FirstTip(); tip < numTaxa_; ++tip) {
    const int branch = order[tip - FirstTip()];
    const int tips = isRooted_ ? tip : tip - 1;
    // Tips come first, then interior nodes, without a gap. With 5 taxa, unrooted, the order {5, 2}
    // gives the choices 2 and 1, so the number is 2 * 5 + 1 = 11.
    const int choice = branch < numTaxa_ ? branch - (tip - tips) : tips + branch - numTaxa_;
    number = number * Choices(tip) + choice;
  }
  return number;
}

TreePtr Topologies::Make(int number) const {
  std::vector<int> order(numTaxa_ - FirstTip());
  // Runs backwards because the last tip's choice is the lowest digit: 11 gives 11 % 5 = 1, then 2.
  for (int tip = numTaxa_ - 1; tip >= FirstTip(); --tip) {
    const int choice = number % Choices(tip);
    number /= Choices(tip);
    const int tips = isRooted_ ? tip : tip - 1;
    order[tip - FirstTip()] = choice < tips ? choice + (tip - tips) : choice - tips + numTaxa_;
  }
  TreePtr tree = AllocateFixedTree(numTaxa_, isRooted_);
  const Status status =
      isRooted_ ? RetrieveRTopology(*tree, order) : RetrieveUTopology(*tree, order);
  return status == NO_ERROR ? std::move(tree) : nullptr;
}

std::vector<double> Topologies::Shares(
    const std::function<double(const BinaryTree&)>& weight) const {
  std::vector<double> shares;
  for (int i = 0; i < Count(); ++i) shares.push_back(weight(*Make(i)));
  const double sum = std::accumulate(shares.begin(), shares.end(), 0.0);
  // At least one weight must be positive, or the sum is 0.
  for (double& share : shares) share /= sum;
  return shares;
}

bool HasClade(const BinaryTree& tree, const std::vector<int>& tips) {
  BitSet clade(WordsInBitSet(NumTips(tree)));
  for (const int tip : tips) SetBit(tip - 1, clade);
  const TreeSplits splits(tree);
  int outside = -1;  // a tip that an unrooted branch has at its other end
  // Stops at the lowest tip that isn't in the clade, so an unrooted clade must leave out at least
  // one tip.
  while (!tree.isRooted && IsBitSet(++outside, clade)) {
  }
  return std::ranges::any_of(tree.allDownPass, [&](const TreeNode* node) {
    return node != tree.root && splits.SideWithout(outside, *node) == clade;
  });
}

}  // namespace kestrel
