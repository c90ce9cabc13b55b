/*
 * Turns the hard constraints into a tree whose nodes may have many children. It starts from a star
 * and refines it: AddConstraint compares the size of a constraint's split with the whole tree,
 * then locks the root, has AddClade insert a node, or switches the constraint off with a warning.
 * The `split` bits of the nodes carry the state from one constraint to the next, so they are freed
 * after the last one. Splits that overlap without nesting end the build with ERROR.
 */
#include "kestrel/trees/constraint_tree.hpp"

#include <algorithm>
#include <utility>
#include <vector>

#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/polytomous_edits.hpp"
#include "kestrel/trees/polytomous_tree.hpp"
#include "kestrel/trees/tree_constraints.hpp"

namespace kestrel {
namespace {

// All tips hang at the root, the outgroup last.
void MakeStarTree(PolyTree& poly, std::span<const std::string_view> names) {
  const int numTips = static_cast<int>(names.size());
  ResetPolyTree(poly);
  for (PolyNode& node : poly.nodes) node.index = node.memIndex;
  // Swaps indices, not nodes: with 6 tips and outgroup 2, the slots 0 to 5 hold the taxa 0, 1, 5,
  // 3, 4, 2.
  std::swap(poly.nodes[localTaxa.localOutGroup].index, poly.nodes[numTips - 1].index);
  poly.root = &poly.nodes[numTips];
  poly.root->left = &poly.nodes[0];
  for (int i = 0; i < numTips; ++i) {
    PolyNode& tip = poly.nodes[i];
    tip.anc = poly.root;
    tip.sib = i + 1 < numTips ? &poly.nodes[i + 1] : nullptr;
    tip.label = names[tip.index];
  }
  poly.nNodes = numTips + 1;
  poly.nIntNodes = 1;
  GetPolyDownPass(poly);
  AllocatePolyTreePartitions(poly);
}

enum class LockResult { kLocked, kDuplicate, kIncompatible };

LockResult LockNode(PolyNode& node, int constraint) {
  if (node.isLocked) return LockResult::kDuplicate;
  node.isLocked = YES;
  node.lockId = constraint;
  return LockResult::kLocked;
}

// Puts a node with this split into the tree. `conflict` becomes the constraint in its way.
LockResult AddClade(PolyTree& poly, std::span<const BitsLong> split, int constraint,
                    int& conflict) {
  const int first = FirstTaxonInPartition(split);
  // From a tip of the split, climbs to the largest node that still lies inside it. The root ends
  // the climb at the latest, since AddConstraint handles splits as large as the whole tree itself.
  PolyNode* below = *std::ranges::find(poly.allDownPass, first, &PolyNode::index);
  while (IsPartNested(below->anc->split, split)) below = below->anc;
  if (std::ranges::equal(below->split, split)) return LockResult::kDuplicate;

  PolyNode& above = *below->anc;
  conflict = above.lockId;
  // `above` shares the first taxon and also reaches outside the split, so the two overlap unless
  // the split lies inside it. With {1,2,3} in the tree, {1,4} is refused here.
  if (!IsPartNested(split, above.split)) return LockResult::kIncompatible;
  // The children are sorted before a link changes: the loop follows `sib`, which setChildren
  // overwrites, and a refusal has to leave the tree as it was.
  std::vector<PolyNode*> inside;
  std::vector<PolyNode*> outside;
  for (PolyNode* child = above.left; child != nullptr; child = child->sib) {
    conflict = child->lockId;
    if (!IsPartCompatible(child->split, split)) return LockResult::kIncompatible;
    (IsPartNested(child->split, split) ? inside : outside).push_back(child);
  }

  PolyNode& clade = poly.nodes[poly.nNodes++];
  ++poly.nIntNodes;
  // AddClade compares later constraints with these bits, so the new node needs its own copy.
  std::ranges::copy(split, clade.split.begin());
  outside.insert(outside.begin(), &clade);
  const auto setChildren = [](PolyNode& node, const std::vector<PolyNode*>& children) {
    PolyNode** link = &node.left;
    for (PolyNode* child : children) {
      child->anc = &node;
      *link = child;
      link = &child->sib;
    }
    *link = nullptr;
  };
  setChildren(clade, inside);
  setChildren(above, outside);
  GetPolyDownPass(poly);
  return LockNode(clade, constraint);
}

void SwitchOff(BinaryTree& tree, int constraint, const char* reason, const char* consequence,
               int flag = NO) {
  PrintMessage("WARNING: Constraint '%s' %s\n", constraints.constraintNames[constraint].c_str(),
               reason);
  PrintMessage("         %s\n", consequence);
  tree.constraintFlags[constraint] = flag;
}

Status AddConstraint(BinaryTree& tree, PolyTree& poly, int constraint) {
  const std::span<const BitsLong> split = ConstraintSplit(constraint, poly.isRooted);
  const int size = NumBits(split);
  if (size == 0) {
    SwitchOff(tree, constraint, "refers only to deleted taxa", "and will be disregarded");
    return NO_ERROR;
  }
  // In an unrooted tree the split is the side without the outgroup. A constraint on the outgroup
  // alone then has a large split, and its single tip shows in the pruned set.
  if (size == 1 || NumBits(constraints.definedConstraintPruned[constraint]) == 1) {
    SwitchOff(tree, constraint, "refers to a single tip and", "will be disregarded");
    return NO_ERROR;
  }
  int conflict = -1;
  const int wholeTree = localTaxa.numLocalTaxa - (poly.isRooted ? 0 : 1);
  const LockResult result = size >= wholeTree ? LockNode(*poly.root, constraint)
                                              : AddClade(poly, split, constraint, conflict);
  if (result == LockResult::kIncompatible) return RefuseIncompatible(conflict, constraint);
  if (result == LockResult::kDuplicate) {
    SwitchOff(tree, constraint, "is a duplicate of another constraint", "and will be ignored",
              kSameAsAnother);
  }
  return NO_ERROR;
}

}  // namespace

Status BuildConstraintTree(BinaryTree& tree, PolyTree& poly,
                           std::span<const std::string_view> names) {
  MakeStarTree(poly, names);
  poly.isRooted = tree.isRooted;
  for (const int constraint : HardConstraints(tree)) {
    if (AddConstraint(tree, poly, constraint) != NO_ERROR) return ERROR;
  }
  // Asks for the constraints again, because the loop may have switched some off and those lock no
  // node.
  tree.nLockedNodes = static_cast<int>(HardConstraints(tree).size());
  FreePolyTreePartitions(poly);
  ResetIntNodeIndices(poly);
  return NO_ERROR;
}

}  // namespace kestrel
