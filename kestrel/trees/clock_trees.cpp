/*
 * Converts between branch lengths, node depths and ages of clock trees, and checks trees against
 * the clock and their calibrations. A depth is the distance back from the present in units of
 * branch length, and an age is a depth divided by the clock rate. SetNodeDepths goes from lengths
 * to depths and SetClockBrlens goes back, so after a change to one the matching function must run
 * before the other is read. Ages are derived from depths, which must be current first. The last
 * four functions share one recursive walk that stops at dated nodes and tips.
 */
#include "kestrel/trees/clock_trees.hpp"

#include <algorithm>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

// The real root and the node above it have none.
bool HasBranch(const TreeNode& node) { return node.anc != nullptr && node.anc->anc != nullptr; }

bool HasTree(const Param& param) {
  return param.paramType == PARAM_TOPOLOGY || param.paramType == PARAM_BRLENS ||
         param.paramType == PARAM_SPECIESTREE;
}

// Asks the first division only, so the tree must have one. On null, SetDatedNodeAges takes a rate
// of 1 and SetTreeNodeAges leaves the ages alone.
const Param* ClockRateOf(const BinaryTree& tree) {
  return modelSettings[tree.divisions[0]].clockRateParam;
}

// Calls `visit` with each node of the dated subtree, descendants first. `isTerminal` tells it that
// the subtree ends there.
template <class Node, class Visit>
void VisitDatedSubtree(Node* node, Visit visit) {
  // The start node isn't visited, and only children are tested for a date, so a dated start node
  // doesn't end the walk. `visit` is copied at each level and must keep its state by reference, as
  // the lambdas below do.
  for (Node* child : {node->left, node->right}) {
    if (child == nullptr) continue;
    const bool isTerminal = child->isDated || child->left == nullptr;
    if (!isTerminal) VisitDatedSubtree(child, visit);
    visit(child, isTerminal);
  }
}

}  // namespace

Status InitClockBrlens(BinaryTree& tree) {
  if (!tree.isRooted) return Refuse("Tree is unrooted\n");
  for (TreeNode* node : tree.allDownPass) {
    // x holds the level: 0 at a tip, else one more than the higher child. In (((1,2),3),4) the
    // interior nodes get 1, 2 and 3, hence the depths 1/3, 2/3 and 1.
    node->x = node->right == nullptr ? 0 : 1 + std::max(node->left->x, node->right->x);
  }
  const int rootLevel = tree.root->left->x;
  for (TreeNode* node : tree.allDownPass) {
    node->nodeDepth = static_cast<KesFlt>(node->x) / rootLevel;
  }
  SetClockBrlens(tree);
  return NO_ERROR;
}

void SetNodeDepths(BinaryTree& tree) {
  // Children come before parents here, so each node gets its longest path down to a tip. Even
  // dated tips count as 0, since their depth follows from the root's.
  for (TreeNode* node : tree.intDownPass) {
    node->nodeDepth = 0.0;
    for (const TreeNode* child : {node->left, node->right}) {
      const KesFlt childDepth = child->right == nullptr ? 0.0 : child->nodeDepth;
      node->nodeDepth = std::max(node->nodeDepth, childDepth + child->length);
    }
  }
  // The root's depth is right now. Tips lie in the present, unless they are dated.
  for (auto p = tree.allDownPass.rbegin(); p != tree.allDownPass.rend(); ++p) {
    TreeNode& node = **p;
    if (!HasBranch(node)) continue;
    const bool isPresent = node.right == nullptr && node.calib == nullptr;
    // Ancestors are final before they are used, as this pass starts at the root. With a root depth
    // of 2, a branch of 1 leads to depth 1, and a calibrated tip 0.5 further on gets 0.5.
    node.nodeDepth = isPresent ? 0.0 : node.anc->nodeDepth - node.length;
  }
}

void SetClockBrlens(BinaryTree& tree) {
  for (TreeNode* node : tree.allDownPass) {
    node->length = HasBranch(*node) ? node->anc->nodeDepth - node->nodeDepth : 0.0;
  }
}

Status ResetRootHeight(BinaryTree& tree, KesFlt height) {
  if (!tree.isClock) return ERROR;
  // The factor must rest on the current lengths, so old depths are replaced first.
  SetNodeDepths(tree);
  TreeNode& root = *tree.root->left;
  if (root.nodeDepth <= 0.0) return ERROR;
  const KesFlt factor = height / root.nodeDepth;
  for (TreeNode* node : tree.allDownPass) {
    node->nodeDepth *= factor;
    node->length *= factor;
  }
  // Sets the exact height, which the multiplication may miss by rounding.
  root.nodeDepth = height;
  return NO_ERROR;
}

bool IsClockSatisfied(const BinaryTree& tree, KesFlt tolerance) {
  if (!tree.isRooted) return NO;
  std::vector<KesFlt> distances(tree.nodes.size());  // from the real root, by memIndex
  for (auto p = tree.allDownPass.rbegin(); p != tree.allDownPass.rend(); ++p) {
    const TreeNode& node = **p;
    if (HasBranch(node)) {
      distances[node.memIndex] = distances[node.anc->memIndex] + node.length;
    }
  }
  // A dated tip ends before the present, and its depth makes up the difference: distance 1.5 and
  // depth 0.5 match a present tip at 2. Depths must be set before this check.
  const auto height = [&distances](const TreeNode& tip) {
    return distances[tip.memIndex] + (tip.isDated ? tip.nodeDepth : 0.0);
  };
  const KesFlt first = height(*tree.allDownPass[0]);
  // A tree without height fails even if its tips agree.
  bool isSatisfied = first >= 1e-8F;
  for (const TreeNode* node : tree.allDownPass) {
    if (node->left != nullptr || AreDoublesEqual(height(*node), first, tolerance)) continue;
    PrintMessage(
        "Node (%s) is not at the same depth as some other tip taking colibration into account. \n",
        std::string(node->label).c_str());
    isSatisfied = NO;
  }
  return isSatisfied;
}

void SetNodeAges(BinaryTree& tree, KesFlt clockRate) {
  for (TreeNode* node : tree.allDownPass) {
    if (node != tree.root) node->age = node->nodeDepth / clockRate;
  }
}

void SetDatedNodeAges(const Param& param, int slot, int copy) {
  BinaryTree& tree = GetTree(param, slot, copy);
  const Param* rate = ClockRateOf(tree);
  SetNodeAges(tree, rate == nullptr ? 1.0 : GetParamVals(*rate, slot, copy)[0]);
  for (TreeNode* node : tree.allDownPass) {
    // Overwrites the age just computed, so that only dated nodes keep one.
    if (!node->isDated) node->age = -1.0;
  }
}

bool SetTreeNodeAges(const Param& param, int slot, int copy) {
  if (!HasTree(param)) return YES;
  BinaryTree& tree = GetTree(param, slot, copy);
  const Param* rate = ClockRateOf(tree);
  if (rate == nullptr) return YES;
  SetNodeAges(tree, GetParamVals(*rate, slot, copy)[0]);
  // Stops at the first broken calibration, so at most one is reported, but by then all ages are
  // set.
  return !tree.isCalibrated || std::ranges::all_of(tree.allDownPass, [](const TreeNode* node) {
    return !node->isDated || MeetsCalibration(*node, node->age);
  });
}

bool MeetsCalibration(const TreeNode& node, KesFlt age) {
  const Calibration& calibration = *node.calib;
  // Both ends of an interval are allowed, and priors without a case accept any age.
  switch (calibration.prior) {
    case CALIB_FIXED:
      if (AreDoublesEqual(age, calibration.age, 1e-6)) return YES;
      KestrelPrintf(stdout, "Node %d has age %f but should be fixed to age %f\n", node.index, age,
                    calibration.age);
      return NO;
    case CALIB_OFFSETEXPONENTIAL:
      if (age >= calibration.offset) return YES;
      KestrelPrintf(stdout, "Node %d has age %f but should be minimally of age %f\n", node.index,
                    age, calibration.offset);
      return NO;
    case CALIB_UNIFORM:
      if (age >= calibration.min && age <= calibration.max) return YES;
      KestrelPrintf(stdout, "Node %d has age %f but should be in the interval (%f,%f)\n",
                    node.index, age, calibration.min, calibration.max);
      return NO;
    default:
      return YES;
  }
}

int NumDatedTips(const TreeNode* node) {
  int count = 0;
  VisitDatedSubtree(node, [&count](const TreeNode* /*p*/, bool isTerminal) {
    if (isTerminal) ++count;
  });
  return count;
}

void MarkDatedSubtree(TreeNode* node) {
  node->marked = YES;
  VisitDatedSubtree(node, [](TreeNode* p, bool /*isTerminal*/) { p->marked = YES; });
}

std::vector<TreeNode*> GetDatedNodes(TreeNode* node) {
  std::vector<TreeNode*> nodes;
  VisitDatedSubtree(node, [&nodes](TreeNode* p, bool /*isTerminal*/) { nodes.push_back(p); });
  return nodes;
}

std::vector<KesFlt> GetDatedNodeDepths(const TreeNode* node) {
  std::vector<KesFlt> depths = {node->nodeDepth};
  VisitDatedSubtree(node, [&depths](const TreeNode* p, bool isTerminal) {
    if (isTerminal) depths.push_back(p->nodeDepth);
  });
  return depths;
}

}  // namespace kestrel
