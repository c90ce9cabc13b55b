/*
 * Keeps Fitch state sets for the nodes of a tree, by division, and counts changes from them. A
 * down pass joins the sets of two children into that of their parent; a final pass then works back
 * towards the tips, finishing interior sets from those of their ancestor. Lengths and branch
 * lengths are weighted changes between pairs of sets. Trees that serve the same division share its
 * sets, so a pass for one tree overwrites what another left, and InitParsSets must run before the
 * passes.
 */
#include "kestrel/likelihood/parsimony.hpp"

#include <algorithm>

#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

// By division. NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
std::vector<ParsSets> parsSets;

ParsSets MakeParsSets(const ModelInfo& info) {
  ParsSets sets;
  sets.characters = FitchCharacters(info);
  const int numTips = localTaxa.numLocalTaxa;
  for (int tip = 0; tip < numTips; ++tip) sets.nodes.push_back(sets.characters.Tip(tip));
  // With 8 tips there are 15 entries: 0 to 7 are the tips, 8 to 14 are interior nodes without
  // states until a pass fills them.
  sets.nodes.resize(2 * numTips - 1, sets.characters.NoStates());
  return sets;
}

// Between the sets of two nodes.
KesFlt Changes(const BinaryTree& tree, const TreeNode& a, const TreeNode& b, int weightRow) {
  KesFlt changes = 0.0;
  for (const int division : tree.divisions) {
    const auto& [characters, nodes] = parsSets[division];
    changes += characters.Changes(nodes[a.index], nodes[b.index], characters.Weights(weightRow));
  }
  return changes;
}

}  // namespace

void InitParsSets() {
  parsSets.clear();
  for (const ModelInfo& info : modelSettings) {
    // A division that needs no sets still gets an empty entry, so that division numbers stay valid
    // as indices.
    const bool areUsed = info.parsMoveInUse || chainParams.startTree == "Parsimony";
    parsSets.push_back(areUsed ? MakeParsSets(info) : ParsSets());
  }
}

void FreeParsSets() { parsSets.clear(); }

ParsSets& GetParsSets(int division) { return parsSets[division]; }

void GetFitchPartials(int division, int i, int j, int k) {
  auto& [characters, nodes] = parsSets[division];
  characters.Join(nodes[i], nodes[j], nodes[k]);
}

void GetParsDP(const BinaryTree& tree, const TreeNode* node) {
  for (const TreeNode* p = FirstBelow(node); p != nullptr; p = NextBelow(p, node)) {
    if (p->left == nullptr) continue;
    for (const int division : tree.divisions) {
      GetFitchPartials(division, p->left->index, p->right->index, p->index);
    }
  }
}

void GetParsFP(const BinaryTree& tree, const TreeNode* node) {
  std::vector<const TreeNode*> interior;
  for (const TreeNode* p = FirstBelow(node); p != nullptr; p = NextBelow(p, node)) {
    if (p->left != nullptr) interior.push_back(p);
  }
  // Finish reads the set of the ancestor, which must be final by then, so the walk is turned round
  // to take ancestors before their descendants.
  std::ranges::reverse(interior);
  for (const TreeNode* p : interior) {
    for (const int division : tree.divisions) {
      auto& [characters, nodes] = parsSets[division];
      characters.Finish(nodes[p->anc->index], nodes[p->left->index], nodes[p->right->index],
                        nodes[p->index]);
    }
  }
}

KesFlt GetParsimonyLength(const BinaryTree& tree) {
  const TreeNode* top = tree.root->left;
  GetParsDP(tree, top);
  // The root has a set of its own, so its branch adds changes just as a pair of siblings does.
  KesFlt length = Changes(tree, *top, *tree.root, kParsWeightRow);
  for (const TreeNode* p = FirstBelow(top); p != nullptr; p = NextBelow(p, top)) {
    if (p->left != nullptr) length += Changes(tree, *p->left, *p->right, kParsWeightRow);
  }
  return length;
}

std::vector<KesFlt> GetParsimonyBrlens(const BinaryTree& tree, int weightRow) {
  GetParsDP(tree, tree.root->left);
  GetParsFP(tree, tree.root->left);
  std::vector<KesFlt> brlens;
  for (const TreeNode* node : tree.allDownPass) {
    if (node != tree.root) brlens.push_back(Changes(tree, *node, *node->anc, weightRow));
  }
  return brlens;
}

void GetParsimonySubtreeRootstate(const BinaryTree& tree, const TreeNode* node) {
  std::vector<const TreeNode*> path;
  for (const TreeNode* p = node; p->anc != tree.root; p = p->anc) path.push_back(p);
  std::ranges::reverse(path);
  // From the top down, each ancestor's set is replaced by a join of its other child and its own
  // ancestor, which the step before has already replaced. Siblings lie off the path and keep their
  // down pass sets. For a node right below the root the path is empty and nothing changes.
  for (const TreeNode* p : path) {
    for (const int division : tree.divisions) {
      GetFitchPartials(division, Sibling(*p).index, p->anc->anc->index, p->anc->index);
    }
  }
}

}  // namespace kestrel
