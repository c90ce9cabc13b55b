#pragma once

#include <array>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// The neighbours of an interior node beside this one.
std::array<TreeNode*, 2> OtherNeighbours(const TreeNode& node, const TreeNode& neighbour);

// Whether a way from one node to its neighbour leads on. Beyond a tip there is nothing, and what
// lies on the two sides of a constrained branch can't mix.
bool LeadsOn(const TreeNode& node, const TreeNode& neighbour);

// A way through an unrooted tree, whether its branches run up or down in the records. It can be
// rearranged; whatever hangs beside a node on the way stays with that node. The tree changes with
// Relink only.
class TreePath {
 public:
  TreePath(TreeNode& first, TreeNode& second);  // neighbours
  void Append(TreeNode& next);

  bool CanGoOn() const;    // from its last node
  bool CanGoBack() const;  // from its first one
  // Goes on at random as long as it can, each step with this probability.
  void Extend(KesFlt probability, bool isFirstStepSure, Seed& seed);

  void Shorten(int numBranches);  // to the first ones, at least two

  // The second node slides along the path onto its last branch, and takes the branch ahead of it
  // along.
  void Slide();
  KesFlt& SlidingLength();  // of that branch

  // The first and the last node change places, with their branches.
  void SwapEnds();

  int NumBranches() const { return static_cast<int>(branches_.size()); }
  KesFlt& Length(int branch) { return branches_[branch].length; }

  // Links the nodes in the tree as the path has them. Its down passes are then out of date.
  void Relink() const;

 private:
  struct Stop {
    TreeNode* node;
    // Inside the path, the neighbour that isn't on it; at its ends, the one that is.
    TreeNode* other;
  };
  struct Branch {
    KesFlt length;
    bool isLocked;
    int lockId;
  };

  bool IsEnd(int stop) const { return stop == 0 || stop == NumBranches(); }
  int TopStop() const;
  static void Hang(const Stop& stop, const Stop& above, const Branch& branch);

  std::vector<Stop> stops_;
  std::vector<Branch> branches_;  // each from a stop to the next one
};

}  // namespace kestrel
