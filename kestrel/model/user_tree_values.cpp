/*
 * Takes what a user tree brings into an analysis: finds the tree by name, makes a pruned copy
 * whose tips are the included taxa, and copies its population sizes to a chain. Trees of different
 * kinds are matched by the sets of tip names below their nodes, since indices and the order of
 * branches may differ. Failures print a message, and the stored user trees stay as they are.
 */
#include "kestrel/model/user_tree_values.hpp"

#include <algorithm>
#include <map>
#include <set>
#include <string>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/records/user_trees.hpp"
#include "kestrel/trees/polytomous_edits.hpp"
#include "kestrel/trees/polytomous_tree.hpp"

namespace kestrel {
namespace {

using Names = std::set<std::string_view>;

// The names of the tips below each node, by its place in memory.
template <class Tree>
std::vector<Names> NamesBelow(const Tree& tree) {
  // The sets hold views of the labels, so they are good only while the tree and its labels stay in
  // place.
  std::vector<Names> names(tree.nodes.size());
  // The down pass reaches children before their ancestor, so a node's set is complete when it is
  // passed on.
  for (const auto* node : tree.allDownPass) {
    Names& own = names[node->memIndex];
    if (node->left == nullptr) own.insert(node->label);
    if (node->anc != nullptr) names[node->anc->memIndex].insert(own.begin(), own.end());
  }
  return names;
}

}  // namespace

Status GetUserTreeFromName(int& index, std::string_view name) {
  const auto same = std::ranges::find(userTree, name, &PolyTree::name);
  if (same != userTree.end()) {
    index = static_cast<int>(same - userTree.begin());
    return NO_ERROR;
  }
  std::vector<int> matches;
  std::vector<int> longer;
  for (int i = 0; i < numUserTrees(); ++i) {
    if (StrCmpCaseInsensitive(userTree[i]->name, name) == 0) {
      matches.push_back(i);
    } else if (IsConsistentWith(name, userTree[i]->name)) {
      longer.push_back(i);
    }
  }
  // A name that differs in case alone beats longer ones: 'tree1' means 'Tree1' even beside
  // 'tree10'.
  if (matches.empty()) matches = longer;
  index = matches.size() == 1 ? matches[0] : -1;
  if (index >= 0) return NO_ERROR;
  const std::string lowered = Lowered(std::string(name));
  if (matches.empty()) return Refuse("Could not find tree '%s'\n", lowered.c_str());
  return Refuse("Several trees matched the abbreviated name '%s'\n", lowered.c_str());
}

PolyTreePtr PrunedUserTree(int index) {
  const PolyTree& original = *userTree[index];
  // Sized for the whole original, as taxa are pruned only after the copy.
  PolyTreePtr tree = AllocatePolyTree(original.memnodes() / 2);
  CopyToPolyTreeFromPolyTree(*tree, original);
  if (PrunePolyTree(*tree) != NO_ERROR) return nullptr;
  if (const PolyNode* tip = FindForeignTip(*tree, taxa.taxaNames)) {
    PrintMessage("Tree '%s' has the taxon '%s', which is not in the data\n", tree->name.c_str(),
                 tip->label.c_str());
    return nullptr;
  }
  if (tree->nNodes - tree->nIntNodes < localTaxa.numLocalTaxa) {
    PrintMessage("Tree '%s' does not include all taxa\n", tree->name.c_str());
    return nullptr;
  }
  ResetTipIndices(*tree);
  ResetIntNodeIndices(*tree);
  return tree;
}

Status SetPopSizeParam(const Param& popSize, int chain, const PolyTree& tree) {
  const BinaryTree& speciesTree = GetTree(*ModelOf(popSize).speciesTreeParam, chain, 0);
  const std::vector<Names> species = NamesBelow(speciesTree);
  std::map<Names, int> indices;
  for (const TreeNode* node : speciesTree.allDownPass) {
    // A root with one child has the same names below it as that child, and would put its own index
    // in the child's place.
    if (node != speciesTree.root) indices[species[node->memIndex]] = node->index;
  }
  const std::vector<Names> names = NamesBelow(tree);
  for (const PolyNode* node : tree.allDownPass) {
    const auto match = indices.find(names[node->memIndex]);
    if (match == indices.end()) {
      return Refuse("Non-matching partitions when setting population size parameter");
    }
    GetParamVals(popSize, chain, 0)[match->second] = tree.popSize[node->index];
  }
  return NO_ERROR;
}

}  // namespace kestrel
