/*
 * Creates trees, links their nodes and lays edges over the links. A new tree has only numbered
 * records; LinkNodes must set the neighbours before Connect_Edges_To_Nodes_Recur walks them, and
 * Update_Dirs comes last because a newly laid edge has its sides in plain slot order. Nodes and
 * edges refer to each other by address inside the two vectors of the tree, so these must not be
 * resized once linked.
 */
#include "sorrel/trees/tree_building.hpp"

#include <algorithm>
#include <utility>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

// Gives 1 and 2 for slot 0, 0 and 2 for slot 1, and 0 and 1 for slot 2.
std::array<int, 2> OtherSlots(int slot) { return {slot == 0 ? 1 : 0, slot == 2 ? 1 : 2}; }

void OrderSides(const Phylo_Node* node, std::array<int, 2>& sides) {
  if (!node->is_tip && node->v[sides[0]]->num < node->v[sides[1]]->num) {
    std::swap(sides[0], sides[1]);
  }
}

template <class Link, class Item>
Link* Counterpart(const Link* original, std::vector<Item>& copies) {
  // A number equals the index in its vector, so it finds the matching record in the other tree; an
  // empty slot stays empty.
  return original == nullptr ? nullptr : &copies[original->num];
}

}  // namespace

std::unique_ptr<Phylo_Tree> Make_Tree(int n) {
  auto tree = std::make_unique<Phylo_Tree>();
  tree->n_taxa = n;
  // An unrooted binary tree of n tips has n - 2 internal nodes: 4 tips give 6 nodes and 5 edges.
  // The tips come first, so an internal node has a higher number than any tip, which Prune_Subtree
  // relies on.
  tree->nodes = std::vector<Phylo_Node>(2 * n - 2);
  tree->edges = std::vector<Phylo_Edge>(2 * n - 3);
  for (int i = 0; i < 2 * n - 2; ++i) {
    tree->nodes[i].num = i;
    tree->nodes[i].is_tip = i < n;
  }
  for (int i = 0; i < 2 * n - 3; ++i) tree->edges[i].num = i;
  return tree;
}

std::unique_ptr<Phylo_Tree> Make_Tree_From_Scratch(int n, Compressed_Align& data) {
  std::unique_ptr<Phylo_Tree> tree = Make_Tree(n);
  for (int i = 0; i < n; ++i) tree->nodes[i].name = data.seqs[i].name;
  // The tree keeps only the address, so the alignment must outlive it.
  tree->data = &data;
  return tree;
}

void Free_Tree(std::unique_ptr<Phylo_Tree>& tree) { tree.reset(); }

std::vector<std::string> TipNames(const Phylo_Tree& tree) {
  std::vector<std::string> names;
  for (int i = 0; i < tree.n_taxa; ++i) names.push_back(tree.nodes[i].name);
  return names;
}

void LinkNodes(Phylo_Node* a, int slotOfA, Phylo_Node* d, int slotOfD) {
  a->v[slotOfA] = d;
  d->v[slotOfD] = a;
}

void Make_Edge_Dirs(Phylo_Edge* edge, Phylo_Node* a, Phylo_Node* d) {
  if (a == edge->rght || d == edge->left) {
    Sorrel_Printf("\n. a->num = %3d ; d->num = %3d", a->num, d->num);
    InternalError();
  }
  edge->dir_at_left = SlotOf(d, a);
  edge->dir_at_rght = SlotOf(a, d);
  if (edge->dir_at_left < 0 || edge->dir_at_rght < 0) InternalError();
  a->b[edge->dir_at_left] = edge;
  d->b[edge->dir_at_rght] = edge;
  edge->left_dirs = OtherSlots(edge->dir_at_left);
  edge->rght_dirs = OtherSlots(edge->dir_at_rght);
}

void Connect_One_Edge_To_Two_Nodes(Phylo_Node* a, Phylo_Node* d, Phylo_Edge* edge,
                                   Phylo_Tree& tree) {
  edge->num = tree.next_edge_num;
  // If the walk starts at a tip, the ends are exchanged, so that the internal node is on the left.
  edge->left = a->is_tip ? d : a;
  edge->rght = a->is_tip ? a : d;
  Make_Edge_Dirs(edge, edge->left, edge->rght);
  // The slot towards `d` is known only after Make_Edge_Dirs has found it.
  const double length = a->nbr_len[a == edge->left ? edge->dir_at_left : edge->dir_at_rght];
  edge->len = edge->saved_len = std::clamp(length, kMinLength, kMaxLength);
}

void Connect_Edges_To_Nodes_Recur(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree) {
  Connect_One_Edge_To_Two_Nodes(a, d, &tree.edges[tree.next_edge_num], tree);
  ++tree.next_edge_num;
  if (d->is_tip) return;
  for (Phylo_Node* const next : d->v) {
    // Each internal node on the way needs all three neighbours, since an empty slot would be
    // followed too.
    if (next != a) Connect_Edges_To_Nodes_Recur(d, next, tree);
  }
}

void Update_Dirs(Phylo_Tree& tree) {
  for (Phylo_Edge& edge : tree.edges) {
    OrderSides(edge.left, edge.left_dirs);
    OrderSides(edge.rght, edge.rght_dirs);
  }
}

void UpdateDirsAround(Phylo_Node* node) {
  for (Phylo_Edge* const edge : node->b) {
    OrderSides(node, node == edge->left ? edge->left_dirs : edge->rght_dirs);
  }
}

void Clean_Tree_Connections(Phylo_Tree& tree) {
  for (Phylo_Node& node : tree.nodes) {
    // The lengths in nbr_len stay, and Random_Tree gets the lengths of its new edges from them.
    node.v.fill(nullptr);
    node.b.fill(nullptr);
  }
}

void Copy_Tree(const Phylo_Tree& src, Phylo_Tree& dst) {
  // `dst` needs at least as many nodes and edges as `src`. Its numbers, saved lengths and data
  // pointer stay as they are.
  for (std::size_t i = 0; i < src.nodes.size(); ++i) {
    const Phylo_Node& from = src.nodes[i];
    Phylo_Node& to = dst.nodes[i];
    for (int slot = 0; slot < 3; ++slot) {
      to.v[slot] = Counterpart(from.v[slot], dst.nodes);
      to.b[slot] = Counterpart(from.b[slot], dst.edges);
    }
    to.nbr_len = from.nbr_len;
    to.is_tip = from.is_tip;
    to.name = from.name;
  }
  for (std::size_t i = 0; i < src.edges.size(); ++i) {
    const Phylo_Edge& from = src.edges[i];
    Phylo_Edge& to = dst.edges[i];
    to.len = from.len;
    to.left = Counterpart(from.left, dst.nodes);
    to.rght = Counterpart(from.rght, dst.nodes);
    to.dir_at_left = from.dir_at_left;
    to.dir_at_rght = from.dir_at_rght;
    to.left_dirs = from.left_dirs;
    to.rght_dirs = from.rght_dirs;
  }
  dst.next_edge_num = 0;
}

}  // namespace sorrel
