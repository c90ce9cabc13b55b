/*
 * Sorts the children of each inner node by relinking them, from the leaves up to the root. Order
 * walks the tree, SortDescendants inserts the children one by one at the place that PlaceOf finds,
 * and MustSwap of the derived class decides who goes first.
 */
#include "ormolu/Burlwood/trees/tree_order.hpp"

#include <algorithm>

#include "ormolu/Burlwood/trees/node_iterator.hpp"

namespace ormolu {

void TreeOrder::Order() {
  NodeIterator nodes(t->GetRoot());
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
    if (!node->IsLeaf()) SortDescendants(node);
  }
}

// A child moves to the front only when it must, but before the first of the others that it needn't
// follow: equal children A, B, C, D become A, D, C, B.
std::size_t TreeOrder::PlaceOf(const Node* child, const std::vector<Node*>& sorted) const {
  if (MustSwap(sorted[0], child)) return 0;
  const auto place = std::partition_point(
      sorted.begin() + 1, sorted.end(), [&](const Node* other) { return MustSwap(child, other); });
  return static_cast<std::size_t>(place - sorted.begin());
}

// The old sibling links are needed until all children are collected, so the new ones are set
// afterwards. The last child's link must become null, or the list would run on into its old
// neighbours.
void TreeOrder::SortDescendants(Node* node) const {
  std::vector<Node*> sorted;
  for (Node* child = node->GetChild(); child != nullptr; child = child->GetSibling()) {
    const std::size_t place = sorted.empty() ? 0 : PlaceOf(child, sorted);
    sorted.insert(sorted.begin() + static_cast<std::ptrdiff_t>(place), child);
  }
  if (sorted.empty()) return;
  node->SetChild(sorted[0]);
  for (std::size_t i = 0; i < sorted.size(); ++i) {
    sorted[i]->SetSibling(i + 1 < sorted.size() ? sorted[i + 1] : nullptr);
  }
}

bool LeftOrder::MustSwap(const Node* p, const Node* q) const {
  return p->GetWeight() < q->GetWeight();
}

bool RightOrder::MustSwap(const Node* p, const Node* q) const {
  return q->GetWeight() < p->GetWeight();
}

// A parent is filed under the label of its first child after sorting, so children must be done
// first. The views point into the nodes' labels, which must not change meanwhile.
void AlphaOrder::Order() {
  NodeIterator nodes(t->GetRoot());
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
    if (node->IsLeaf()) {
      labels[node] = node->GetLabel();
    } else {
      SortDescendants(node);
      labels[node] = labels[node->GetChild()];
    }
  }
}

bool AlphaOrder::MustSwap(const Node* p, const Node* q) const {
  return labels.at(p) > labels.at(q);
}

}  // namespace ormolu
