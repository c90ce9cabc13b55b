#include "kestrel/moves/clock_spr.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "kestrel/moves/clock_steps.hpp"
#include "kestrel/moves/cut_branch.hpp"
#include "kestrel/numerics/prior_densities.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

// Tips below the former sibling of a subtree, and all others outside the subtree with the root
// node.
struct PathEnds {
  std::vector<TreeNode*> below;
  std::vector<TreeNode*> beyond;

  PathEnds(const BinaryTree& tree, TreeNode& subtree) {
    TreeNode& sibling = Sibling(subtree);
    for (TreeNode* node : tree.allDownPass) node->marked = NO;
    Mark(&subtree);
    Mark(&sibling);
    for (TreeNode* node = FirstBelow(&sibling); node != nullptr; node = NextBelow(node, &sibling)) {
      if (node->left == nullptr) below.push_back(node);
    }
    for (TreeNode* node : tree.allDownPass) {
      const bool isEnd = node->left == nullptr || node == tree.root;
      if (isEnd && !node->marked) beyond.push_back(node);
    }
  }
  KesFlt LnCount() const {
    return std::log(static_cast<KesFlt>(below.size())) +
           std::log(static_cast<KesFlt>(beyond.size()));
  }
};

// A way through the tree along which a subtree slides. Positions on it are depths up to its highest
// point, from where they go on growing towards the other end.
class Path {
 public:
  Path(TreeNode& begin, TreeNode& end) : begin_(&begin), end_(&end) {
    if (end.anc == nullptr) return;
    const TreeNode* top = &begin;
    const TreeNode* other = &end;
    while (top != other) {
      const TreeNode*& lower = top->nodeDepth < other->nodeDepth ? top : other;
      lower = lower->anc;
    }
    top_ = top->nodeDepth;
  }

  KesFlt DepthAt(KesFlt position) const {
    return position <= top_ ? position : 2.0 * top_ - position;
  }
  // How far a subtree of this depth can slide down on both sides.
  Range Positions(KesFlt subtreeDepth) const {
    return {std::max(begin_->nodeDepth, subtreeDepth),
            IsOpen() ? kInfinity : 2.0 * top_ - std::max(end_->nodeDepth, subtreeDepth)};
  }
  // The lower node of the branch there.
  TreeNode& BranchAt(KesFlt position) const {
    TreeNode* node = position <= top_ ? begin_ : end_;
    while (HasInnerBranch(node) && node->anc->nodeDepth <= DepthAt(position)) node = node->anc;
    return *node;
  }

 private:
  bool IsOpen() const { return end_->anc == nullptr; }

  TreeNode* begin_;
  TreeNode* end_;  // a tip, or the root node: then the way up is open
  KesFlt top_ = kInfinity;
};

// Slides by a distance from an exponential distribution, cut off where the subtree would get lower
// than the path, or it, allows. The way back starts with the former depth of the subtree.
class Slide {
 public:
  Slide(const Path& path, KesFlt from, KesFlt rate) : path_(path), from_(from), rate_(rate) {}

  KesFlt Draw(KesFlt subtreeDepth, Seed& seed) {
    const Range range = path_.Positions(subtreeDepth);
    const bool goesOn = RandomNumber(seed) >= 0.5;
    const KesFlt share = Share(goesOn ? range.max - from_ : from_ - range.min);
    const KesFlt distance = -std::log1p(-share * RandomNumber(seed)) / rate_;
    lnForward_ = -std::log(share);
    to_ = goesOn ? from_ + distance : from_ - distance;
    return to_;
  }
  KesFlt LnRatio(KesFlt formerSubtreeDepth) const {
    const Range range = path_.Positions(formerSubtreeDepth);
    return -std::log(Share(to_ > from_ ? to_ - range.min : range.max - to_)) - lnForward_;
  }

 private:
  // Of the distribution, up to the distance.
  KesFlt Share(KesFlt distance) const { return -std::expm1(-rate_ * distance); }

  const Path& path_;
  KesFlt from_;
  KesFlt rate_;
  KesFlt to_ = 0.0;
  KesFlt lnForward_ = 0.0;
};

using Shares = std::array<KesFlt, 2>;

// Where a depth lies between two others.
Shares SharesAt(KesFlt depth, KesFlt low, KesFlt high) {
  const KesFlt share = (depth - low) / (high - low);
  return {share, 1.0 - share};
}

// Of drawing the depth of a node close to its present one, given its older child and its ancestor.
KesFlt LnDensityOfDepth(KesFlt drawn, KesFlt present, KesFlt low, KesFlt high, KesFlt alpha) {
  Shares shapes = SharesAt(present, low, high);
  for (KesFlt& shape : shapes) shape *= alpha;
  return LnProbDirichlet(shapes, SharesAt(drawn, low, high)) - std::log(high - low);
}

KesFlt DrawDepth(KesFlt present, KesFlt low, KesFlt high, KesFlt alpha, Seed& seed) {
  Shares shapes = SharesAt(present, low, high);
  for (KesFlt& shape : shapes) shape *= alpha;
  Shares drawn{};
  DirichletRandomVariable(shapes, drawn, seed);
  return low + drawn[0] * (high - low);
}

// The real root has the highest index of all interior nodes, whichever node it is.
void KeepRootIndex(const BinaryTree& tree, TreeNode& formerRoot) {
  std::swap(tree.root->left->index, formerRoot.index);
}

bool HasLengths(const BinaryTree& tree) {
  return std::ranges::all_of(NodesWithBranch(tree),
                             [](const TreeNode* node) { return node->length >= kMinBranchLength; });
}

TreeNode& PickOne(const std::vector<TreeNode*>& nodes, Seed& seed) {
  return *nodes[RandomIndex(static_cast<int>(nodes.size()), seed)];
}

}  // namespace

void Move_SPRClock(Try& attempt) {
  const auto [alpha, lambda] = std::pair(attempt.tuning[0], attempt.tuning[1]);
  Seed& seed = attempt.seed;
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  TreeNode& formerRoot = *tree.root->left;
  const KesFlt rootDepth = formerRoot.nodeDepth;
  TreeNode& subtree = *tree.allDownPass[RandomIndex(tree.nNodes - 2, seed)];
  const PathEnds ends(tree, subtree);
  const Path path(PickOne(ends.below, seed), PickOne(ends.beyond, seed));

  const KesFlt formerDepth = subtree.nodeDepth;
  const KesFlt formerJoint = subtree.anc->nodeDepth;
  const bool isTip = subtree.left == nullptr;
  const KesFlt lowest =
      isTip ? formerDepth : std::max(subtree.left->nodeDepth, subtree.right->nodeDepth);
  const KesFlt depth =
      isTip ? formerDepth : DrawDepth(formerDepth, lowest, formerJoint, alpha, seed);
  Slide slide(path, formerJoint, lambda);
  const KesFlt position = slide.Draw(depth, seed);
  const KesFlt joint = path.DepthAt(position);
  if (joint <= formerDepth) {  // no way back
    attempt.abortMove = YES;
    return;
  }

  Detach(subtree);
  Attach(subtree, path.BranchAt(position), joint);
  SetDepth(subtree, depth);
  GetDownPass(tree);
  KeepRootIndex(tree, formerRoot);
  const TreeNode& root = *tree.root->left;
  const bool isRootAllowed =
      root.nodeDepth == rootDepth || HasFreeDepth(root, *attempt.param.subParams[0]);
  if (!isRootAllowed || !HasLengths(tree)) {
    attempt.abortMove = YES;
    return;
  }
  attempt.lnProposalRatio =
      slide.LnRatio(formerDepth) + ends.LnCount() - PathEnds(tree, subtree).LnCount();
  if (isTip) return;
  attempt.lnProposalRatio += LnDensityOfDepth(formerDepth, depth, lowest, joint, alpha) -
                             LnDensityOfDepth(depth, formerDepth, lowest, formerJoint, alpha);
}

}  // namespace kestrel
