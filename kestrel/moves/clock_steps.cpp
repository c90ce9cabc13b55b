/*
 * Edits the links and depths of clock trees in place, and renews the length of each branch touched
 * as the ancestor's depth minus its own. Detach leaves the node above the subtree with its old
 * links, and Attach relies on that: it finds this node through the subtree and overwrites the link
 * to the former sibling. The child just below the root node has no branch of its own, so its
 * length is 0.
 */
#include "kestrel/moves/clock_steps.hpp"

#include <utility>

#include "kestrel/records/model_params.hpp"
#include "kestrel/records/priors.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

bool IsRoot(const TreeNode& node) { return node.anc->anc == nullptr; }

void RenewLength(TreeNode& node) {
  node.length = IsRoot(node) ? 0.0 : node.anc->nodeDepth - node.nodeDepth;
}

}  // namespace

void SetDepth(TreeNode& node, KesFlt depth) {
  node.nodeDepth = depth;
  for (TreeNode* branch : {&node, node.left, node.right}) {
    if (branch != nullptr) RenewLength(*branch);
  }
}

void Exchange(TreeNode& subtree, TreeNode& other) {
  // LinkTo goes by the ancestor, so the links have to be swapped before the ancestors are.
  std::swap(LinkTo(subtree), LinkTo(other));
  std::swap(subtree.anc, other.anc);
  RenewLength(subtree);
  RenewLength(other);
}

void Detach(TreeNode& subtree) {
  TreeNode& joint = *subtree.anc;
  TreeNode& sibling = Sibling(subtree);
  LinkTo(joint) = &sibling;
  sibling.anc = joint.anc;
  RenewLength(sibling);
}

void Attach(TreeNode& subtree, TreeNode& place, KesFlt depth) {
  TreeNode& joint = *subtree.anc;
  LinkTo(place) = &joint;
  joint.anc = place.anc;
  (joint.left == &subtree ? joint.right : joint.left) = &place;
  place.anc = &joint;
  // Renews all three branches around the joint: its own, the subtree's and that of `place`.
  SetDepth(joint, depth);
}

bool HasFreeDepth(const TreeNode& node, const Param& brlens) {
  if (node.isDated) return node.calib->prior != CALIB_FIXED;
  if (node.left == nullptr) return NO;
  return !IsRoot(node) || brlens.paramId != kBrlensClockUniform ||
         !FixedValue(modelParams[brlens.relParts[0]], kTreeAgePr);
}

Range AllowedAges(const Calibration& calibration) {
  switch (calibration.prior) {
    case CALIB_FIXED:
      return {calibration.age, calibration.age};
    case CALIB_OFFSETEXPONENTIAL:
      return {calibration.offset, kInfinity};
    case CALIB_UNIFORM:
      return {calibration.min, calibration.max};
    default:
      return {};
  }
}

}  // namespace kestrel
