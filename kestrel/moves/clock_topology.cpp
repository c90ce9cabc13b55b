#include "kestrel/moves/clock_topology.hpp"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "kestrel/moves/clock_steps.hpp"
#include "kestrel/moves/cut_branch.hpp"
#include "kestrel/moves/node_choice.hpp"
#include "kestrel/moves/regraft_costs.hpp"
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
    // At a wall there is no choice: which way to begin, or whether to stop.
    const int walls = static_cast<int>(EndsAtWall()) - static_cast<int>(isForced);
    lnRatio_ = walls * std::log(2.0 * (1.0 - extension));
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
  KesFlt lnRatio_ = 0.0;
};

// The places where a detached subtree can be attached without leaving its locked clade, but for the
// one from which it was taken. Each is the branch above a node.
std::vector<TreeNode*> FindPlaces(const BinaryTree& tree, const TreeNode& subtree,
                                  const TreeNode& formerSibling) {
  const TreeNode* top = formerSibling.anc;
  while (!top->isLocked && HasInnerBranch(top)) top = top->anc;
  for (TreeNode* node : tree.allDownPass) node->marked = node == top;
  std::vector<TreeNode*> places;
  for (auto p = tree.allDownPass.rbegin(); p != tree.allDownPass.rend(); ++p) {
    TreeNode* node = *p;
    if (node == top || node == tree.root || node == subtree.anc) continue;
    const TreeNode* upper = node->anc;
    node->marked = upper->marked && (upper == top || !upper->isLocked) &&
                   IsAbove(upper->nodeDepth, subtree.nodeDepth);
    if (node->marked && node != &formerSibling) places.push_back(node);
  }
  return places;
}

// The subtrees that can change places with a given one, each less likely with every node between
// them.
class Partners {
 public:
  Partners(const BinaryTree& tree, const TreeNode& subtree, KesFlt extension) {
    constexpr int kOutOfReach = -1;
    for (TreeNode* node : tree.allDownPass) node->x = kOutOfReach;
    TreeNode* above = subtree.anc;
    above->x = 0;
    for (; !above->isLocked && HasInnerBranch(above); above = above->anc) {
      above->anc->x = above->x + 1;
    }
    for (auto p = tree.allDownPass.rbegin() + 2; p != tree.allDownPass.rend(); ++p) {
      TreeNode* node = *p;
      const int distance = node->anc->x;
      if (distance == kOutOfReach || node == &subtree) continue;
      if (node->x == kOutOfReach && !node->isLocked) node->x = distance + 1;
      if (distance > 0 && IsAbove(subtree.anc->nodeDepth, node->nodeDepth) &&
          IsAbove(node->anc->nodeDepth, subtree.nodeDepth)) {
        partners_.push_back({node, std::pow(extension / 2.0, distance)});
        sum_ += partners_.back().weight;
      }
    }
  }

  TreeNode* Draw(Seed& seed) const {  // null when there is none
    KesFlt rest = RandomNumber(seed) * sum_;
    for (const auto& [node, weight] : partners_) {
      if ((rest -= weight) < 0.0) return node;
    }
    return nullptr;
  }

  KesFlt Probability(const TreeNode& partner) const {
    const auto found = std::ranges::find(partners_, &partner, &Partner::node);
    return found == partners_.end() ? 0.0 : found->weight / sum_;
  }

 private:
  struct Partner {
    TreeNode* node;
    KesFlt weight;
  };
  std::vector<Partner> partners_;
  KesFlt sum_ = 0.0;
};

// Between two locked nodes there is nothing to exchange.
bool MayHavePartners(const TreeNode* node) {
  return node->anc != nullptr && HasInnerBranch(node) &&
         !(node->anc->isLocked && Sibling(*node).isLocked);
}

// Of the exchange of two subtrees, whichever of them is picked first.
KesFlt LnExchangeProbability(const BinaryTree& tree, const TreeNode& subtree, const TreeNode& other,
                             KesFlt extension) {
  const auto choices = std::ranges::count_if(tree.allDownPass, MayHavePartners);
  return std::log((Partners(tree, subtree, extension).Probability(other) +
                   Partners(tree, other, extension).Probability(subtree)) /
                  static_cast<KesFlt>(choices));
}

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

void Move_ParsSPRClock(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  TreeNode* subtree = RandomNode(tree.allDownPass, CanMove, attempt.seed);
  if (subtree == nullptr) {
    attempt.abortMove = YES;
    return;
  }
  TreeNode& sibling = Sibling(*subtree);
  // In clock trees each change counts twice.
  const RegraftCosts costs(tree, *subtree, {2.0 * attempt.tuning[0], attempt.tuning[1]}, attempt);
  Detach(*subtree);
  const std::vector<TreeNode*> places = FindPlaces(tree, *subtree, sibling);
  if (places.empty()) {  // the branches around are hardly longer than the shortest ones
    attempt.abortMove = YES;
    return;
  }
  std::vector<KesFlt> costOfPlaces;
  for (const TreeNode* place : places) costOfPlaces.push_back(costs.Of(*place));
  const int place = DrawPlace(std::move(costOfPlaces), costs.Of(sibling), attempt);
  AttachAnywhere(tree, *subtree, *places[place], sibling, attempt);
}

void Move_ExtSSClock(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  const KesFlt extension = attempt.tuning[0];
  TreeNode* subtree = RandomNode(tree.allDownPass, MayHavePartners, attempt.seed);
  TreeNode* other =
      subtree == nullptr ? nullptr : Partners(tree, *subtree, extension).Draw(attempt.seed);
  if (other == nullptr) {
    attempt.abortMove = YES;
    return;
  }
  attempt.lnProposalRatio = -LnExchangeProbability(tree, *subtree, *other, extension);
  Exchange(*subtree, *other);
  GetDownPass(tree);
  attempt.lnProposalRatio += LnExchangeProbability(tree, *subtree, *other, extension);
  KeepEventPlaces(attempt, *attempt.param.subParams[0]);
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
