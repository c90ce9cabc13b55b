/*
 * Allocates trees, keeps their traversal order and moves their root. Nodes lie in one vector per
 * tree, while links and down passes are pointers into it. GetDownPass turns the links into lists
 * with children first, and the functions for branches and for moving the root read these lists, so
 * it must run after each change of links. Marking and counting levels follow the links directly.
 */
#include "kestrel/trees/binary_tree.hpp"

#include <algorithm>

#include "kestrel/base/printing.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

// The vector gets its final size here, because resizing it later could leave the links and down
// passes dangling. memIndex is the position in it.
TreePtr TreeWithNodes(int numTaxa, int memnodes) {
  auto tree = std::make_unique<BinaryTree>();
  tree->nodes.resize(memnodes);
  for (int i = 0; i < memnodes; ++i) tree->nodes[i].memIndex = tree->nodes[i].index = i;
  tree->allDownPass.reserve(memnodes);
  tree->intDownPass.reserve(numTaxa);
  return tree;
}

void MarkAll(TreeNode* node, bool marked) {
  for (TreeNode* p = FirstBelow(node); p != nullptr; p = NextBelow(p, node)) p->marked = marked;
}

}  // namespace

TreePtr AllocateTree(int numTaxa) { return TreeWithNodes(numTaxa, 2 * numTaxa); }

// A rooted tree has an extra node above its real root: 3 taxa take 3 tips, 2 interior nodes and
// that one, 6 in all. In an unrooted tree a tip serves as root, so 4 taxa also take 6 nodes, 2 of
// them interior.
TreePtr AllocateFixedTree(int numTaxa, bool isRooted) {
  const int nNodes = isRooted ? 2 * numTaxa : 2 * numTaxa - 2;
  TreePtr tree = TreeWithNodes(numTaxa, nNodes);
  tree->nNodes = nNodes;
  tree->nIntNodes = isRooted ? numTaxa - 1 : numTaxa - 2;
  tree->isRooted = isRooted;
  return tree;
}

void FreeTree(TreePtr& tree) { tree.reset(); }

void GetDownPass(BinaryTree& tree) {
  tree.allDownPass.clear();
  tree.intDownPass.clear();
  for (TreeNode* p = FirstBelow(tree.root); p != nullptr; p = NextBelow(p, tree.root)) {
    tree.allDownPass.push_back(p);
    // The root has only a left child, so it stays out of the interior nodes, as tips do.
    if (p->right != nullptr) tree.intDownPass.push_back(p);
  }
}

void CopyTreeNodes(TreeNode& to, const TreeNode& from) {
  const TreeNode old = to;
  to = from;
  to.left = old.left;
  to.right = old.right;
  to.anc = old.anc;
  to.memIndex = old.memIndex;
  // The assignment made split refer to the words of the other node. It must point to its own again
  // before the bits are copied; with unequal sizes the old bits stay.
  to.split = old.split;
  if (to.split.size() == from.split.size()) std::ranges::copy(from.split, to.split.begin());
}

// Unlike CopyTreeNodes, this keeps neither index nor split.
void ResetTreeNode(TreeNode& node) {
  const TreeNode old = node;
  node = {};
  node.left = old.left;
  node.right = old.right;
  node.anc = old.anc;
  node.memIndex = old.memIndex;
}

Status MoveCalculationRoot(BinaryTree& tree, int tipIndex) {
  const auto isTip = [tipIndex](const TreeNode* node) {
    return node->index == tipIndex && node->right == nullptr;
  };
  const auto found = std::ranges::find_if(tree.allDownPass, isTip);
  // Refuses before any link changes, so the tree stays as it was.
  if (tree.isRooted || found == tree.allDownPass.end()) {
    return Refuse("Problem moving calculation root\n");
  }
  TreeNode* tip = *found;
  if (tip == tree.root) return NO_ERROR;

  // Turns the links between the tip and the old root round. Each branch keeps its length, which
  // moves to the node at its other end.
  TreeNode* below = tip;
  KesFlt length = tip->length;
  for (TreeNode* node = tip->anc; node != nullptr;) {
    // Must be read before anc is turned round, or the way to the old root is lost.
    TreeNode* above = node->anc;
    (node->left == below ? node->left : node->right) = above;
    node->anc = below;
    // With lengths 3, 23, 123 and 5 from the tip up to the old root, whose own is 0, the nodes
    // above the tip get 3, 23, 123 and 5 in turn.
    std::swap(node->length, length);
    below = node;
    node = above;
  }
  // The loop leaves the tip alone, so anc is still its old neighbour, now its only child.
  tip->left = tip->anc;
  tip->anc = nullptr;
  tip->length = 0.0;
  tree.root = tip;
  GetDownPass(tree);
  return NO_ERROR;
}

// Nodes without a branch come last in the pass: the root, and just before it the real root of a
// rooted tree. The pass must be filled, and the span is void once the pass is rebuilt.
std::span<TreeNode* const> NodesWithBranch(const BinaryTree& tree) {
  return std::span(tree.allDownPass).first(tree.allDownPass.size() - (tree.isRooted ? 2 : 1));
}

KesFlt TreeLen(const BinaryTree& tree) {
  KesFlt sum = 0.0;
  for (const TreeNode* node : NodesWithBranch(tree)) sum += node->length;
  return sum;
}

void InitBrlens(BinaryTree& tree, KesFlt length) {
  // In an unrooted tree the loop then gives root->left its length after all.
  tree.root->length = tree.root->left->length = 0.0;
  for (TreeNode* node : NodesWithBranch(tree)) node->length = length;
}

int Dex(const TreeNode* node) { return node == nullptr ? -1 : node->index; }

void Mark(TreeNode* node) { MarkAll(node, YES); }

void Unmark(TreeNode* node) { MarkAll(node, NO); }

// Counting a missing child as -1 brings a tip to 1 + -1 = 0.
int NrSubTreeLevels(const TreeNode* node) {
  if (node == nullptr) return -1;
  return 1 + std::max(NrSubTreeLevels(node->left), NrSubTreeLevels(node->right));
}

}  // namespace kestrel
