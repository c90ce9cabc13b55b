/*
 * Packs a tree into a list of integers, with branch lengths alongside on request, and builds it
 * again from them. Dismantling copies the tree into an array, names its interior branches and
 * gives up its tips from the last to the first; each removal yields the entry that says where the
 * tip sat. Assembly goes the other way: Start joins the first tips, AddTip puts back one tip per
 * entry, and Finish must come last to renew the passes. Both sides have to agree on interior
 * numbers and on LengthAt. An empty span of lengths means topology only.
 */
#include "kestrel/trees/packed_trees.hpp"

#include <algorithm>
#include <array>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/clock_trees.hpp"
#include "kestrel/trees/links.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

// Visits whatever is linked to the node, upwards as well as downwards, so that a walk can start at
// any node and treat the tree as having no direction.
template <class Visit>
void VisitNeighbours(const TreeNode& node, Visit visit) {
  for (const TreeNode* next : {node.left, node.right, node.anc}) {
    if (next != nullptr) visit(*next);
  }
}

template <class Visit>
void VisitNeighbours(const PolyNode& node, Visit visit) {
  for (const PolyNode* child = node.left; child != nullptr; child = child->sib) visit(*child);
  if (node.anc != nullptr) visit(*node.anc);
}

constexpr int kNone = -1;

// Links are places in Dismantling's array and not pointers, so they stay valid when the whole
// object is copied.
struct Branch {       // and the node at its lower end
  int above = kNone;  // place of the next branch towards the top
  // Two slots are enough because a node has at most two neighbours besides the one from which the
  // walk came; nodes with more can't be stored.
  std::array<int, 2> below = {kNone, kNone};
  int index = 0;  // of the node
  // Holds for the whole clade below the branch, and for a tip it is the tip itself.
  int smallestTip = 0;
  int label = 0;  // an interior branch is named for the tip whose addition makes it
  KesFlt length = 0.0;
};

// A copy of a tree that loses its tips, the last one first. An unrooted tree hangs below tip 0,
// which isn't part of it.
class Dismantling {
 public:
  // Everything that lies behind `top` as seen from `above`.
  template <class Node>
  Dismantling(const Node& top, const Node* above, int numTips, bool isRooted) : tips_(numTips) {
    struct Step {
      const Node* node;
      const Node* from;
    };
    std::vector<Step> steps = {{&top, above}};
    branches_.reserve(2 * static_cast<std::size_t>(numTips));
    branches_.push_back(MakeBranch(top, above, kNone));
    // A breadth-first walk: steps[i] and branches_[i] belong to the same node, so both vectors
    // must grow together. The size is read anew in each round because the loop body appends to
    // `steps`.
    for (int i = 0; i < static_cast<int>(steps.size()); ++i) {
      // A copy, since push_back below may move the elements of `steps`.
      const Step step = steps[i];
      int children = 0;
      VisitNeighbours(*step.node, [&](const Node& next) {
        if (&next == step.from) return;
        branches_[i].below[children++] = static_cast<int>(branches_.size());
        branches_.push_back(MakeBranch(next, step.node, i));
        steps.push_back({&next, step.node});
      });
      // A node with nothing beyond it is a tip, even if it is the root of an unrooted binary tree,
      // whose one neighbour is where the walk came from.
      if (children == 0) tips_[step.node->index] = i;
    }
    NameBranches(isRooted ? numTips - 1 : numTips - 2);
  }

  const Branch& Top() const { return branches_[top_]; }
  const Branch& Tip(int tip) const { return branches_[tips_[tip]]; }

  struct Removed {
    Branch tip;
    Branch parent;
    Branch sibling;  // takes the parent's place
  };
  // The tip must have a branch above it. Its sibling is linked to the grandparent, while tip and
  // parent stay in the array without being reachable from the top. Lengths aren't added up: the
  // sibling keeps its own, and the parent's is handed back for the caller to store.
  Removed RemoveTip(int tip) {
    const int at = tips_[tip];
    const int parentAt = branches_[at].above;
    const Branch parent = branches_[parentAt];
    const int siblingAt = parent.below[parent.below[0] == at ? 1 : 0];
    // Copied before the links change, so callers see the three branches as they were.
    const Removed removed = {branches_[at], parent, branches_[siblingAt]};
    branches_[siblingAt].above = parent.above;
    if (parent.above == kNone) {
      top_ = siblingAt;
    } else {
      std::array<int, 2>& below = branches_[parent.above].below;
      below[below[0] == parentAt ? 0 : 1] = siblingAt;
    }
    return removed;
  }

 private:
  // The length of a branch stands at the lower end that it has in the original.
  template <class Node>
  static Branch MakeBranch(const Node& node, const Node* from, int above) {
    // When the walk goes up, the original holds the length at the node it came from, not at the
    // one it reaches.
    const bool isTurned = from != nullptr && from->anc == &node;
    return {above,      {kNone, kNone}, node.index,
            node.index, node.index,     isTurned ? from->length : node.length};
  }

  void NameBranches(int offset) {
    // Runs backwards through the array so that both branches below have their smallest tip before
    // it is needed here.
    for (auto branch = branches_.rbegin(); branch != branches_.rend(); ++branch) {
      if (branch->below[0] == kNone) continue;
      const auto [smaller, larger] = std::minmax(
          {branches_[branch->below[0]].smallestTip, branches_[branch->below[1]].smallestTip});
      branch->smallestTip = smaller;
      // The larger of the two smallest tips is the one whose addition splits this branch. In the
      // rooted tree ((1,(0,4)),(2,3)) the offset is 4, so (0,4) is named 8, (2,3) is 7, the root
      // is 6 and (1,(0,4)) is 5. The order becomes 5, 2, 0.
      branch->label = larger + offset;
    }
  }

  std::vector<Branch> branches_;  // ancestors first
  std::vector<int> tips_;         // their places
  int top_ = 0;
};

Dismantling DismantleUnrooted(const BinaryTree& tree) {
  const auto isTip0 = [](const TreeNode* node) { return node->index == 0; };
  const TreeNode& tip = **std::ranges::find_if(tree.allDownPass, isTip0);
  // Tip 0 may itself be the root, and then the rest of the tree hangs on its left link. It has to
  // be in allDownPass, as the search result is used directly.
  return {tip.anc == nullptr ? *tip.left : *tip.anc, &tip, NumTips(tree), NO};
}

Dismantling DismantleUnrooted(const PolyTree& tree) {
  const auto isTip0 = [](const PolyNode* node) { return node->index == 0; };
  const PolyNode& tip = **std::ranges::find_if(tree.allDownPass, isTip0);
  // In a polytomous tree a tip is never taken as the root here, so it needs an ancestor. Coming in
  // from tip 0 uses up one link of each node on the way, which leaves two at a base with three
  // children.
  return {*tip.anc, &tip, tree.nNodes - tree.nIntNodes, NO};
}

Dismantling DismantleRooted(const BinaryTree& tree) {
  // The root of a rooted binary tree is an extra node above the real base, so the walk starts at
  // its left child.
  return {*tree.root->left, tree.root, NumTips(tree), YES};
}

Dismantling DismantleRooted(const PolyTree& tree) {
  const PolyNode* none = nullptr;
  return {*tree.root, none, tree.nNodes - tree.nIntNodes, YES};
}

// Where lengths stand: that of a tip, and before it that of the branch which its addition makes.
constexpr int LengthAt(int tip, bool isRooted) { return isRooted ? 2 * tip - 1 : 2 * tip - 2; }

void StoreUnrooted(Dismantling tree, std::span<int> order, std::span<KesFlt> brlens) {
  // The last tip is N - 1 and there are N - 3 entries, hence the 2. Going downwards matters: the
  // greatest tip left is alone on its side of its parent, so the parent is just the node that its
  // addition makes.
  for (int tip = static_cast<int>(order.size()) + 2; tip >= 3; --tip) {
    const Dismantling::Removed removed = tree.RemoveTip(tip);
    order[tip - 3] = removed.sibling.label;
    if (brlens.empty()) continue;
    brlens[LengthAt(tip, NO)] = removed.tip.length;
    brlens[LengthAt(tip, NO) - 1] = removed.parent.length;
  }
  if (brlens.empty()) return;
  // Three tips remain, 0 among them; the top branch leads to tip 0 and so carries its length.
  brlens[0] = tree.Top().length;
  brlens[1] = tree.Tip(1).length;
  brlens[2] = tree.Tip(2).length;
}

// Hands on each tip's number and what went with it.
template <class StoreStep>
void StoreRooted(Dismantling& tree, int numTips, std::span<KesFlt> brlens, StoreStep storeStep) {
  for (int tip = numTips - 1; tip >= 2; --tip) {
    const Dismantling::Removed removed = tree.RemoveTip(tip);
    storeStep(tip, removed);
    if (brlens.empty()) continue;
    // The root has no branch; below it, the sibling's is the new one.
    const bool isRoot = removed.parent.above == kNone;
    brlens[LengthAt(tip, YES)] = removed.tip.length;
    brlens[LengthAt(tip, YES) - 1] = isRoot ? removed.sibling.length : removed.parent.length;
  }
  if (brlens.empty()) return;
  brlens[0] = tree.Tip(0).length;
  brlens[1] = tree.Tip(1).length;
}

void StoreRooted(Dismantling tree, std::span<int> order, std::span<KesFlt> brlens) {
  // N - 2 entries give the number of tips back: 3 entries mean 5 tips.
  StoreRooted(tree, static_cast<int>(order.size()) + 2, brlens,
              [order](int tip, const Dismantling::Removed& removed) {
                order[tip - 2] = removed.sibling.label;
              });
}

// A tree that gets its tips back. Nodes are found by their index.
class Assembly {
 public:
  // The nodes are looked up before the links are cleared, and an ancestor of nullptr then marks a
  // node as not in use.
  Assembly(BinaryTree& tree, std::span<const KesFlt> brlens)
      : tree_(tree), nodes_(NodesByIndex(tree)), brlens_(brlens) {
    ClearLinks(tree);
  }

  // The first two tips below a node, and that below the root.
  void Start(int root, int node, int left, int right) {
    tree_.root = nodes_[root];
    tree_.root->left = nodes_[node];
    nodes_[node]->anc = tree_.root;
    Join(*nodes_[node], *nodes_[left], *nodes_[right]);
    if (brlens_.empty()) return;
    tree_.root->length = 0.0;
    // The base of a rooted tree has no branch, whereas in an unrooted one this branch belongs to
    // tip 0. That shifts the lengths of the two tips by one.
    nodes_[node]->length = tree_.isRooted ? 0.0 : brlens_[0];
    nodes_[left]->length = brlens_[tree_.isRooted ? 0 : 1];
    nodes_[right]->length = brlens_[tree_.isRooted ? 1 : 2];
  }

  // NO when there is no such branch, or the new node is in use.
  bool AddTip(int tip, int newNode, int branch) {
    if (!IsNode(newNode) || !IsNode(branch)) return NO;
    // The second test refuses the root, a branch that hasn't been added yet and the tip's own
    // number.
    if (nodes_[newNode]->anc != nullptr || nodes_[branch]->anc == nullptr) return NO;
    InsertTip(*nodes_[newNode], *nodes_[tip], *nodes_[branch]);
    if (brlens_.empty()) return YES;
    const int at = LengthAt(tip, tree_.isRooted);
    nodes_[tip]->length = brlens_[at];
    const bool isRoot = tree_.isRooted && nodes_[newNode]->anc == tree_.root;
    nodes_[newNode]->length = isRoot ? 0.0 : brlens_[at - 1];
    // The old base had length 0 and now hangs below a new one, so the stored length goes to it.
    // Elsewhere the split branch isn't given a new length here.
    if (isRoot) nodes_[branch]->length = brlens_[at - 1];
    return YES;
  }

  void Finish() {
    GetDownPass(tree_);
    if (tree_.isRooted && !brlens_.empty()) SetNodeDepths(tree_);
  }

 private:
  bool IsNode(int index) const { return index >= 0 && index < tree_.nNodes; }

  BinaryTree& tree_;
  std::vector<TreeNode*> nodes_;
  std::span<const KesFlt> brlens_;
};

}  // namespace

void StoreUTopology(const BinaryTree& tree, std::span<int> order) { StoreUTree(tree, order, {}); }

void StoreUTree(const BinaryTree& tree, std::span<int> order, std::span<KesFlt> brlens) {
  StoreUnrooted(DismantleUnrooted(tree), order, brlens);
}

void StoreRTopology(const BinaryTree& tree, std::span<int> order) { StoreRTree(tree, order, {}); }

void StoreRTree(const BinaryTree& tree, std::span<int> order, std::span<KesFlt> brlens) {
  StoreRooted(DismantleRooted(tree), order, brlens);
}

void StoreRTreeWithIndices(const BinaryTree& tree, std::span<int> order, std::span<KesFlt> brlens) {
  // Kept as a named object, because its top is still needed after the tips are gone.
  Dismantling rest = DismantleRooted(tree);
  StoreRooted(rest, NumTips(tree), brlens, [order](int tip, const Dismantling::Removed& removed) {
    // Tip 2 fills entries 1 and 2, tip 3 entries 3 and 4. The tree's own indices replace the
    // computed labels.
    order[2 * tip - 3] = removed.parent.index;
    order[2 * tip - 2] = removed.sibling.index;
  });
  // Only tips 0 and 1 are left, so the top is now the node that joins them.
  order[0] = rest.Top().index;
}

void StoreUPolyTopology(const PolyTree& tree, std::span<int> order) {
  StoreUPolyTree(tree, order, {});
}

void StoreUPolyTree(const PolyTree& tree, std::span<int> order, std::span<KesFlt> brlens) {
  StoreUnrooted(DismantleUnrooted(tree), order, brlens);
}

void StoreRPolyTopology(const PolyTree& tree, std::span<int> order) {
  StoreRPolyTree(tree, order, {});
}

void StoreRPolyTree(const PolyTree& tree, std::span<int> order, std::span<KesFlt> brlens) {
  StoreRooted(DismantleRooted(tree), order, brlens);
}

Status RetrieveUTopology(BinaryTree& tree, std::span<const int> order) {
  return RetrieveUTree(tree, order, {});
}

Status RetrieveUTree(BinaryTree& tree, std::span<const int> order, std::span<const KesFlt> brlens) {
  const int numTips = NumTips(tree);
  Assembly assembly(tree, brlens);
  assembly.Start(0, numTips, 1, 2);
  for (int tip = 3; tip < numTips; ++tip) {
    // By now the tree's old links are gone, so after an ERROR it is only partly built and must not
    // be used as a tree.
    if (!assembly.AddTip(tip, numTips - 2 + tip, order[tip - 3])) return ERROR;
  }
  assembly.Finish();
  // The order refers to the numbers used during assembly, so new ones may be given only after the
  // last tip.
  NumberInteriorNodes(tree, numTips);
  return NO_ERROR;
}

Status RetrieveRTopology(BinaryTree& tree, std::span<const int> order) {
  return RetrieveRTree(tree, order, {});
}

Status RetrieveRTree(BinaryTree& tree, std::span<const int> order, std::span<const KesFlt> brlens) {
  const int numTips = NumTips(tree);
  Assembly assembly(tree, brlens);
  // With N tips the nodes in use are N to 2N - 2, and 2N - 1 is the root above them.
  assembly.Start(2 * numTips - 1, numTips, 0, 1);
  for (int tip = 2; tip < numTips; ++tip) {
    if (!assembly.AddTip(tip, numTips - 1 + tip, order[tip - 2])) return ERROR;
  }
  assembly.Finish();
  NumberInteriorNodes(tree, numTips);
  return NO_ERROR;
}

Status RetrieveRTreeWithIndices(BinaryTree& tree, std::span<const int> order,
                                std::span<const KesFlt> brlens) {
  const int numTips = NumTips(tree);
  const int root = 2 * numTips - 1;
  const auto isInterior = [=](int index) { return index >= numTips && index < root; };
  if (!isInterior(order[0])) return ERROR;
  Assembly assembly(tree, brlens);
  assembly.Start(root, order[0], 0, 1);
  for (int tip = 2; tip < numTips; ++tip) {
    const int newNode = order[2 * tip - 3];
    // AddTip would accept a tip's number for the new node, so the range is checked first. Interior
    // nodes aren't renumbered afterwards, which is the point of this form.
    if (!isInterior(newNode) || !assembly.AddTip(tip, newNode, order[2 * tip - 2])) return ERROR;
  }
  assembly.Finish();
  return NO_ERROR;
}

void AddToTreeList(TreeList& list, const BinaryTree& tree) {
  // A binary tree has N - 2 interior nodes unrooted and N - 1 rooted, so one less is the length of
  // the order in both cases. Lengths aren't kept.
  std::vector<int>& order = list.emplace_back(tree.nIntNodes - 1);
  if (tree.isRooted) {
    StoreRTopology(tree, order);
  } else {
    StoreUTopology(tree, order);
  }
}

Status GetFromTreeList(TreeList& list, BinaryTree& tree) {
  if (list.empty()) return Refuse("Tree list empty\n");
  // The entry leaves the list before it is unpacked, so it is gone even if that fails.
  const std::vector<int> order = std::move(list.front());
  list.pop_front();
  if (tree.isRooted) return RetrieveRTopology(tree, order);
  if (RetrieveUTopology(tree, order) != NO_ERROR) return ERROR;
  // Uses the outgroup set at this moment, not the one in force when the tree was added.
  return MoveCalculationRoot(tree, localTaxa.localOutGroup);
}

void EraseTreeList(TreeList& list) { list.clear(); }

}  // namespace kestrel
