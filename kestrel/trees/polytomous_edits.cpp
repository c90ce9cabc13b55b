/*
 * Edits polytomous trees in place: prunes tips, renumbers nodes, sorts children and moves or
 * removes the root. The small helpers change only links and counts, so after a change of shape or
 * child order the public functions call GetPolyDownPass to renew the passes. Until then
 * allDownPass still describes the old tree. Renumbering goes through Renumber, which keeps relaxed
 * branch data with its node.
 */
#include "kestrel/trees/polytomous_edits.hpp"

#include <algorithm>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/polytomous_tree.hpp"

namespace kestrel {
namespace {

// The place of the tip's name, -1 for none. It is the tip's number or, when taxa are missing from
// the tree, not far above it.
int PlaceOf(const PolyNode& tip, std::span<const std::string> names) {
  const int count = static_cast<int>(names.size());
  // Starts at the tip's own number and wraps round, so with 5 names tip 3 tries 3, 4, 0, 1, 2.
  // Without names the loop doesn't run, which also avoids a division by zero.
  for (int i = 0; i < count; ++i) {
    const int place = (tip.index + i) % count;
    if (StrCmpCaseInsensitive(names[place], tip.label) == 0) return place;
  }
  return -1;
}

int CountChildren(const PolyNode& node) {
  int count = 0;
  for (const PolyNode* child = node.left; child != nullptr; child = child->sib) ++count;
  return count;
}

// The link that leads to the node: from its ancestor, or from the sibling before it.
PolyNode*& LinkTo(const PolyNode& node) {
  // The node needs an ancestor that has it among its children, as the search has no other end.
  // Returning the link itself spares callers a special case for the first child.
  PolyNode** link = &node.anc->left;
  while (*link != &node) link = &(*link)->sib;
  return *link;
}

void Unlink(PolyNode& node) {
  // Must come before the ancestor is cleared, since LinkTo starts from there. What hangs below the
  // node stays attached.
  LinkTo(node) = node.sib;
  node.sib = node.anc = nullptr;
}

void AppendChild(PolyNode& parent, PolyNode& child) {
  // The child must already be out of its former sibling list, because only its own links are
  // overwritten here.
  PolyNode** link = &parent.left;
  while (*link != nullptr) link = &(*link)->sib;
  *link = &child;
  child.anc = &parent;
  child.sib = nullptr;
}

void MakeRoot(PolyTree& tree, PolyNode& node) {
  node.anc = node.sib = nullptr;
  // Whoever still needs the old length has to read it before this call.
  node.length = 0.0;
  tree.root = &node;
}

// One child of a root with two becomes the root, and the other one its last child.
void JoinBasalBranches(PolyTree& tree) {
  PolyNode* newRoot = tree.root->left;
  PolyNode* other = newRoot->sib;
  // The new root has to be an interior node, so a tip trades places with its sibling. From
  // (A:1,(B,C):2) comes (B,C,A:3).
  if (newRoot->left == nullptr) std::swap(newRoot, other);
  other->length += newRoot->length;
  MakeRoot(tree, *newRoot);
  AppendChild(*newRoot, *other);
  --tree.nNodes;
  --tree.nIntNodes;
}

// The only child takes the node's place; the two branches become one.
void ReplaceByOnlyChild(PolyTree& tree, PolyNode& node) {
  PolyNode& child = *node.left;
  if (node.anc == nullptr) {
    MakeRoot(tree, child);
  } else {
    // Called while the two branches still have their separate lengths.
    AppendRelaxedBranch(node, child, tree);
    child.length += node.length;
    child.anc = node.anc;
    child.sib = node.sib;
    // The ancestor's list still holds the node at this point, which is how LinkTo finds the place
    // for the child.
    LinkTo(node) = &child;
  }
  --tree.nNodes;
  --tree.nIntNodes;
}

void RemoveTip(PolyTree& tree, PolyNode& tip) {
  PolyNode& parent = *tip.anc;
  Unlink(tip);
  // Interior nodes aren't touched yet, so the number of tips, nNodes - nIntNodes, falls by one.
  --tree.nNodes;
  const int left = CountChildren(parent);
  if (left == 1) ReplaceByOnlyChild(tree, parent);
  // An unrooted tree keeps at least three branches at its base. Without A, (A,B,(C,D)) becomes
  // (C,D,B).
  if (left == 2 && parent.anc == nullptr && !tree.isRooted) JoinBasalBranches(tree);
}

// Gives the nodes the numbers from `first` on; whoever had a number gets the one that is free now.
void Renumber(PolyTree& tree, const std::vector<PolyNode*>& nodes, int first) {
  // Indices must be distinct and below the size of the storage. A slot stays nullptr when no node
  // in the tree has that number.
  std::vector<PolyNode*> holders(tree.nodes.size(), nullptr);
  for (PolyNode* node : tree.allDownPass) holders[node->index] = node;
  int number = first;
  for (PolyNode* node : nodes) {
    const int old = node->index;
    if (old != number) {
      // Relaxed branch data is found by index, so it has to trade places along with the numbers.
      // For nodes numbered 2, 0, 1 the first takes 0 and the second gets 2; then the second takes
      // 1 and the third gets 2. Numbers already given out aren't disturbed, as later ones are
      // higher.
      SwapRelaxedBranchInfo(old, number, tree);
      std::swap(holders[old], holders[number]);
      if (holders[old] != nullptr) holders[old]->index = old;
      node->index = number;
    }
    ++number;
  }
}

}  // namespace

Status PrunePolyTree(PolyTree& tree) {
  if (std::ranges::none_of(taxa.taxaInfo, &TaxaInfo::isDeleted)) return NO_ERROR;
  const auto isDeleted = [](const PolyNode* node) {
    if (node->left != nullptr) return false;
    const int taxon = PlaceOf(*node, taxa.taxaNames);
    // A tip whose label isn't among the taxa is kept.
    return taxon >= 0 && taxa.taxaInfo[taxon].isDeleted;
  };
  std::vector<PolyNode*> deleted;
  std::ranges::copy_if(tree.allDownPass, std::back_inserter(deleted), isDeleted);
  if (deleted.empty()) return NO_ERROR;

  const int numTips = tree.nNodes - tree.nIntNodes;
  // Tested before the first removal, so a refusal leaves the tree as it was. Of five tips two may
  // go, but not three.
  if (numTips - static_cast<int>(deleted.size()) < 3) {
    return Refuse("Pruned tree has less than three taxa in it\n");
  }
  for (PolyNode* tip : deleted) RemoveTip(tree, *tip);
  // The remaining nodes keep their indices, so there can be gaps in the numbering afterwards.
  GetPolyDownPass(tree);
  return NO_ERROR;
}

void ResetTipIndices(PolyTree& tree) { ResetTipIndices(tree, taxa.taxaNames); }

void ResetTipIndices(PolyTree& tree, std::span<const std::string> names) {
  std::vector<std::pair<int, PolyNode*>> tips;
  for (PolyNode* node : tree.allDownPass) {
    if (node->left != nullptr) continue;
    const int place = PlaceOf(*node, names);
    // Tips without a matching name are sorted behind all others: with 10 names, such a tip with
    // index 2 counts as 12. Tips at places 0, 2 and 5 end up as 0, 1 and 2.
    tips.emplace_back(place < 0 ? static_cast<int>(names.size()) + node->index : place, node);
  }
  std::ranges::sort(tips, {}, &std::pair<int, PolyNode*>::first);
  std::vector<PolyNode*> nodes;
  for (const auto& [position, node] : tips) nodes.push_back(node);
  Renumber(tree, nodes, 0);
}

const PolyNode* FindForeignTip(const PolyTree& tree, std::span<const std::string> names) {
  const auto found = std::ranges::find_if(tree.allDownPass, [names](const PolyNode* node) {
    return node->left == nullptr && PlaceOf(*node, names) < 0;
  });
  return found == tree.allDownPass.end() ? nullptr : *found;
}

void ResetIntNodeIndices(PolyTree& tree) {
  // Expects the tips to hold the numbers below this already; otherwise some of them would be given
  // others in exchange.
  Renumber(tree, tree.intDownPass, tree.nNodes - tree.nIntNodes);
}

void OrderTips(PolyTree& tree) {
  for (PolyNode* node : tree.allDownPass) {
    const bool isOutgroup = !tree.isRooted && node->index == localTaxa.localOutGroup;
    // The outgroup gets -1 so that it sorts before every other tip, and so does each clade that
    // contains it.
    if (node->left == nullptr) node->x = isOutgroup ? -1 : node->index;
    if (node->anc == nullptr) continue;
    // The first child overwrites a stale x in its ancestor and later ones can only lower it, so x
    // ends up as the smallest in the clade. This needs a pass that goes through children in
    // sibling order, before their ancestor.
    if (node == node->anc->left || node->x < node->anc->x) node->anc->x = node->x;
  }
  std::vector<PolyNode*> children;
  for (PolyNode* node : tree.intDownPass) {
    // The root's own children keep the order they have.
    if (node->anc == nullptr) continue;
    children.clear();
    for (PolyNode* child = node->left; child != nullptr; child = child->sib) {
      children.push_back(child);
    }
    std::ranges::sort(children, {}, &PolyNode::x);
    node->left = nullptr;
    // Putting them in front from the last to the first leaves them ascending: 4, 1, 3 becomes 1,
    // 3, 4.
    for (auto child = children.rbegin(); child != children.rend(); ++child) {
      (*child)->sib = node->left;
      node->left = *child;
    }
  }
  GetPolyDownPass(tree);
}

Status MovePolyCalculationRoot(PolyTree& tree, int outgroup) {
  const int basalBranches = CountChildren(*tree.root);
  if (basalBranches == 2) return NO_ERROR;  // a rooted tree
  if (outgroup < 0 || outgroup >= tree.nNodes - tree.nIntNodes) {
    return Refuse("Outgroup index is out of range\n");
  }
  const auto found = std::ranges::find(tree.allDownPass, outgroup, &PolyNode::index);
  if (found == tree.allDownPass.end()) return Refuse("Outgroup index is out of range\n");
  PolyNode* tip = *found;
  if (tip->left != nullptr) return Refuse("Outgroup index set for internal node\n");

  std::vector<PolyNode*> path;  // from the outgroup's ancestor to the root
  for (PolyNode* node = tip->anc; node != nullptr; node = node->anc) path.push_back(node);
  // Starts after the old root and moves the root one node at a time towards the outgroup, turning
  // one branch round in each step. If the outgroup hangs on the root already, nothing is turned.
  for (auto next = path.rbegin() + 1; next != path.rend(); ++next) {
    PolyNode& oldRoot = *tree.root;
    PolyNode& newRoot = **next;
    Unlink(newRoot);
    // The branch between the two keeps its length but now has the old root at its lower end.
    // MakeRoot would set it to zero, so it is read first.
    oldRoot.length = newRoot.length;
    MakeRoot(tree, newRoot);
    AppendChild(newRoot, oldRoot);
  }
  Unlink(*tip);
  // Makes the outgroup the last child of the root.
  AppendChild(*tree.root, *tip);
  GetPolyDownPass(tree);
  return NO_ERROR;
}

Status Deroot(PolyTree& tree) {
  // Two interior nodes are needed, since one is dropped and the other becomes the new base. On
  // ERROR nothing has changed.
  if (CountChildren(*tree.root) != 2 || tree.nIntNodes < 2) return ERROR;
  // The number of the node that goes must be the last one.
  const std::vector<PolyNode*> removed = {tree.root};
  // In a rooted tree of 5 tips the root gets 8; once it is gone, the other nodes fill 0 to 7
  // without a gap.
  Renumber(tree, removed, tree.nNodes - 1);
  JoinBasalBranches(tree);
  tree.isRooted = NO;
  GetPolyDownPass(tree);
  return NO_ERROR;
}

}  // namespace kestrel
