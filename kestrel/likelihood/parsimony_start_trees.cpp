/*
 * Builds start trees by stepwise addition and enumerates the topologies of a small subtree by
 * their parsimony length. BuildParsTrees goes through the topologies of all chains, and for each
 * BuildStepwiseTree shuffles the tips, refreshes the sets, finds the cheapest branch and hangs the
 * next tip there. The search instead recurses over all places for each leaf, relinks and restores
 * the same nodes, and hands complete trees to CountTree. Both work on the parsimony sets shared by
 * division, which must exist beforehand.
 */
#include "kestrel/likelihood/parsimony_start_trees.hpp"

#include <algorithm>
#include <utility>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/likelihood/parsimony.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/model/start_branch_lengths.hpp"
#include "kestrel/model/start_topologies.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

// Weighted changes that a tip adds on the branch above the node.
KesFlt CostToAdd(const BinaryTree& tree, const TreeNode& tip, const TreeNode& node) {
  KesFlt cost = 0.0;
  for (const int division : tree.divisions) {
    const auto& [characters, sets] = GetParsSets(division);
    cost += characters.ChangesToJoin(sets[tip.index], sets[node.anc->index], sets[node.index],
                                     characters.Weights(kParsWeightRow));
  }
  return cost;
}

// Of equally good places the one nearest to the root, then the leftmost.
TreeNode* FindBestNode(const BinaryTree& tree, TreeNode* top, const TreeNode& tip) {
  TreeNode* best = top;
  KesFlt smallest = CostToAdd(tree, tip, *top);
  std::vector<TreeNode*> waiting = {top};
  while (!waiting.empty()) {
    TreeNode* node = waiting.back();
    waiting.pop_back();
    const KesFlt cost = CostToAdd(tree, tip, *node);
    // A strict comparison, so that the place visited first wins a tie.
    if (cost < smallest) {
      best = node;
      smallest = cost;
    }
    if (node->left == nullptr) continue;
    // The stack gives back the last entry first, so the left subtree is visited before the right
    // one.
    waiting.push_back(node->right);
    waiting.push_back(node->left);
  }
  return best;
}

// The last tip stays in its place.
std::vector<TreeNode*> ShuffledTips(const BinaryTree& tree, Seed& seed) {
  std::vector<TreeNode*> tips;
  for (TreeNode* node : tree.allDownPass) {
    // The root of an unrooted tree is a tip too: it has a left child but no right one. That of a
    // rooted tree looks the same but is no taxon.
    if (node->right == nullptr && !(tree.isRooted && node == tree.root)) tips.push_back(node);
  }
  const int last = static_cast<int>(tips.size()) - 1;
  // With 8 tips, the first step draws from places 0 to 6 and place 7 is never touched.
  for (int i = 0; i < last; ++i) std::swap(tips[i], tips[i + RandomIndex(last - i, seed)]);
  return tips;
}

void LinkRoot(TreeNode& root, TreeNode& top) {
  root.left = &top;
  root.right = root.anc = nullptr;
  top.anc = &root;
}

bool HasActiveConstraints(const BinaryTree& tree) {
  return std::ranges::count(tree.constraintFlags, int{YES}) > 0;
}

void CountTree(KesFlt length, ExhaustiveSearchInfo& info) {
  info.curLength = length;
  if (length < info.minLength) {
    // The sum is relative to the best length, so a shorter tree scales down what was summed
    // before. With warp 0.2 a change weighs 0.2 / 3 / 0.8 = 1/12; a tree shorter by 2 multiplies
    // the old sum by 1/144 and then adds 1 for itself.
    info.totalProb *= std::exp((info.minLength - length) * info.LnWeightOfChange());
    info.minLength = length;
  }
  info.totalProb += std::exp((length - info.minLength) * info.LnWeightOfChange());
}

}  // namespace

void BuildStepwiseTree(BinaryTree& tree, Seed& seed) {
  const std::vector<TreeNode*> tips = ShuffledTips(tree, seed);
  const std::vector<TreeNode*>& interior = tree.intDownPass;
  TreeNode& lastTip = *tips.back();
  // The smallest tree has three tips: two below the first interior node and the last tip as a
  // temporary root, which gives even the top node a branch to add to.
  Join(*interior[0], *tips[0], *tips[1]);
  LinkRoot(lastTip, *interior[0]);
  for (std::size_t i = 2; i + 1 < tips.size(); ++i) {
    // Each added tip changes the sets of the nodes around it, so both passes run again before the
    // next search.
    GetParsDP(tree, lastTip.left);
    GetParsFP(tree, lastTip.left);
    TreeNode* place = FindBestNode(tree, lastTip.left, *tips[i]);
    TreeNode* node = interior[i - 1];
    // The link from above and the ancestor must be taken over before Join makes the new node the
    // ancestor of the place.
    LinkTo(*place) = node;
    node->anc = place->anc;
    Join(*node, *place, *tips[i]);
  }
  if (tree.isRooted) {
    // The root separates the last tip from the others.
    TreeNode& top = *interior.back();
    Join(top, *lastTip.left, lastTip);
    lastTip.left = nullptr;
    LinkRoot(*tree.root, top);
  }
  // Must come last, since the order of interior nodes used above is that of the tree's old down
  // pass.
  GetDownPass(tree);
}

Status BuildParsTrees(Seed& seed) {
  for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
    for (const Param& topology : params) {
      if (topology.paramType != PARAM_TOPOLOGY) continue;
      BinaryTree& tree = GetTree(topology, chain, 0);
      if (SettingsOf(topology).topologyPr == "Fixed") {
        PrintMessage("Tree %s is fixed so a parsimony-based starting tree is not built\n",
                     topology.name.c_str());
        return NO_ERROR;
      }
      if (HasActiveConstraints(tree)) {
        PrintMessage(
            "Tree %s is constrained and parsimony-based starting trees are not implemented for "
            "constrained trees (yet)\n",
            topology.name.c_str());
        return NO_ERROR;
      }
      // The order of taxa draws from the global seed, so the seed passed in has no part in the
      // topology.
      BuildStepwiseTree(tree, settings.globalSeed);
      if (InitializeTreeCalibrations(tree) != NO_ERROR) return ERROR;
      if (FillTopologySubParams(topology, chain, seed) != NO_ERROR) return ERROR;
    }
  }
  return NO_ERROR;
}

void BuildExhaustiveSearchTree(BinaryTree& tree, int depth, ExhaustiveSearchInfo& info) {
  const int tips = static_cast<int>(info.interior.size()) + 1;
  if (depth == tips) {
    CountTree(GetParsimonyLength(tree), info);
    return;
  }
  TreeNode& node = *info.interior[depth - 1];
  // With depth tips placed, the subtree has depth leaves and depth - 1 interior nodes, each with a
  // branch above it. At depth 3, i from 0 to 2 means leaves and 3 and 4 mean interior nodes 0 and
  // 1. Four tips thus give 3 * 5 = 15 trees.
  for (int i = 0; i < 2 * depth - 1; ++i) {
    TreeNode& place = i < depth ? *info.leaf[i] : *info.interior[i - depth];
    // A reference to the pointer in the ancestor, taken while the place still hangs there; it
    // serves to undo the insertion below.
    TreeNode*& link = LinkTo(place);
    link = &node;
    node.anc = place.anc;
    Join(node, place, *info.leaf[depth]);
    BuildExhaustiveSearchTree(tree, depth + 1, info);
    // Returns before the links are restored, at each level of the recursion, so the tree keeps the
    // topology at which the sum reached the limit.
    if (info.stopProb > 0.0 && info.stopProb <= info.totalProb) return;
    link = &place;
    place.anc = node.anc;
  }
}

}  // namespace kestrel
