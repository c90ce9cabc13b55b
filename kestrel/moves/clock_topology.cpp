#include "kestrel/moves/clock_topology.hpp"

#include <algorithm>
#include <cmath>

#include "kestrel/moves/clock_steps.hpp"
#include "kestrel/moves/cut_branch.hpp"
#include "kestrel/moves/node_choice.hpp"
#include "kestrel/moves/relaxed_lengths.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

// Whether a branch that ends at the depth `upper` can hold a node above one of the depth `lower`.
bool IsAbove(KesFlt upper, KesFlt lower) { return upper >= lower + kMinBranchLength; }

// A child of the node can change places with its sibling.
bool CanInterchange(const TreeNode* node) {
  return HasInnerBranch(node) && !node->isLocked &&
         IsAbove(node->nodeDepth, Sibling(*node).nodeDepth);
}

// The subtree can move, with the node above it.
bool CanMove(const TreeNode* node) {
  return node->anc != nullptr && node->anc->anc != nullptr && HasInnerBranch(node->anc) &&
         !node->anc->isLocked;
}

// Room for the node that joins a subtree to the branch above `place`, with the shortest length left
// on all sides.
Range JointDepths(const TreeNode& subtree, const TreeNode& place) {
  return {std::max(place.nodeDepth, subtree.nodeDepth) + kMinBranchLength,
          place.anc->nodeDepth - kMinBranchLength};
}

// Puts a detached subtree on the branch above `place`, at any depth there.
void AttachAnywhere(BinaryTree& tree, TreeNode& subtree, TreeNode& place,
                    const TreeNode& formerSibling, Try& attempt) {
  const Range former = JointDepths(subtree, formerSibling);
  const Range depths = JointDepths(subtree, place);
  if (depths.max <= depths.min) {
    attempt.abortMove = YES;
    return;
  }
  const KesFlt depth = depths.min + RandomNumber(attempt.seed) * (depths.max - depths.min);
  attempt.lnProposalRatio += std::log((depths.max - depths.min) / (former.max - former.min));
  Attach(subtree, place, depth);
  GetDownPass(tree);
  MoveEvents(attempt, *attempt.param.subParams[0], subtree, formerSibling);
}

// Walks from branch to branch, starting at the one from which the subtree was taken. A branch is
// named by its lower node.
class Walk {
 public:
  Walk(TreeNode& start, KesFlt subtreeDepth, KesFlt extension, Seed& seed)
      : place_(&start), subtreeDepth_(subtreeDepth) {
    const bool isForced = IsWall(start);
    goesUp_ = isForced || RandomNumber(seed) >= 0.5;
    do Step(seed);
    while (!EndsAtWall() && RandomNumber(seed) < extension);
    // A walk has two ways to begin, and needs no luck to end, where there is no wall.
    if (EndsAtWall()) ++surplusOfWalls_;
    if (isForced) --surplusOfWalls_;
    lnRatio_ = surplusOfWalls_ * std::log(2.0 * (1.0 - extension));
  }

  TreeNode& End() const { return *place_; }
  KesFlt LnRatio() const { return lnRatio_; }

 private:
  // The subtree can't get below this node.
  bool IsWall(const TreeNode& node) const {
    return node.left == nullptr || node.isLocked || !IsAbove(node.nodeDepth, subtreeDepth_);
  }
  bool EndsAtWall() const { return !goesUp_ && IsWall(*place_); }

  void Step(Seed& seed) {
    const bool secondWay = RandomNumber(seed) >= 0.5;
    if (!goesUp_) {
      place_ = secondWay ? place_->right : place_->left;
    } else if (secondWay && HasInnerBranch(place_->anc) && !place_->anc->isLocked) {
      place_ = place_->anc;
    } else {
      place_ = &Sibling(*place_);
      goesUp_ = NO;
    }
  }

  TreeNode* place_;
  KesFlt subtreeDepth_;
  bool goesUp_;
  int surplusOfWalls_ = 0;
  KesFlt lnRatio_;
};

}  // namespace

void Move_ExtSPRClock(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  TreeNode* subtree = RandomNode(tree.allDownPass, CanMove, attempt.seed);
  if (subtree == nullptr) {
    attempt.abortMove = YES;
    return;
  }
  TreeNode& sibling = Sibling(*subtree);
  Detach(*subtree);
  const Walk walk(sibling, subtree->nodeDepth, attempt.tuning[0], attempt.seed);
  attempt.lnProposalRatio = walk.LnRatio();
  AttachAnywhere(tree, *subtree, walk.End(), sibling, attempt);
}

void Move_NNIClock(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  TreeNode* node = RandomNode(tree.intDownPass, CanInterchange, attempt.seed);
  if (node == nullptr) {
    attempt.abortMove = YES;
    return;
  }
  const auto choices = std::ranges::count_if(tree.intDownPass, CanInterchange);
  Exchange(RandomNumber(attempt.seed) >= 0.5 ? *node->right : *node->left, Sibling(*node));
  GetDownPass(tree);
  const auto choicesBack = std::ranges::count_if(tree.intDownPass, CanInterchange);
  attempt.lnProposalRatio =
      std::log(static_cast<KesFlt>(choices) / static_cast<KesFlt>(choicesBack));
  KeepEventPlaces(attempt, *attempt.param.subParams[0]);
}

}  // namespace kestrel
