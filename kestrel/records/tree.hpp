#pragma once

#include <deque>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/calibration.hpp"

namespace kestrel {

// Bounds of branch lengths, in expected substitutions per site.
inline constexpr KesFlt kMinBranchLength = 1e-8F;
inline constexpr KesFlt kMaxBranchLength = 100.0;

struct TreeNode {
  std::string_view label;  // taxon name of a tip
  TreeNode* left = nullptr;
  TreeNode* right = nullptr;
  TreeNode* anc = nullptr;
  int memIndex = 0;    // place in BinaryTree::nodes, for good
  int index = 0;       // tips: the included taxon; interior nodes: the number of tips and up
  bool updateCl = NO;  // conditional likelihoods are out of date
  bool updateTi = NO;  // transition probabilities of the node's branch are out of date
  bool marked = NO;
  int x = 0;  // x, y and scratch belong to the algorithm that is working on the tree
  int y = 0;
  bool scalerNode = NO;  // likelihoods are rescaled here
  bool isLocked = NO;    // node of an active hard constraint
  int lockId = -1;       // that constraint
  bool isDated = NO;
  std::span<BitsLong> split;  // tips below the node; empty unless the tree has split space
  KesFlt length = 0.0;        // of the branch to the ancestor, expected substitutions per site
  KesFlt nodeDepth = 0.0;     // height above the present, in the same unit (clock trees)
  KesFlt age = -1.0;          // in time units, -1 when not set
  KesFlt scratch = 0.0;
  const Calibration* calib = nullptr;  // of a dated node
};

// Flag of a hard constraint whose node another one locks already. That node may get its date.
inline constexpr int kSameAsAnother = 2;

// A tree whose nodes link into one array of records.
//
// Unrooted, N tips: the root is a tip whose only child is `left`; 2N - 2 nodes, N - 2 of them
// interior. The length of the root's branch is that of its child.
// Rooted: the root is an extra node, with index 2N - 1, above the real root; 2N nodes, N - 1 of
// them interior. The real root's length is 0. In a clock tree every other length is the ancestor's
// depth minus the node's own.
struct BinaryTree {
  std::string name;
  std::vector<TreeNode> nodes;  // never resized
  int nNodes = 0;               // in use
  int nIntNodes = 0;
  bool isRooted = NO;
  bool isClock = NO;
  bool isCalibrated = NO;  // node ages are meaningful
  std::vector<int> divisions;
  bool hasConstraints = NO;
  int nActiveConstraints = 0;
  std::vector<int> constraintFlags;    // YES for each constraint that applies, or kSameAsAnother
  int nLockedNodes = 0;                // active hard constraints
  std::vector<TreeNode*> allDownPass;  // children before their ancestor, the root last
  std::vector<TreeNode*> intDownPass;  // the interior nodes in the same order
  TreeNode* root = nullptr;
  std::vector<BitsLong> splitSpace;
  bool userBrlens = NO;  // branch lengths come from a user tree

  BinaryTree() = default;
  BinaryTree(const BinaryTree&) = delete;  // its nodes point at each other
  BinaryTree& operator=(const BinaryTree&) = delete;

  int memnodes() const { return static_cast<int>(nodes.size()); }
};
using TreePtr = std::unique_ptr<BinaryTree>;

// Packed topologies, the oldest first.
using TreeList = std::deque<std::vector<int>>;

}  // namespace kestrel
