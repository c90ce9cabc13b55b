#include "kestrel/trees/start_trees.hpp"

#include <algorithm>
#include <utility>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/links.hpp"
#include "kestrel/trees/tree_constraints.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

void StartFromNothing(BinaryTree& tree) {
  ClearLinks(tree);
  for (TreeNode& node : tree.nodes) node.index = node.memIndex;
}

void FinishTopology(BinaryTree& tree, TreeNode& root, int numTips) {
  tree.root = &root;
  GetDownPass(tree);
  NumberInteriorNodes(tree, numTips);
}

void Exchange(TreeNode& a, TreeNode& b) {
  std::swap(LinkTo(a), LinkTo(b));
  std::swap(a.anc, b.anc);
}

// Exchanges a child of a random node with the node's sibling. NO when there was nothing to exchange
// or the constraints are against it.
bool PerturbOnce(BinaryTree& tree, const std::vector<int>& constraintList, Seed& seed) {
  TreeNode& node = *tree.intDownPass[RandomIndex(tree.nIntNodes - 1, seed)];
  if (node.isLocked) return NO;
  TreeNode& child = RandomNumber(seed) >= 0.5 ? *node.left : *node.right;
  TreeNode& sibling = Sibling(node);
  Exchange(child, sibling);
  GetDownPass(tree);
  if (constraintList.empty()) return YES;
  // Only this node has other tips than before.
  if (ViolatedConstraint(TreeSplits(tree).Of(node), constraintList, tree.isRooted) < 0) return YES;
  Exchange(child, sibling);
  GetDownPass(tree);
  return NO;
}

}  // namespace

void BuildRandomUTopology(BinaryTree& tree, Seed& seed) {
  const int numTips = tree.nNodes - tree.nIntNodes;
  std::vector<TreeNode>& nodes = tree.nodes;
  StartFromNothing(tree);
  Join(nodes[numTips], nodes[1], nodes[2]);
  nodes[numTips].anc = &nodes[0];
  nodes[0].left = &nodes[numTips];
  for (int tip = 3; tip < numTips; ++tip) {
    // The branches above the tips, but for the root, then those above the interior nodes.
    const int branch = RandomIndex(2 * tip - 3, seed);
    const int node = branch < tip - 1 ? branch + 1 : numTips + branch - (tip - 1);
    InsertTip(nodes[numTips + tip - 2], nodes[tip], nodes[node]);
  }
  FinishTopology(tree, nodes[0], numTips);
}

void BuildRandomRTopology(BinaryTree& tree, Seed& seed) {
  const int numTips = NumTips(tree);
  std::vector<TreeNode>& nodes = tree.nodes;
  StartFromNothing(tree);
  TreeNode& root = nodes[2 * numTips - 1];
  Join(nodes[numTips], nodes[0], nodes[1]);
  nodes[numTips].anc = &root;
  root.left = &nodes[numTips];
  for (int tip = 2; tip < numTips; ++tip) {
    const int branch = RandomIndex(2 * tip - 1, seed);  // the one above the real root included
    const int node = branch < tip ? branch : numTips + branch - tip;
    InsertTip(nodes[numTips + tip - 1], nodes[tip], nodes[node]);
  }
  FinishTopology(tree, root, numTips);
}

Status RandPerturb(BinaryTree& tree, int nPerts, Seed& seed) {
  GetDownPass(tree);
  // The last interior node has no sibling. Where it is the only one, there is one tree only.
  const std::span movable(tree.intDownPass.data(), tree.intDownPass.size() - 1);
  if (movable.empty()) return NO_ERROR;
  if (std::ranges::all_of(movable, &TreeNode::isLocked)) {
    return Refuse("User tree cannot be perturbed because all nodes are locked\n");
  }
  const std::vector<int> constraintList = OtherConstraints(tree);
  constexpr int kMostFailures = 10'000;  // in a row
  int failures = 0;
  for (int done = 0; done < nPerts;) {
    if (!PerturbOnce(tree, constraintList, seed)) {
      if (++failures == kMostFailures) {
        return Refuse("Broke constraints when perturbing tree\n");
      }
      continue;
    }
    failures = 0;
    ++done;
  }
  if (CheckConstraints(tree) != NO_ERROR) {
    return Refuse("Broke constraints when perturbing tree\n");
  }
  return NO_ERROR;
}

}  // namespace kestrel
