/*
 * Relates topology constraints to trees by comparing the sets of tips below nodes. For a complete
 * tree, hard constraints are matched with interior nodes, which get locks and dates;
 * CheckConstraints can later compare the locks with the tree again. For a tree that is resolved
 * step by step, partial and negative constraints are tested against a single node or a pair to be
 * joined. The definitions are in global tables, and the flags of each tree choose which of them
 * apply.
 */
#include "kestrel/trees/tree_constraints.hpp"

#include <algorithm>
#include <utility>

#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

using Split = std::span<const BitsLong>;

// The taxa that a partial constraint keeps apart.
struct TaxonSets {
  // The spans point into the global tables, so they hold only as long as those aren't changed.
  explicit TaxonSets(int constraint)
      : one(constraints.definedConstraintPruned[constraint]),
        two(constraints.definedConstraintTwoPruned[constraint]) {}

  Split one;
  Split two;
};

bool IsNegative(int constraint) {
  return constraints.definedConstraintsType[constraint] == NEGATIVE_CONSTRAINT;
}

// A single taxon, or in an unrooted tree all but one, are together in every tree: there is nothing
// to avoid. Deleted taxa may leave no more.
bool IsGroup(int constraint, bool isRooted) {
  // A set of four taxa with one outside passes in a rooted tree, 1 > 0, but not in an unrooted
  // one, 1 > 1.
  const int outside = NumBits(constraints.definedConstraintTwoPruned[constraint]);
  return NumBits(constraints.definedConstraintPruned[constraint]) > 1 &&
         outside > (isRooted ? 0 : 1);
}

bool Meets(Split a, Split b) { return !IsSectionEmpty(a, b); }

// Whether the constraint is broken in every tree that has the node.
bool IsViolated(int constraint, Split split, bool isRooted) {
  if (IsNegative(constraint)) {
    return std::ranges::equal(split, ConstraintSplit(constraint, isRooted));
  }
  // Take {1,2} against {3,4}. Node {1,3} breaks it, since 2 can no longer join 1 without 3. Node
  // {1,2,3} doesn't, as 1 and 2 may still be joined inside it. Node {1,3,4} breaks it only in a
  // rooted tree: in an unrooted one, 3 and 4 joined inside it would do.
  const TaxonSets sets(constraint);
  return Meets(split, sets.one) && Meets(split, sets.two) && !IsPartNested(sets.one, split) &&
         (isRooted || !IsPartNested(sets.two, split));
}

// Whether the constraint holds in every tree that has the node.
bool IsSatisfied(int constraint, Split split, bool isRooted) {
  if (IsNegative(constraint)) {
    // Sets that overlap without nesting can't both be nodes of one tree: where {5,6} is a node,
    // the forbidden {4,5} can't be.
    const Split forbidden = ConstraintSplit(constraint, isRooted);
    return Meets(split, forbidden) && !IsPartNested(split, forbidden) &&
           !IsPartNested(forbidden, split);
  }
  // For {1,2} against {3,4}, node {1,2,5} settles it. Node {3,4} does so only in an unrooted tree,
  // where the branch above it separates both sides; a rooted tree could still be (((3,4),1),2).
  const TaxonSets sets(constraint);
  return (IsPartNested(sets.one, split) && !Meets(split, sets.two)) ||
         (!isRooted && IsPartNested(sets.two, split) && !Meets(split, sets.one));
}

// Whether a and b may become children of one node, taking for granted that neither breaks the
// constraint by itself. A negative constraint forbids just the exact union: with {4,5}, {4} can't
// join {5} but can join {6}.
bool MayJoin(int constraint, Split a, Split b, bool isRooted) {
  if (IsNegative(constraint)) {
    return !IsUnionEqThird(a, b, ConstraintSplit(constraint, isRooted));
  }
  const TaxonSets sets(constraint);
  // When a holds a whole side, that side can be kept together inside it, so b doesn't matter. For
  // {1,2} against {3,4}, {1,2} may join {3}, but {1} may not, since 2 would be left outside. The
  // tests below rely on this case being gone.
  if (IsPartNested(sets.one, a) || (!isRooted && IsPartNested(sets.two, a))) return YES;
  if (Meets(a, sets.one)) {
    return !Meets(b, sets.two) || (!isRooted && IsPartNested(sets.two, b));
  }
  if (Meets(a, sets.two)) return !Meets(b, sets.one) || IsPartNested(sets.one, b);
  return YES;
}

std::vector<int> ActiveConstraints(const BinaryTree& tree, bool isHard) {
  std::vector<int> active;
  for (int i = 0; i < static_cast<int>(tree.constraintFlags.size()); ++i) {
    const bool isThisHard = constraints.definedConstraintsType[i] == HARD_CONSTRAINT;
    // A flag can also be kSameAsAnother, hence the comparison with YES. Such a constraint isn't
    // listed, but DatingConstraints can still use its date.
    if (tree.constraintFlags[i] == YES && isThisHard == isHard) active.push_back(i);
  }
  return active;
}

void ReleaseLocks(BinaryTree& tree) {
  tree.nLockedNodes = 0;
  for (TreeNode* node : tree.allDownPass) {
    node->isLocked = NO;
    node->lockId = -1;
  }
  // Tips keep their dates, as only interior nodes are reset.
  for (TreeNode* node : tree.intDownPass) {
    node->isDated = NO;
    node->calib = nullptr;
    node->age = -1.0;
  }
}

// Counts up from the zero that ReleaseLocks sets. The date stays in the global table and the node
// only points to it.
void Lock(BinaryTree& tree, TreeNode& node, int constraint) {
  node.isLocked = YES;
  node.lockId = constraint;
  ++tree.nLockedNodes;
  node.calib = DateOf(tree, constraint);
  node.isDated = node.calib != nullptr;
}

// The active constraints that date the node of a hard one.
std::vector<int> DatingConstraints(const BinaryTree& tree, int constraint) {
  std::vector<int> dating;
  const std::vector<BitSet>& sets = constraints.definedConstraintPruned;
  for (int i = 0; i < static_cast<int>(tree.constraintFlags.size()); ++i) {
    // The result is in order of number, so the constraint's own date isn't preferred: if 1 has the
    // same taxa as the hard constraint 2 and both have dates, 1 comes first.
    const bool isSame = i == constraint ||
                        (tree.constraintFlags[i] == kSameAsAnother && sets[i] == sets[constraint]);
    const bool isDating = constraints.nodeCalibration[i].prior != CALIB_UNCONSTRAINED;
    if (isSame && isDating) dating.push_back(i);
  }
  return dating;
}

int ConstrainedTips(const TreeNode* node) {
  if (node == nullptr) return 0;
  // A locked node counts as one tip, whatever is below it.
  if (node->left == nullptr || node->isLocked) return 1;
  return ConstrainedTips(node->left) + ConstrainedTips(node->right);
}

}  // namespace

void AllocateTreePartitions(BinaryTree& tree) {
  const int words = WordsInBitSet(NumTips(tree));
  // All splits share one block, cut up by memIndex. It must have its full size before the spans
  // are set, since growing it could move it and leave them dangling.
  tree.splitSpace.resize(tree.nodes.size() * words);
  for (TreeNode& node : tree.nodes) {
    node.split = {tree.splitSpace.data() + static_cast<std::size_t>(node.memIndex) * words,
                  static_cast<std::size_t>(words)};
  }
  FillSplits(tree, words, tree.splitSpace);
}

void ResetTreePartitions(BinaryTree& tree) {
  FillSplits(tree, WordsInBitSet(NumTips(tree)), tree.splitSpace);
}

void FreeTreePartitions(BinaryTree& tree) {
  // Swapping with an empty vector gives the memory back, where clear() would keep the capacity.
  // The spans are then emptied as they'd point to freed memory.
  std::vector<BitsLong>().swap(tree.splitSpace);
  for (TreeNode& node : tree.nodes) node.split = {};
}

std::vector<int> HardConstraints(const BinaryTree& tree) { return ActiveConstraints(tree, YES); }

std::vector<int> OtherConstraints(const BinaryTree& tree) {
  std::vector<int> others = ActiveConstraints(tree, NO);
  std::erase_if(others, [&tree](int constraint) {
    return IsNegative(constraint) && !IsGroup(constraint, tree.isRooted);
  });
  return others;
}

Split ConstraintSplit(int constraint, bool isRooted) {
  const BitSet& set = constraints.definedConstraintPruned[constraint];
  // The outgroup is the root of an unrooted tree and so never below a node. With outgroup 1, the
  // set {1,2,3} of seven taxa is found as the node with {4,5,6,7}.
  const bool turnOver = !isRooted && IsBitSet(localTaxa.localOutGroup, set);
  return turnOver ? constraints.definedConstraintTwoPruned[constraint] : set;
}

Status CheckSetConstraints(BinaryTree& tree) {
  if (!tree.hasConstraints) return NO_ERROR;
  // Clearing old locks first lets this be called again after the tree has changed. After an error,
  // the locks set up to then remain.
  ReleaseLocks(tree);
  const TreeSplits splits(tree);
  for (const int i : HardConstraints(tree)) {
    const Split set = ConstraintSplit(i, tree.isRooted);
    // A single taxon is a tip and can't be found among the interior nodes. Turning a set over may
    // leave just one: {1,2,3} of four taxa with outgroup 1 becomes {4}.
    if (NumBits(constraints.definedConstraintPruned[i]) < 2 || NumBits(set) < 2) continue;
    const auto isNode = [&splits, set](const TreeNode* node) {
      return std::ranges::equal(splits.Of(*node), set);
    };
    const auto node = std::ranges::find_if(tree.intDownPass, isNode);
    if (node == tree.intDownPass.end()) {
      return Refuse("Tree breaks constraint '%s'\n", constraints.constraintNames[i].c_str());
    }
    Lock(tree, **node, i);
  }
  return NO_ERROR;
}

Status CheckConstraints(const BinaryTree& tree) {
  if (!tree.hasConstraints) return NO_ERROR;
  const TreeSplits splits(tree);
  for (const int i : HardConstraints(tree)) {
    const auto isLock = [i](const TreeNode* node) { return node->isLocked && node->lockId == i; };
    const auto locks = std::ranges::count_if(tree.allDownPass, isLock);
    if (locks != 1) {
      return Refuse("Tree has %d locks with id %d identifying constraint '%s'\n",
                    static_cast<int>(locks), i, constraints.constraintNames[i].c_str());
    }
    // The count above was exactly 1, so the search can't come back empty.
    const TreeNode* node = *std::ranges::find_if(tree.allDownPass, isLock);
    if (!std::ranges::equal(splits.Of(*node), ConstraintSplit(i, tree.isRooted))) {
      return Refuse("Lock %d is set for the wrong node [this is a bug]\n", i);
    }
  }
  return NO_ERROR;
}

const Calibration* DateOf(const BinaryTree& tree, int constraint) {
  const std::vector<int> dating = DatingConstraints(tree, constraint);
  return dating.empty() ? nullptr : &constraints.nodeCalibration[dating[0]];
}

Status CheckDates(const BinaryTree& tree) {
  for (const int constraint : HardConstraints(tree)) {
    const std::vector<int> dating = DatingConstraints(tree, constraint);
    for (const int other : dating) {
      // Comparing with the first date is enough, as DateOf uses that one. With no dates the loop
      // doesn't run and dating[0] isn't touched.
      const Calibration& date = constraints.nodeCalibration[dating[0]];
      const Calibration& otherDate = constraints.nodeCalibration[other];
      if (date == otherDate) continue;
      return Refuse("Constraints '%s' and '%s' have the same taxa, but the ages %s and %s\n",
                    constraints.constraintNames[dating[0]].c_str(),
                    constraints.constraintNames[other].c_str(), date.name.c_str(),
                    otherDate.name.c_str());
    }
  }
  return NO_ERROR;
}

Status RefuseIncompatible(int hardConstraint, int constraint) {
  const char* name = constraints.constraintNames[constraint].c_str();
  if (hardConstraint < 0) {
    return Refuse("Could not build a constraint tree since no tree satisfies constraint \"%s\"\n",
                  name);
  }
  return Refuse(
      "Could not build a constraint tree since hard constraint \"%s\" and constraint \"%s\" are "
      "incompatible\n",
      constraints.constraintNames[hardConstraint].c_str(), name);
}

void PruneActiveConstraints(Split split, std::vector<int>& list, bool isRooted) {
  for (std::size_t i = 0; i < list.size();) {
    if (IsSatisfied(list[i], split, isRooted)) {
      // The last entry fills the gap and i stays, so that this entry is tested too: when 3 leaves
      // {3,5,8}, the list is {8,5} and 8 is next. The order changes, so positions found earlier no
      // longer hold.
      list[i] = list.back();
      list.pop_back();
    } else {
      ++i;
    }
  }
}

int ViolatedConstraint(Split split, std::span<const int> list, bool isRooted) {
  const auto found = std::ranges::find_if(
      list, [&](int constraint) { return IsViolated(constraint, split, isRooted); });
  return found == list.end() ? -1 : static_cast<int>(found - list.begin());
}

int ConstraintAllowedSet(const PolyNode& node, std::span<PolyNode*> candidates,
                         std::span<const int> list, bool isRooted) {
  int allowed = static_cast<int>(candidates.size());
  for (const int constraint : list) {
    for (int i = 0; i < allowed;) {
      if (MayJoin(constraint, node.split, candidates[i]->split, isRooted)) {
        ++i;
      } else {
        // A refused candidate goes behind the allowed ones, and the one swapped in is tested next
        // at the same i. If B of A, B, C is refused, the order is A, C, B with 2 allowed. Later
        // constraints look only at those left, and the result may be 0.
        std::swap(candidates[i], candidates[--allowed]);
      }
    }
  }
  return allowed;
}

// Starts at the children, so a lock on the node itself doesn't count: for a locked ((1,2),3)
// without locks inside it gives 3, while its ancestors count it as 1.
int NumConstrainedTips(const TreeNode* node) {
  if (node->left == nullptr) return 1;
  return ConstrainedTips(node->left) + ConstrainedTips(node->right);
}

void ColorClusters(TreeNode* node, int& nClusters) {
  if (node == nullptr) return;
  // The root and the node below it get numbers of their own, as does each locked node; other nodes
  // take over their ancestor's, which must therefore be set before the descent. From 0, the root
  // gets 1, the next node 2, and the first locked node 3, along with the unlocked nodes under it.
  const bool belongsAbove = !node->isLocked && node->anc != nullptr && node->anc->anc != nullptr;
  node->x = belongsAbove ? node->anc->x : ++nClusters;
  ColorClusters(node->left, nClusters);
  ColorClusters(node->right, nClusters);
}

}  // namespace kestrel
