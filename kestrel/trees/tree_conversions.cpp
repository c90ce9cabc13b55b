/*
 * Carries links, branch lengths and labels from one tree record to another. The Copy functions
 * take over links and values together, while the Reset functions replace the links or the lengths
 * of a tree that already has its nodes. After new links the down passes are rebuilt, and depths
 * and splits come last because they depend on the result. A rooted binary tree has an extra root
 * above the real one and an unrooted one hangs from a tip, so the root of a polytomous tree has to
 * be translated.
 */
#include "kestrel/trees/tree_conversions.hpp"

#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/clock_trees.hpp"
#include "kestrel/trees/links.hpp"
#include "kestrel/trees/polytomous_edits.hpp"
#include "kestrel/trees/tree_comparison.hpp"
#include "kestrel/trees/tree_constraints.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

// Makes `root` the root above `top`.
void SetRoot(BinaryTree& tree, TreeNode& root, TreeNode& top) {
  // A root has its one child on the left, whether it is a tip or the extra node. The down pass is
  // built from the links, so it has to wait for them.
  root.left = &top;
  root.right = root.anc = nullptr;
  top.anc = &root;
  tree.root = &root;
  GetDownPass(tree);
}

// A node of its own above the real root.
void SetPseudoRoot(BinaryTree& tree, int index, TreeNode& top) {
  TreeNode& root = tree.nodes[index];
  ResetTreeNode(root);
  root.index = index;
  // The extra root stands for no ancestor, so the branch up to it has no length.
  top.length = 0.0;
  SetRoot(tree, root, top);
}

void CopyLinksAndValues(BinaryTree& tree, const PolyTree& poly) {
  for (const PolyNode* from : poly.allDownPass) {
    TreeNode& node = tree.nodes[from->index];
    node.index = from->index;
    node.left = node.right = nullptr;
    if (from->left != nullptr) {
      // Takes the first two children. The base of an unrooted tree has a third, the outgroup,
      // which the caller sets above the others as root.
      Join(node, tree.nodes[from->left->index], tree.nodes[from->left->sib->index]);
    }
    node.age = from->age;
    node.nodeDepth = from->depth;
    node.length = from->length;
  }
}

// Depths that weren't given follow from the branch lengths.
void FinishCopy(BinaryTree& tree) {
  if (tree.isRooted && tree.root->left->nodeDepth == 0.0) SetNodeDepths(tree);
  // Old splits describe the former topology. A tree that has none isn't given them here.
  if (!tree.splitSpace.empty()) ResetTreePartitions(tree);
}

}  // namespace

Status CopyToTreeFromPolyTree(BinaryTree& tree, PolyTree& poly) {
  if (!poly.isRooted && tree.isRooted) {
    return Refuse(
        "Fail to copy trees due to difference in rootedness of source and destination. \n");
  }
  if (!tree.isRooted) {
    // Both steps change `poly`, and it stays changed when a later check refuses it.
    if (poly.isRooted && Deroot(poly) != NO_ERROR) return ERROR;
    if (MovePolyCalculationRoot(poly, localTaxa.localOutGroup) != NO_ERROR) return ERROR;
  }
  // The extra root isn't in `poly`: with four taxa a rooted tree has 8 nodes against 7, an
  // unrooted one 6 against 6. Removing a root changes the count, so the check follows that step.
  // Up to here `tree` is untouched.
  if (poly.nNodes != tree.nNodes - (tree.isRooted ? 1 : 0) || poly.nIntNodes != tree.nIntNodes) {
    return Refuse("Fail to copy trees due to difference in taxa or resolution of the trees\n");
  }

  CopyLinksAndValues(tree, poly);
  for (const PolyNode* from : poly.allDownPass) {
    TreeNode& node = tree.nodes[from->index];
    node.isLocked = from->isLocked;
    node.lockId = from->lockId;
    node.isDated = from->isDated;
    node.calib = from->calib;
    node.label = {};
    if (node.index < localTaxa.numLocalTaxa) node.label = localTaxa.localTaxonNames[node.index];
  }
  TreeNode& top = tree.nodes[poly.root->index];
  if (tree.isRooted) {
    SetPseudoRoot(tree, poly.nNodes, top);
  } else {
    // The move has made the outgroup the third child. As a root it has no branch above it, so its
    // length goes to the node below: an outgroup of length 2 ends with 0, and the top node with 2.
    TreeNode& outgroup = tree.nodes[poly.root->left->sib->sib->index];
    top.length = outgroup.length;
    outgroup.length = 0.0;
    SetRoot(tree, outgroup, top);
  }
  FinishCopy(tree);
  return NO_ERROR;
}

// Nothing checks the fit here: `poly` must be rooted and without polytomies, and `tree` needs a
// place for the extra root after its nodes. Labels come from the current species partition.
void CopyToSpeciesTreeFromPolyTree(BinaryTree& tree, const PolyTree& poly) {
  const std::vector<std::string>& names = taxa.speciesNameSets[taxa.speciespartitionNum].names;
  CopyLinksAndValues(tree, poly);
  for (const PolyNode* from : poly.allDownPass) {
    TreeNode& node = tree.nodes[from->index];
    node.label = {};
    if (node.index < taxa.numSpecies) node.label = names[node.index];
  }
  SetPseudoRoot(tree, poly.nNodes, tree.nodes[poly.root->index]);
  FinishCopy(tree);
}

void CopyToTreeFromTree(BinaryTree& to, const BinaryTree& from) {
  // Looks nodes up by index, so a node lands at the place of its index even if the source keeps it
  // elsewhere. The links have to lead into `to`; a missing one stays null.
  const auto counterpart = [&to](const TreeNode* node) {
    return node == nullptr ? nullptr : &to.nodes[node->index];
  };
  for (const TreeNode* node : from.allDownPass) {
    TreeNode& copy = *counterpart(node);
    CopyTreeNodes(copy, *node);
    copy.left = counterpart(node->left);
    copy.right = counterpart(node->right);
    copy.anc = counterpart(node->anc);
  }
  to.root = counterpart(from.root);
  GetDownPass(to);
  to.name = from.name;
  to.nNodes = from.nNodes;
  to.nIntNodes = from.nIntNodes;
  to.isRooted = from.isRooted;
  to.isClock = from.isClock;
  to.isCalibrated = from.isCalibrated;
  to.divisions = from.divisions;
  to.hasConstraints = from.hasConstraints;
  to.nActiveConstraints = from.nActiveConstraints;
  to.constraintFlags = from.constraintFlags;
  to.nLockedNodes = from.nLockedNodes;
  // The source's splits are laid out by where its own nodes lie, so `to` gets new ones instead of
  // a copy.
  if (!from.splitSpace.empty()) AllocateTreePartitions(to);
}

void ResetTopologyFromTree(BinaryTree& to, const BinaryTree& from) {
  to.isRooted = from.isRooted;
  to.nNodes = from.nNodes;
  to.nIntNodes = from.nIntNodes;
  // Nodes of `to` needn't lie at the place of their index either. Their lengths stay with them,
  // whatever they are joined to.
  const std::vector<TreeNode*> nodes = NodesByIndex(to);
  ClearLinks(to);
  for (const TreeNode* node : from.intDownPass) {
    Join(*nodes[node->index], *nodes[node->left->index], *nodes[node->right->index]);
  }
  SetRoot(to, *nodes[from.root->index], *nodes[from.root->left->index]);
}

Status ResetTopologyFromPolyTree(BinaryTree& tree, const PolyTree& poly) {
  if (tree.isRooted != poly.isRooted) return ERROR;
  if (poly.nIntNodes != tree.nIntNodes) return ERROR;
  const std::vector<TreeNode*> nodes = NodesByIndex(tree);
  // The extra root's index follows those in `poly`, 7 with four taxa; an unrooted tree hangs from
  // the outgroup tip instead.
  const int rootIndex = tree.isRooted ? poly.nNodes : localTaxa.localOutGroup;
  // The children left for the top node once the outgroup is set aside. There must be two, and this
  // is known before a link is cleared, so an ERROR leaves the tree as it was.
  std::vector<TreeNode*> basal;
  for (const PolyNode* child = poly.root->left; child != nullptr; child = child->sib) {
    if (tree.isRooted || child->index != rootIndex) basal.push_back(nodes[child->index]);
  }
  if (basal.size() != 2) return ERROR;  // the outgroup isn't among the root's children

  ClearLinks(tree);
  for (const PolyNode* node : poly.intDownPass) {
    // The first two children of the base may include the outgroup, so it is joined from `basal`
    // instead: with outgroup 3, (3,(2,4),1) becomes ((2,4),1,3).
    if (node == poly.root) continue;
    Join(*nodes[node->index], *nodes[node->left->index], *nodes[node->left->sib->index]);
  }
  TreeNode& top = *nodes[poly.root->index];
  Join(top, *basal[0], *basal[1]);
  SetRoot(tree, *nodes[rootIndex], top);
  return NO_ERROR;
}

Status ResetBrlensFromTree(BinaryTree& to, const BinaryTree& from) {
  if (!AreTopologiesSame(to, from)) return ERROR;
  // One tip serves both trees, so a branch has the same split even if `from` hangs from another
  // tip. The -1 names none, as the sides of a rooted tree are fixed. Equal topologies ensure that
  // at() below finds the split.
  const int rootTip = to.isRooted ? -1 : to.root->index;
  const Branches branches = FindBranches(from, rootTip);
  for (const auto& [split, node] : FindBranches(to, rootTip)) {
    to.nodes[node->memIndex].length = branches.at(split)->length;
  }
  if (to.isRooted) SetNodeDepths(to);
  return NO_ERROR;
}

// Needs a name for each tip index. A refusal comes in the middle of the pass, when some labels
// have already been replaced.
Status LabelTree(BinaryTree& tree, std::span<const std::string_view> names) {
  const int numTaxa = NumTips(tree);
  std::vector<bool> used(numTaxa);
  for (TreeNode* node : tree.allDownPass) {
    node->label = {};
    // The extra root has no right child and would pass for a tip with an index out of range.
    if (tree.isRooted && node == tree.root) continue;
    const bool isTaxon = node->index >= 0 && node->index < numTaxa;
    if (node->right != nullptr) {
      if (isTaxon) return Refuse("Terminal taxon index set for interior node\n");
      continue;
    }
    // The range is tested first, because `used` has no place for other indices. There are as many
    // places as tips, so without repeats every tip index occurs.
    if (!isTaxon || used[node->index]) {
      return Refuse("Taxon node index repeated or out of range\n");
    }
    used[node->index] = true;
    node->label = names[node->index];
  }
  return NO_ERROR;
}

}  // namespace kestrel
