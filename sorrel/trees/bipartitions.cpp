#include "sorrel/trees/bipartitions.hpp"

#include <bit>
#include <map>
#include <numeric>
#include <unordered_map>

namespace sorrel {
namespace {

Tip_Set CollectTips(const Phylo_Node* a, const Phylo_Node* d, const Phylo_Edge* edge,
                    const std::vector<int>& tips, std::vector<Tip_Set>& sets) {
  Tip_Set set(static_cast<int>(tips.size()));
  if (d->is_tip) {
    set.Add(tips[d->num]);
  } else {
    for (int slot = 0; slot < 3; ++slot) {
      if (d->v[slot] != a) set |= CollectTips(d, d->v[slot], d->b[slot], tips, sets);
    }
  }
  sets[edge->num] = set;
  return set;
}

}  // namespace

int Tip_Set::Count() const {
  int count = 0;
  for (const std::uint64_t word : words_) count += std::popcount(word);
  return count;
}

Tip_Set& Tip_Set::operator|=(const Tip_Set& other) {
  for (std::size_t i = 0; i < words_.size(); ++i) words_[i] |= other.words_[i];
  return *this;
}

std::vector<Tip_Set> Get_Bip(const Phylo_Tree& tree, const std::vector<int>& tips) {
  std::vector<Tip_Set> sets(tree.edges.size(), Tip_Set(tree.n_taxa));
  int start = 0;  // the node whose bit is 0
  while (tips[start] != 0) ++start;
  const Phylo_Node& tip = tree.nodes[start];
  CollectTips(&tip, tip.v[0], tip.b[0], tips, sets);
  return sets;
}

void Compare_Bip(Phylo_Tree& tree1, Phylo_Tree& tree2) {
  std::vector<int> tips1(tree1.n_taxa);
  std::iota(tips1.begin(), tips1.end(), 0);
  std::unordered_map<std::string, int> numbers;
  for (const int tip : tips1) numbers.emplace(tree1.nodes[tip].name, tip);
  std::vector<int> tips2;
  for (int tip = 0; tip < tree2.n_taxa; ++tip) tips2.push_back(numbers.at(tree2.nodes[tip].name));

  const std::vector<Tip_Set> sets1 = Get_Bip(tree1, tips1);
  const std::vector<Tip_Set> sets2 = Get_Bip(tree2, tips2);
  std::map<Tip_Set, Phylo_Edge*> edges2;
  for (Phylo_Edge& edge : tree2.edges) {
    if (!edge.rght->is_tip) edges2.emplace(sets2[edge.num], &edge);
  }
  for (Phylo_Edge& edge : tree1.edges) {
    const auto match = edge.rght->is_tip ? edges2.end() : edges2.find(sets1[edge.num]);
    if (match == edges2.end()) continue;
    ++edge.bip_score;
    ++match->second->bip_score;
  }
}

}  // namespace sorrel
