/*
 * Holds what a running chain keeps against what can be worked out afresh from its state after a
 * try. CheckBooks first has CheckNotes compare the two copies of the state, then, if the try was
 * accepted, has CheckTrees look at the trees, and last computes the prior and, with data, the
 * likelihood again. The first problem found ends the check and comes back as text. The checks
 * write to scratch fields of the nodes, so nothing may rely on those from one try to the next.
 */
#include "kestrel/moves/testing/books.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include "common/format.hpp"
#include "kestrel/likelihood/log_likelihood.hpp"
#include "kestrel/model/tree_consistency.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/trees/tree_comparison.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

using common::Format;

// The bound is relative for large numbers and absolute below 1: at -5000 a difference of 5e-6
// passes, at 0.001 one of 1e-9. A NaN on either side counts as unequal, and so do two equal
// infinities, whose difference is NaN.
bool AreEqual(KesFlt x, KesFlt y) {
  return std::abs(x - y) <= 1e-9 * std::max({std::abs(x), std::abs(y), 1.0});
}

// Links in both directions, every index once, down passes up to date. Works with the scratch fields
// of the nodes.
bool IsWhole(BinaryTree& tree) {
  const std::vector<TreeNode*>& pass = tree.allDownPass;
  if (static_cast<int>(pass.size()) != tree.nNodes || pass.back() != tree.root) return false;
  const int numTips = NumTips(tree);
  std::size_t interior = 0;
  for (int i = 0; i < tree.nNodes; ++i) {
    TreeNode& node = *pass[i];
    node.x = i;
    if (node.index < 0 || node.index >= tree.nNodes) return false;
    // Here y notes which place in the pass claimed an index last. If the nodes at places 2 and 5
    // both have index 3, y ends as 5 and hasOwnIndex fails for the node at place 2.
    tree.nodes[node.index].y = i;
    for (const TreeNode* child : {node.left, node.right}) {
      if (child == nullptr) continue;
      // A child outside the pass may carry an old x, so its range is checked before pass is read
      // there. An x below i also means that children come before their parents.
      if (child->anc != &node || child->x < 0 || child->x >= i || pass[child->x] != child)
        return false;
    }
    if (node.right != nullptr) {
      if (interior == tree.intDownPass.size() || tree.intDownPass[interior++] != &node)
        return false;
    } else if (&node != tree.root && node.index >= numTips) {
      return false;
    }
  }
  const auto hasOwnIndex = [&tree](const TreeNode* node) {
    return tree.nodes[node->index].y == node->x;
  };
  return tree.root->anc == nullptr && interior == tree.intDownPass.size() &&
         std::ranges::all_of(pass, hasOwnIndex);
}

template <class T>
bool SameRow(std::span<const T> a, std::span<const T> b) {
  return std::ranges::equal(a, b);
}

bool SameNode(const TreeNode& a, const TreeNode& b) {
  // Links are compared by memIndex, with -1 for none, because pointers into two copies of a tree
  // differ even when the trees are equal.
  const auto place = [](const TreeNode* node) { return node == nullptr ? -1 : node->memIndex; };
  return place(a.left) == place(b.left) && place(a.right) == place(b.right) &&
         place(a.anc) == place(b.anc) && a.index == b.index && a.length == b.length &&
         a.nodeDepth == b.nodeDepth && a.isLocked == b.isLocked && a.lockId == b.lockId &&
         a.isDated == b.isDated && a.calib == b.calib;
}

std::string CheckNotes(const ChainCopies& copies) {
  const ChainState& now = copies.Now();
  const ChainState& before = copies.Before();
  const ChangeNotes& notes = copies.Notes();
  for (const Param& param : params) {
    // A noted parameter may have kept its values; what counts as a problem is a change without a
    // note.
    if (std::ranges::count(notes.params, param.index) > 0) continue;
    const bool isSame = SameRow(now.Values(param), before.Values(param)) &&
                        SameRow(now.SubValues(param), before.SubValues(param)) &&
                        SameRow(now.IntValues(param), before.IntValues(param)) &&
                        SameRow(now.StdStateFreqs(param), before.StdStateFreqs(param));
    if (!isSame) return Format("values of parameter %d changed without Change", param.index);
  }
  for (int tree = 0; tree < numTrees(); ++tree) {
    if (std::ranges::count(notes.trees, tree) > 0) continue;
    if (!std::ranges::equal(GetTreeFromIndex(tree, now.Slot(), 0).nodes,
                            GetTreeFromIndex(tree, now.Slot(), 1).nodes, SameNode)) {
      return Format("tree %d changed without Edit", tree);
    }
  }
  return "";
}

std::string CheckTrees(const ChainState& state) {
  for (int tree = 0; tree < numTrees(); ++tree) {
    if (!IsWhole(GetTreeFromIndex(tree, state.Slot(), state.Copy()))) {
      return Format("tree %d is broken", tree);
    }
  }
  for (const Param& param : params) {
    if (!IsTreeConsistent(param, state)) {
      return Format("the tree of parameter %d is inconsistent", param.index);
    }
    if (param.paramType != PARAM_TOPOLOGY) continue;
    for (const Param* brlens : param.subParams) {
      if (brlens->treeIndex == param.treeIndex) continue;
      if (!AreTopologiesSame(state.Tree(param), state.Tree(*brlens))) {
        return "trees of one topology differ";
      }
    }
  }
  return "";
}

}  // namespace

std::string CheckBooks(const RunningChain& chain, Outcome outcome) {
  const ChainState& now = chain.Copies().Now();
  std::string problem = CheckNotes(chain.Copies());
  if (problem.empty() && outcome == Outcome::kAccepted) problem = CheckTrees(now);
  if (!problem.empty()) return problem;
  const KesFlt lnPrior = LogPrior(now);
  if (!AreEqual(lnPrior, chain.curLnPr)) {
    return Format("ln prior is %.12g, but %.12g was kept", lnPrior, chain.curLnPr);
  }
  if (!chainParams.runWithData) return "";
  // Makes LogLike compute everything anew, as kept partial results could repeat the very error
  // that is looked for. ResetFlips comes before the comparison, so it runs whichever way that
  // ends.
  TouchAllPartitions();
  const KesFlt lnLikelihood = LogLike(now, 0);
  ResetFlips();
  if (AreEqual(lnLikelihood, chain.curLnL)) return "";
  return Format("ln likelihood is %.12g, but %.12g was kept", lnLikelihood, chain.curLnL);
}

}  // namespace kestrel
