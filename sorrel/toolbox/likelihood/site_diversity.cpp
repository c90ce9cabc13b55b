/*
 * Counts how many different states the tips behind each edge side show. A first walk from tip 0
 * fills the sides that face away from it, from the tips inwards; a second walk fills the sides
 * that look back, from tip 0 outwards. Both go through Subtree_Union, which overwrites the
 * parsimony sets in `ui`, and the counts are taken only when all sides are done. KH_Test stands
 * apart and compares two sets of log-likelihoods.
 */
#include "sorrel/toolbox/likelihood/site_diversity.hpp"

#include <bit>

#include "sorrel/base/files.hpp"

namespace sorrel {
namespace {

void Site_Diversity_Post(Phylo_Node* a, Phylo_Node* d, Phylo_Edge* b, Phylo_Tree& tree) {
  if (d->is_tip) return;
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] != a) Site_Diversity_Post(d, d->v[slot], d->b[slot], tree);
  }
  // Comes after the recursion because the union reads the sides at the far ends of the other two
  // edges.
  Subtree_Union(d, b, tree);
}

void Site_Diversity_Pre(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree) {
  if (d->is_tip) return;
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] == a) continue;
    // Here the union includes the way back to `a`. It must precede the recursion, since the next
    // node reads this side.
    Subtree_Union(d, d->b[slot], tree);
    Site_Diversity_Pre(d, d->v[slot], tree);
  }
}

std::vector<int> CountStates(const EdgeSide& side, const Phylo_Tree& tree) {
  std::vector<int> counts(tree.model->n_states);
  for (int pattern = 0; pattern < tree.n_patterns; ++pattern) {
    const int states = std::popcount(static_cast<std::uint32_t>(side.ui[pattern]));
    // Entry 0 stands for one state: the mask 5 has two bits and counts in entry 1. A mask must
    // have at least one bit, or the index would be -1.
    counts[states - 1] += tree.data->wght[pattern];
  }
  return counts;
}

void Print_Diversity_Pre(const Phylo_Node* a, const Phylo_Node* d, const Phylo_Edge& b,
                         std::FILE* stream) {
  if (d->is_tip) return;
  // The walk leads away from tip 0, so the end at `d` tells which side to print.
  const bool isRght = d == b.rght;
  const std::vector<int>& counts = isRght ? b.div_rght : b.div_left;
  for (std::size_t k = 0; k < counts.size(); ++k) {
    Sorrel_Fprintf(stream, "%4d %d %2d %4d\n", b.num, isRght ? 1 : 0, static_cast<int>(k),
                   counts[k]);
  }
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] != a) Print_Diversity_Pre(d, d->v[slot], *d->b[slot], stream);
  }
}

}  // namespace

void Subtree_Union(Phylo_Node* node, Phylo_Edge* edge, Phylo_Tree& tree) {
  // The slots of the node's other two edges, whose far sides together hold all tips behind this
  // side.
  const std::array<int, 2>& slots = node == edge->left ? edge->left_dirs : edge->rght_dirs;
  const EdgeSide& first = SideAt(*node->b[slots[0]], node->v[slots[0]]);
  const EdgeSide& second = SideAt(*node->b[slots[1]], node->v[slots[1]]);
  EdgeSide& side = SideAt(*edge, node);
  for (int pattern = 0; pattern < tree.n_patterns; ++pattern) {
    side.ui[pattern] = first.ui[pattern] | second.ui[pattern];
  }
}

void Site_Diversity(Phylo_Tree& tree) {
  Phylo_Node* const start = &tree.nodes[0];
  Site_Diversity_Post(start, start->v[0], start->b[0], tree);
  Site_Diversity_Pre(start, start->v[0], tree);
  for (Phylo_Edge& edge : tree.edges) {
    edge.div_left = CountStates(LeftSide(edge), tree);
    edge.div_rght = CountStates(RghtSide(edge), tree);
  }
}

void Print_Diversity_Header(std::FILE* stream) {
  Sorrel_Fprintf(stream, "edge side diversity count\n");
}

void Print_Diversity(std::FILE* stream, const Phylo_Tree& tree) {
  const Phylo_Node& start = tree.nodes[0];
  Print_Diversity_Pre(&start, start.v[0], *start.b[0], stream);
}

bool KH_Test(std::span<const double> a, std::span<const double> b, const Phylo_Tree& tree) {
  double difference = 0.0;
  for (int pattern = 0; pattern < tree.n_patterns; ++pattern) {
    difference += tree.data->wght[pattern] * (a[pattern] - b[pattern]);
  }
  // Equal sums give false.
  return difference > 0.0;
}

}  // namespace sorrel
