/*
 * Renumbers the nodes or edges of a tree in the order of a walk and rearranges their array to
 * match. The walk first fills a permutation without changing the tree, then pointers into the
 * array are translated by address, and last the items are moved and their `num` rewritten. The
 * walk has to come first because it follows the old pointers and reads the old numbers. At the
 * start, `num` must equal an item's index in its array.
 */
#include "sorrel/toolbox/trees/renumbering.hpp"

#include <algorithm>
#include <functional>
#include <numeric>
#include <utility>
#include <vector>

namespace sorrel {
namespace {

// Where the nodes or edges of a tree go, by their old numbers.
class Numbering {
 public:
  explicit Numbering(std::size_t count) : oldNumberAt_(count), places_(count) {
    std::iota(oldNumberAt_.begin(), oldNumberAt_.end(), 0);
    places_ = oldNumberAt_;
  }

  // Exchanges an item with the one that stands at `place` now.
  void Put(int oldNumber, int place) {
    // With four items, Put(2, 0) finds 0 at place 0 and leaves `places_` as 2, 1, 0, 3. An item
    // that stands at `place` already is swapped with itself, which changes nothing.
    const int other = oldNumberAt_[place];
    std::swap(places_[oldNumber], places_[other]);
    oldNumberAt_[places_[oldNumber]] = oldNumber;
    oldNumberAt_[places_[other]] = other;
  }

  // What `item` has to be afterwards to point to the same thing. The root isn't among the items,
  // and may be gone.
  template <class Item>
  void Renew(Item*& item, std::vector<Item>& items) const {
    Item* const first = items.data();
    // std::less orders pointers into different arrays too, which the built-in < doesn't promise.
    // Null and the root fall outside the range and stay as they are.
    if (std::less<>()(item, first) || !std::less<>()(item, first + items.size())) return;
    // The result is again a pointer into the array, so a second call would send it through the
    // permutation twice.
    item = first + places_[item - first];
  }

  template <class Item>
  void Move(std::vector<Item>& items) const {
    // Filling `items` directly could overwrite an item that is still to be moved to a later place.
    std::vector<Item> moved;
    for (const int number : oldNumberAt_) moved.push_back(std::move(items[number]));
    std::ranges::move(moved, items.begin());
    for (std::size_t place = 0; place < items.size(); ++place) {
      items[place].num = static_cast<int>(place);
    }
  }

 private:
  // The inverse of `places_`: `places_[oldNumberAt_[p]]` is p, before and after each Put.
  std::vector<int> oldNumberAt_;
  std::vector<int> places_;
};

void NumberNodes(const Phylo_Node* a, const Phylo_Node* d, int& next_tip, int& next_internal,
                 Numbering& numbering) {
  // True in the outermost call at most, since the recursion goes on from internal nodes.
  if (a->is_tip) numbering.Put(a->num, next_tip++);
  if (d->is_tip) {
    numbering.Put(d->num, next_tip++);
    return;
  }
  numbering.Put(d->num, next_internal++);
  for (const Phylo_Node* const next : d->v) {
    if (next != a) NumberNodes(d, next, next_tip, next_internal, numbering);
  }
}

void NumberEdges(const Phylo_Node* a, const Phylo_Node* d, int& next, Numbering& numbering) {
  for (int slot = 0; slot < 3; ++slot) {
    if (a->v[slot] == d) numbering.Put(a->b[slot]->num, next++);
  }
  if (d->is_tip) return;
  for (const Phylo_Node* const neighbour : d->v) {
    if (neighbour != a) NumberEdges(d, neighbour, next, numbering);
  }
}

}  // namespace

void Reassign_Node_Nums(const Phylo_Node* a, const Phylo_Node* d, int& next_tip, int& next_internal,
                        Phylo_Tree& tree) {
  Numbering numbering(tree.nodes.size());
  NumberNodes(a, d, next_tip, next_internal, numbering);
  for (Phylo_Node& node : tree.nodes) {
    for (Phylo_Node*& neighbour : node.v) numbering.Renew(neighbour, tree.nodes);
    numbering.Renew(node.anc, tree.nodes);
  }
  for (Phylo_Edge& edge : tree.edges) {
    Nni_Record& nni = edge.nni;
    for (Phylo_Node** const node : {&edge.left, &edge.rght, &nni.swap_node_v1, &nni.swap_node_v2,
                                    &nni.swap_node_v3, &nni.swap_node_v4}) {
      numbering.Renew(*node, tree.nodes);
    }
  }
  // The root is kept outside `nodes`, so the loop over them doesn't reach its links.
  if (tree.root_node) {
    for (Phylo_Node*& neighbour : tree.root_node->v) numbering.Renew(neighbour, tree.nodes);
  }
  numbering.Move(tree.nodes);
}

void Reassign_Edge_Nums(const Phylo_Node* a, const Phylo_Node* d, int& next, Phylo_Tree& tree) {
  Numbering numbering(tree.edges.size());
  NumberEdges(a, d, next, numbering);
  for (Phylo_Node& node : tree.nodes) {
    for (Phylo_Edge*& edge : node.b) numbering.Renew(edge, tree.edges);
  }
  if (tree.root_node) {
    for (Phylo_Edge*& edge : tree.root_node->b) numbering.Renew(edge, tree.edges);
  }
  numbering.Renew(tree.root_edge, tree.edges);
  numbering.Move(tree.edges);
}

}  // namespace sorrel
