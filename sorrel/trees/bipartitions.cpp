/*
 * Finds the internal edges that two trees share by the way they split the common tips. One walk
 * from a tip gives each edge the set of tips behind it. Both trees take their bits from the names
 * in the first, and both walks begin at the tip of bit 0, so equal splits give equal sets.
 */
#include "sorrel/trees/bipartitions.hpp"

#include <algorithm>
#include <bit>
#include <map>
#include <string_view>
#include <unordered_map>

namespace sorrel {
namespace {

TipSet CollectTips(const Phylo_Node* a, const Phylo_Node* d, const Phylo_Edge* edge,
                   const std::vector<int>& tips, std::vector<TipSet>& sets) {
  // Still empty here; the copy brings the number of words that the union below needs.
  TipSet set = sets[edge->num];
  if (d->is_tip) {
    if (tips[d->num] >= 0) set.Add(tips[d->num]);
  } else {
    for (int slot = 0; slot < 3; ++slot) {
      if (d->v[slot] != a) set |= CollectTips(d, d->v[slot], d->b[slot], tips, sets);
    }
  }
  sets[edge->num] = set;
  return set;
}

}  // namespace

int TipSet::Count() const {
  int count = 0;
  for (const std::uint64_t word : words_) count += std::popcount(word);
  return count;
}

TipSet& TipSet::operator|=(const TipSet& other) {
  // Both sets must be made for the same number of tips.
  for (std::size_t i = 0; i < words_.size(); ++i) words_[i] |= other.words_[i];
  return *this;
}

std::vector<TipSet> Get_Bip(const Phylo_Tree& tree, const std::vector<int>& tips) {
  std::vector<TipSet> sets(tree.edges.size(), TipSet(*std::ranges::max_element(tips) + 1));
  // Some tip must have bit 0, since the walk begins there. Its own bit gets into no set.
  const auto start = std::ranges::find(tips, 0) - tips.begin();
  const Phylo_Node& tip = tree.nodes[start];
  CollectTips(&tip, tip.v[0], tip.b[0], tips, sets);
  return sets;
}

int Compare_Bip(Phylo_Tree& tree1, Phylo_Tree& tree2, double min_len) {
  std::unordered_map<std::string_view, int> bits;
  for (int tip = 0; tip < tree1.n_taxa; ++tip) {
    const Phylo_Node& node = tree1.nodes[tip];
    // The size before the insertion is the next free bit. A name that comes twice keeps its first
    // bit.
    if (node.common_tip) bits.emplace(node.name, static_cast<int>(bits.size()));
  }
  const int tips = static_cast<int>(bits.size());
  if (tips < 4) return 0;  // no edge has two of them on both sides

  const auto collect = [&](const Phylo_Tree& tree) {
    std::vector<int> bitsOfTips;
    for (int tip = 0; tip < tree.n_taxa; ++tip) {
      const Phylo_Node& node = tree.nodes[tip];
      // A common tip of either tree must have its name among the common tips of `tree1`, or `at`
      // throws.
      bitsOfTips.push_back(node.common_tip ? bits.at(node.name) : -1);
    }
    return Get_Bip(tree, bitsOfTips);
  };
  const auto counts = [&](const Phylo_Edge& edge, const TipSet& set) {
    // Both sides need two common tips: of 6 tips, sets of 2 to 4 pass.
    return edge.len > min_len && set.Count() > 1 && set.Count() < tips - 1;
  };
  const std::vector<TipSet> sets1 = collect(tree1);
  const std::vector<TipSet> sets2 = collect(tree2);
  std::map<TipSet, Phylo_Edge*> edges2;
  for (Phylo_Edge& edge : tree2.edges) {
    // With tips left out, two edges can have the same set; the first one stays in the map.
    if (counts(edge, sets2[edge.num])) edges2.emplace(sets2[edge.num], &edge);
  }
  int shared = 0;
  for (Phylo_Edge& edge : tree1.edges) {
    const TipSet& set = sets1[edge.num];
    const auto match = counts(edge, set) ? edges2.find(set) : edges2.end();
    if (match == edges2.end()) continue;
    ++edge.bip_score;
    ++match->second->bip_score;
    ++shared;
  }
  return shared;
}

}  // namespace sorrel
