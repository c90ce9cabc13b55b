#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// A tree as the order in which its tips are added: each entry names the branch on which the next
// tip sits. N tips take N - 3 entries unrooted, N - 2 rooted and 2N - 3 rooted with node indices;
// the branch lengths take one entry for each branch.
void StoreUTopology(BinaryTree& tree, std::span<int> order);  // roots the tree at tip 0
void StoreUTree(BinaryTree& tree, std::span<int> order, std::span<KesFlt> brlens);
void StoreRTopology(BinaryTree& tree, std::span<int> order);
void StoreRTree(BinaryTree& tree, std::span<int> order, std::span<KesFlt> brlens);
void StoreRTreeWithIndices(BinaryTree& tree, std::span<int> order, std::span<KesFlt> brlens);
void StoreUPolyTopology(PolyTree& tree, std::span<int> order);
void StoreUPolyTree(PolyTree& tree, std::span<int> order, std::span<KesFlt> brlens);
void StoreRPolyTopology(PolyTree& tree, std::span<int> order);
void StoreRPolyTree(PolyTree& tree, std::span<int> order, std::span<KesFlt> brlens);

// ERROR for an order that no tree has.
Status RetrieveUTopology(BinaryTree& tree, std::span<const int> order);
Status RetrieveUTree(BinaryTree& tree, std::span<const int> order, std::span<const KesFlt> brlens);
Status RetrieveRTopology(BinaryTree& tree, std::span<const int> order);
Status RetrieveRTree(BinaryTree& tree, std::span<const int> order, std::span<const KesFlt> brlens);
Status RetrieveRTreeWithIndices(BinaryTree& tree, std::span<const int> order,
                                std::span<const KesFlt> brlens);

void AddToTreeList(TreeList& list, BinaryTree& tree);
Status GetFromTreeList(TreeList& list, BinaryTree& tree);  // the oldest, which leaves the list
void EraseTreeList(TreeList& list);

}  // namespace kestrel
