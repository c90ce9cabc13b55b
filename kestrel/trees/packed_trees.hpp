#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// A tree as the order in which its tips are added: each entry names the branch on which the next
// tip sits. N tips take N - 3 entries unrooted, N - 2 rooted and 2N - 3 rooted with node indices;
// the branch lengths take one entry for each branch.
void StoreUTopology(const BinaryTree& tree, std::span<int> order);
void StoreUTree(const BinaryTree& tree, std::span<int> order, std::span<KesFlt> brlens);
void StoreRTopology(const BinaryTree& tree, std::span<int> order);
void StoreRTree(const BinaryTree& tree, std::span<int> order, std::span<KesFlt> brlens);
void StoreRTreeWithIndices(const BinaryTree& tree, std::span<int> order, std::span<KesFlt> brlens);
// These have no polytomies, but for the base of an unrooted tree.
void StoreUPolyTopology(const PolyTree& tree, std::span<int> order);
void StoreUPolyTree(const PolyTree& tree, std::span<int> order, std::span<KesFlt> brlens);
void StoreRPolyTopology(const PolyTree& tree, std::span<int> order);
void StoreRPolyTree(const PolyTree& tree, std::span<int> order, std::span<KesFlt> brlens);

// Into a tree with as many nodes and the same rootedness; an unrooted one gets tip 0 as its root.
// ERROR without a message for an order that no tree has.
Status RetrieveUTopology(BinaryTree& tree, std::span<const int> order);
Status RetrieveUTree(BinaryTree& tree, std::span<const int> order, std::span<const KesFlt> brlens);
Status RetrieveRTopology(BinaryTree& tree, std::span<const int> order);
Status RetrieveRTree(BinaryTree& tree, std::span<const int> order, std::span<const KesFlt> brlens);
Status RetrieveRTreeWithIndices(BinaryTree& tree, std::span<const int> order,
                                std::span<const KesFlt> brlens);

void AddToTreeList(TreeList& list, const BinaryTree& tree);
// The oldest, which leaves the list; an unrooted tree is rooted at the outgroup.
Status GetFromTreeList(TreeList& list, BinaryTree& tree);
void EraseTreeList(TreeList& list);

}  // namespace kestrel
