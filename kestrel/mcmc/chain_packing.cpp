/*
 * Turns a chain's state, or its records of the proposals, into raw bytes and back. Apart from the
 * number of events on each branch, the text tells nothing about its own layout: UnpackState must
 * take the parts in the order in which PackState appends them, and the receiver's own arrays set
 * the sizes. Both ends therefore need the same model and memory layout. Pointers don't travel;
 * trees send memory indices, which TakeTree turns into pointers to its own nodes.
 */
#include "kestrel/mcmc/chain_packing.hpp"

#include <array>
#include <cassert>
#include <cstring>
#include <span>
#include <type_traits>
#include <vector>

#include "kestrel/records/move_records.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/tree_constraints.hpp"

namespace kestrel {
namespace {

template <class T>
void Append(std::string& packed, std::span<const T> values) {
  static_assert(std::is_trivially_copyable_v<T>);
  // An empty span may have a null pointer, which memcpy must not get even for zero bytes.
  if (values.empty()) return;
  const std::size_t end = packed.size();
  packed.resize(end + values.size_bytes());
  std::memcpy(packed.data() + end, values.data(), values.size_bytes());
}

template <class T>
void Take(std::string_view& packed, std::span<T> values) {
  assert(packed.size() >= values.size_bytes());
  if (values.empty()) return;
  // Copied byte by byte, since a value may start at an address in the text that isn't aligned for
  // T.
  std::memcpy(values.data(), packed.data(), values.size_bytes());
  packed.remove_prefix(values.size_bytes());
}

// A node without what follows from its index or from its constraint.
struct PackedNode {
  std::array<int, 3> links;  // memIndex of left, right and ancestor, -1 for none
  int index;
  int lockId;
  bool isLocked;
  bool isDated;
  KesFlt length;
  KesFlt nodeDepth;
};

int MemIndex(const TreeNode* node) { return node == nullptr ? -1 : node->memIndex; }

void AppendTree(std::string& packed, const BinaryTree& tree) {
  std::vector<PackedNode> nodes;
  // Nodes go in memory order, so the place in the list tells which node is meant. This needs
  // nodes[i].memIndex to be i.
  for (const TreeNode& node : tree.nodes) {
    nodes.push_back({{MemIndex(node.left), MemIndex(node.right), MemIndex(node.anc)},
                     node.index,
                     node.lockId,
                     node.isLocked,
                     node.isDated,
                     node.length,
                     node.nodeDepth});
  }
  Append<PackedNode>(packed, nodes);
  Append<int>(packed, std::array{MemIndex(tree.root)});
}

// Tips keep label and calibration, which belong to their index.
void TakeTree(std::string_view& packed, BinaryTree& tree) {
  std::vector<PackedNode> nodes(tree.nodes.size());
  Take<PackedNode>(packed, nodes);
  // Copied before the loop changes any node. If place 0 turns from index 0 into index 3, it needs
  // the label of index 3, whose former node may already have been overwritten.
  std::vector<TreeNode> tips(tree.nodes.size());  // [index]
  for (const TreeNode& node : tree.nodes) tips[node.index] = node;

  const auto at = [&tree](int memIndex) { return memIndex < 0 ? nullptr : &tree.nodes[memIndex]; };
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    const PackedNode& from = nodes[i];
    TreeNode& node = tree.nodes[i];
    node.left = at(from.links[0]);
    node.right = at(from.links[1]);
    node.anc = at(from.links[2]);
    node.index = from.index;
    node.lockId = from.lockId;
    node.isLocked = from.isLocked;
    node.isDated = from.isDated;
    node.length = from.length;
    node.nodeDepth = from.nodeDepth;
    node.label = tips[from.index].label;
    node.calib = tips[from.index].calib;
    // A node with a right child is no tip: its calibration comes from its constraint, or is none
    // when it isn't dated, and not from the node that had this index before.
    if (node.right != nullptr) {
      node.calib = from.isDated ? DateOf(tree, from.lockId) : nullptr;
    }
  }
  std::array<int, 1> root{};
  Take<int>(packed, root);
  tree.root = at(root[0]);
  // The traversal order and the partitions aren't in the text. They follow from the links and the
  // root, so they are renewed once those are complete.
  GetDownPass(tree);
  if (!tree.splitSpace.empty()) ResetTreePartitions(tree);
}

}  // namespace

std::string PackState(int slot) {
  const int state = chainStates.state[slot];
  std::string packed;
  Append<KesFlt>(packed, chainStates.paramValues.Row(slot, state));
  Append<int>(packed, chainStates.intValues.Row(slot, state));
  Append<KesFlt>(packed, chainStates.stdStateFreqs.Row(slot, state));
  for (const BranchEvents& events : chainStates.cppEvents.Row(slot, state)) {
    // The number of events differs from branch to branch and has to come before them, as the
    // receiver can't know it.
    Append<std::size_t>(packed, std::array{events.size()});
    Append<CppEvent>(packed, events);
  }
  for (const TreePtr& tree : chainStates.mcmcTree.Row(slot, state)) AppendTree(packed, *tree);
  return packed;
}

void UnpackState(std::string_view packed, int slot) {
  chainStates.state[slot] = 0;
  Take(packed, chainStates.paramValues.Row(slot, 0));
  Take(packed, chainStates.intValues.Row(slot, 0));
  Take(packed, chainStates.stdStateFreqs.Row(slot, 0));
  for (BranchEvents& events : chainStates.cppEvents.Row(slot, 0)) {
    std::array<std::size_t, 1> count{};
    Take<std::size_t>(packed, count);
    // Take reads as much as its span holds, so the size must be right first.
    events.resize(count[0]);
    Take<CppEvent>(packed, events);
  }
  for (const TreePtr& tree : chainStates.mcmcTree.Row(slot, 0)) TakeTree(packed, *tree);
}

std::string PackMoves(int chainId) {
  std::string packed;
  // The records carry no names, so usedMoves must have the same order on both sides. They are
  // found by chain number and not by slot, and so stay with the chain through swaps.
  for (const McmcMove* move : usedMoves) {
    Append<ChainMove>(packed, {&move->chains[chainId], 1});
  }
  return packed;
}

void UnpackMoves(std::string_view packed, int chainId) {
  for (McmcMove* move : usedMoves) Take<ChainMove>(packed, {&move->chains[chainId], 1});
}

}  // namespace kestrel
