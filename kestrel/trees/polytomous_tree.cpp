/*
 * Keeps the storage of trees whose nodes may have many children, and works out their tip sets,
 * depths and clock values. The nodes stay in one vector: memIndex is a node's fixed place in it,
 * index the number under which tip bits and clock values are kept. Splits and depths are computed
 * along allDownPass, so GetPolyDownPass has to run after a change of links and before them.
 */
#include "kestrel/trees/polytomous_tree.hpp"

#include <algorithm>
#include <utility>

#include "kestrel/base/bit_sets.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

// AllocatePolyTree makes two nodes for each taxon, so 80 nodes mean 40 bits.
int WordsInSplit(const PolyTree& tree) { return WordsInBitSet(tree.memnodes() / 2); }

// The spans only point into splitSpace, so they are set again whenever it is resized or the nodes
// are reset. With two words per split, node 3 gets words 6 and 7.
void AssignSplits(PolyTree& tree) {
  const int words = WordsInSplit(tree);
  for (PolyNode& node : tree.nodes) {
    node.split = {tree.splitSpace.data() + static_cast<std::size_t>(node.memIndex) * words,
                  static_cast<std::size_t>(words)};
  }
}

// The copies of nodes that hang together hang together in the same way.
void CopyLinks(PolyTree& to, const PolyTree& from) {
  // A link of the source points into the source's own nodes; memIndex finds the same place in the
  // target, which therefore needs at least as many nodes.
  const auto counterpart = [&to](const PolyNode* node) {
    return node == nullptr ? nullptr : &to.nodes[node->memIndex];
  };
  for (const PolyNode& node : from.nodes) {
    PolyNode& copy = to.nodes[node.memIndex];
    copy.left = counterpart(node.left);
    copy.sib = counterpart(node.sib);
    copy.anc = counterpart(node.anc);
  }
  to.root = counterpart(from.root);
}

}  // namespace

PolyTreePtr AllocatePolyTree(int numTaxa) {
  auto tree = std::make_unique<PolyTree>();
  tree->nodes.resize(2 * static_cast<std::size_t>(numTaxa));
  for (int i = 0; i < tree->memnodes(); ++i) tree->nodes[i].memIndex = tree->nodes[i].index = i;
  tree->allDownPass.reserve(tree->nodes.size());
  tree->intDownPass.reserve(numTaxa);
  return tree;
}

void FreePolyTree(PolyTreePtr& tree) { tree.reset(); }

void ResetPolyTree(PolyTree& tree) {
  for (PolyNode& node : tree.nodes) ResetPolyNode(node);
  tree.allDownPass.clear();
  tree.intDownPass.clear();
  tree.nNodes = tree.nIntNodes = 0;
  tree.root = nullptr;
  tree.hasBrlens = tree.isRooted = tree.isClock = tree.clockRateGiven = tree.isRelaxed = NO;
  tree.clockRate = 0.0;
  // ResetPolyNode has dropped the spans, so split space that is kept has to be handed out again.
  if (!tree.splitSpace.empty()) {
    ClearBits(tree.splitSpace);
    AssignSplits(tree);
  }
  FreePolyTreeRelClockParams(tree);
  FreePolyTreePopSizeParams(tree);
}

// The split span is lost as well; a caller that still needs it has to put it back.
void ResetPolyNode(PolyNode& node) {
  const int memIndex = node.memIndex;
  const bool marked = node.marked;
  node = {};
  node.memIndex = memIndex;
  node.marked = marked;
}

void GetPolyDownPass(PolyTree& tree) {
  tree.allDownPass.clear();
  tree.intDownPass.clear();
  for (PolyNode* p = FirstBelow(tree.root); p != nullptr; p = NextBelow(p, tree.root)) {
    tree.allDownPass.push_back(p);
    if (p->left != nullptr) tree.intDownPass.push_back(p);
  }
}

void CopyPolyNodes(PolyNode& to, const PolyNode& from) {
  to.index = from.index;
  to.marked = from.marked;
  to.length = from.length;
  to.x = from.x;
  to.y = from.y;
  to.isDated = from.isDated;
  to.calib = from.calib;
  to.age = from.age;
  to.isLocked = from.isLocked;
  to.lockId = from.lockId;
  to.label = from.label;
  to.support = from.support;
  to.scratch = from.scratch;
  // Copies the words and not the span, which would tie this node to the other tree's memory.
  // Skipped while the target has no split space of that size.
  if (to.split.size() == from.split.size()) std::ranges::copy(from.split, to.split.begin());
}

void CopyToPolyTreeFromPolyTree(PolyTree& to, const PolyTree& from) {
  CopyLinks(to, from);
  for (const PolyNode& node : from.nodes) CopyPolyNodes(to.nodes[node.memIndex], node);
  to.name = from.name;
  to.nNodes = from.nNodes;
  to.nIntNodes = from.nIntNodes;
  to.hasBrlens = from.hasBrlens;
  to.isRooted = from.isRooted;
  to.isClock = from.isClock;
  to.isRelaxed = from.isRelaxed;
  to.clockRate = from.clockRate;
  // The passes hold pointers, so they are made anew instead of copied. Filling the splits walks
  // them, so this has to come first.
  GetPolyDownPass(to);
  if (!from.splitSpace.empty()) AllocatePolyTreePartitions(to);
  to.eSets = from.eSets;
  to.bSets = from.bSets;
  to.popSizeSet = from.popSizeSet;
  to.popSize = from.popSize;
  to.popSizeSetName = from.popSizeSetName;
}

void AllocatePolyTreePartitions(PolyTree& tree) {
  tree.splitSpace.resize(tree.nodes.size() * WordsInSplit(tree));
  AssignSplits(tree);
  ResetPolyTreePartitions(tree);
}

void ResetPolyTreePartitions(PolyTree& tree) {
  ClearBits(tree.splitSpace);
  // Children come before their ancestor, so a split is complete by the time it is added to the one
  // above.
  for (PolyNode* node : tree.allDownPass) {
    if (node->left == nullptr) SetBit(node->index, node->split);
    if (node->anc == nullptr) continue;
    for (std::size_t i = 0; i < node->split.size(); ++i) node->anc->split[i] |= node->split[i];
  }
}

void FreePolyTreePartitions(PolyTree& tree) {
  // Swapping gives the memory back, which clear() need not do.
  std::vector<BitsLong>().swap(tree.splitSpace);
  for (PolyNode& node : tree.nodes) node.split = {};
}

// Going backwards through the pass, an ancestor has its distance from the root before its children
// need it. Each distance is then taken from the largest one: tips at 4, 5 and 4 get depths 1, 0
// and 1.
void GetPolyDepths(PolyTree& tree) {
  tree.root->depth = 0.0;
  KesFlt height = 0.0;
  // First the distances from the root.
  for (auto node = tree.allDownPass.rbegin() + 1; node != tree.allDownPass.rend(); ++node) {
    (*node)->depth = (*node)->anc->depth + (*node)->length;
    height = std::max(height, (*node)->depth);
  }
  for (PolyNode* node : tree.allDownPass) {
    node->depth = height - node->depth;
    // Sums of rounded lengths differ among tips of the same age.
    if (node->left == nullptr && node->depth < 1e-9 * height) node->depth = 0.0;
  }
}

// Needs a clockRate other than zero, which is what ResetPolyTree leaves behind.
void GetPolyAges(PolyTree& tree) {
  GetPolyDepths(tree);
  for (PolyNode* node : tree.allDownPass) node->age = node->depth / tree.clockRate;
}

void AllocatePolyTreeRelClockParams(PolyTree& tree, int nBSets, int nESets) {
  tree.bSets.assign(nBSets, {"", std::vector<KesFlt>(tree.nodes.size())});
  tree.eSets.assign(nESets, {"", std::vector<BranchEvents>(tree.nodes.size())});
}

void FreePolyTreeRelClockParams(PolyTree& tree) {
  tree.bSets.clear();
  tree.eSets.clear();
}

void FreePolyTreePopSizeParams(PolyTree& tree) {
  tree.popSizeSet = NO;
  tree.popSize.clear();
  tree.popSizeSetName.clear();
}

void AppendRelaxedBranch(const PolyNode& upper, const PolyNode& lower, PolyTree& tree) {
  for (BranchLengthSet& set : tree.bSets) {
    set.effectiveBrLen[lower.index] += set.effectiveBrLen[upper.index];
  }
  const KesFlt length = upper.length + lower.length;
  // Two branches without length count as halves, which avoids dividing by zero.
  const KesFlt lowerShare = length > 0.0 ? lower.length / length : 0.5;
  for (EventSet& set : tree.eSets) {
    BranchEvents& events = set.events[lower.index];
    for (CppEvent& event : events) event.position *= lowerShare;
    for (const CppEvent& event : set.events[upper.index]) {
      events.push_back({lowerShare + event.position * (1.0 - lowerShare), event.rateMult});
    }
    set.events[upper.index].clear();
  }
}

void SwapRelaxedBranchInfo(int a, int b, PolyTree& tree) {
  for (BranchLengthSet& set : tree.bSets) std::swap(set.effectiveBrLen[a], set.effectiveBrLen[b]);
  for (EventSet& set : tree.eSets) std::swap(set.events[a], set.events[b]);
  if (tree.popSizeSet) std::swap(tree.popSize[a], tree.popSize[b]);
}

}  // namespace kestrel
