#include "kestrel/moves/nearest_neighbours.hpp"

#include <cmath>
#include <utility>

#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/cut_branch.hpp"
#include "kestrel/moves/node_choice.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

bool MayLoseItsClade(const TreeNode* node) { return HasInnerBranch(node) && !node->isLocked; }

// One child takes the place of its parent's sibling, which joins the other child. Every node keeps
// its branch length.
void Interchange(BinaryTree& tree, TreeNode& parent, bool movesLeft) {
  TreeNode& child = movesLeft ? *parent.left : *parent.right;
  TreeNode& other = movesLeft ? *parent.right : *parent.left;
  TreeNode& sibling = Sibling(parent);
  LinkTo(sibling) = &child;
  child.anc = parent.anc;
  Join(parent, other, sibling);
  GetDownPass(tree);
}

// Three branches in a row: from the end of `outer` over the upper and the lower node to `inner`.
struct Backbone {
  TreeNode* inner;  // child of `lower`
  TreeNode* lower;
  TreeNode* upper;  // its ancestor
  TreeNode* outer;  // has the third branch: `upper` itself, or the sibling of `lower`

  bool IsDownward() const { return outer == upper; }
};

// `lower` passes `upper` on the backbone.
void ExchangePlaces(const Backbone& backbone) {
  auto [inner, lower, upper, outer] = backbone;
  TreeNode*& placeOfInner = LinkTo(*inner);
  TreeNode*& placeOfLower = LinkTo(*lower);
  TreeNode*& placeOfOuter = LinkTo(*outer);
  TreeNode* above = outer->anc;
  placeOfInner = outer;
  placeOfLower = inner;
  placeOfOuter = lower;
  outer->anc = lower;
  inner->anc = upper;
  lower->anc = above;
  if (!backbone.IsDownward()) return;
  // The clade of the upper node is now that of the lower one.
  std::swap(upper->isLocked, lower->isLocked);
  std::swap(upper->lockId, lower->lockId);
}

}  // namespace

void Move_NNI(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  TreeNode* node = RandomNode(tree.intDownPass, MayLoseItsClade, attempt.seed);
  if (node == nullptr) {
    attempt.abortMove = YES;
    return;
  }
  Interchange(tree, *node, RandomNumber(attempt.seed) >= 0.5);
}

void Move_NNI_Hetero(Try& attempt) {
  const BinaryTree& tree = attempt.now.Tree(attempt.param);
  const TreeNode* node = RandomNode(tree.intDownPass, MayLoseItsClade, attempt.seed);
  if (node == nullptr) {
    attempt.abortMove = YES;
    return;
  }
  // All sets of branch lengths have the same tree, node for node.
  const auto position = std::ranges::find(tree.intDownPass, node) - tree.intDownPass.begin();
  const bool movesLeft = RandomNumber(attempt.seed) >= 0.5;
  for (const Param* brlens : attempt.param.subParams) {
    BinaryTree& copy = attempt.now.Edit(*brlens);
    Interchange(copy, *copy.intDownPass[position], movesLeft);
  }
}

void Move_Local(Try& attempt) {
  Seed& seed = attempt.seed;
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  TreeNode* lower = RandomNode(tree.intDownPass, HasInnerBranch, seed);
  if (lower == nullptr) {
    attempt.abortMove = YES;
    return;
  }
  TreeNode* inner = RandomNumber(seed) >= 0.5 ? lower->right : lower->left;
  TreeNode* outer = RandomNumber(seed) >= 0.5 ? lower->anc : &Sibling(*lower);
  const Backbone backbone = {inner, lower, lower->anc, outer};

  // Positions are distances from the outer end. One of the two nodes in between gets a new one. A
  // locked clade stays whole: its node never passes the other.
  const bool lowerMoves = RandomNumber(seed) >= 0.5;
  const KesFlt factor = std::exp(attempt.tuning[0] * (RandomNumber(seed) - 0.5));
  const KesFlt length = factor * (inner->length + lower->length + outer->length);
  KesFlt upperAt = factor * outer->length;
  KesFlt lowerAt = factor * (outer->length + lower->length);
  const KesFlt u = RandomNumber(seed);
  if (lowerMoves) {
    lowerAt = lower->isLocked ? upperAt + u * (length - upperAt) : u * length;
  } else {
    upperAt = u * (lower->isLocked ? lowerAt : length);
  }
  const auto [first, second] = std::minmax(lowerAt, upperAt);
  const BranchRange range = AllowedLengths(*attempt.param.subParams[0]);
  if (!range.Holds(first) || !range.Holds(second - first) || !range.Holds(length - second)) {
    attempt.abortMove = YES;
    return;
  }
  const bool passes = lowerAt < upperAt;
  const bool turnsRound = passes && backbone.IsDownward();
  inner->length = length - second;
  lower->length = turnsRound ? first : second - first;
  outer->length = turnsRound ? second - first : first;
  if (passes) {
    ExchangePlaces(backbone);
    GetDownPass(tree);
  }
  attempt.lnProposalRatio = 3.0 * std::log(factor);
}

}  // namespace kestrel
