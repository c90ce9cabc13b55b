/*
 * Compares trees and looks up splits through sets of tips. One group of functions derives the sets
 * behind node slots or edges and counts, weighs or matches them; another matches tips by name
 * between trees. Tips are the first `n_taxa` nodes, and a tip's number is its place in a set.
 */
#include "sorrel/toolbox/trees/bipartition_search.hpp"

#include <algorithm>
#include <numeric>
#include <utility>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

using TipLists = std::vector<std::array<TipSet, 3>>;

std::vector<int> AllTips(const Phylo_Tree& tree) {
  std::vector<int> tips(tree.n_taxa);
  std::iota(tips.begin(), tips.end(), 0);
  return tips;
}

TipSet Complement(const TipSet& set, int tips) {
  TipSet rest(tips);
  for (int tip = 0; tip < tips; ++tip) {
    if (!set.Has(tip)) rest.Add(tip);
  }
  return rest;
}

// Fills the lists at both ends of every edge from `a` on through its neighbour in `slot`.
void FillLists(const Phylo_Node* a, int slot, int tips, TipLists& lists) {
  const Phylo_Node* const d = a->v[slot];
  TipSet behind(tips);
  // A tip has its one neighbour in slot 0, so this value stands when the loop doesn't run.
  int back = 0;
  if (d->is_tip) {
    behind.Add(d->num);
  } else {
    for (int next = 0; next < 3; ++next) {
      if (d->v[next] == a) {
        back = next;
        continue;
      }
      FillLists(d, next, tips, lists);
      behind |= lists[d->num][next];
    }
  }
  lists[a->num][slot] = behind;
  // Looking back from `d`, one sees just the tips that are not behind it.
  lists[d->num][back] = Complement(behind, tips);
}

int CountLongEdges(double min_len, const Phylo_Tree& tree) {
  return static_cast<int>(std::ranges::count_if(tree.edges, [min_len](const Phylo_Edge& edge) {
    // Testing the right end alone relies on edges that keep their tip there.
    return !edge.rght->is_tip && edge.len > min_len;
  }));
}

}  // namespace

TipLists Get_List_Of_Reachable_Tips(const Phylo_Tree& tree) {
  const TipSet none(tree.n_taxa);
  TipLists lists(tree.nodes.size(), {none, none, none});
  FillLists(&tree.nodes[0], 0, tree.n_taxa, lists);
  return lists;
}

int Compare_List_Of_Reachable_Tips(const TipSet& a, const TipSet& b) {
  TipSet both = a;
  both |= b;
  // Shared tips are counted twice in the sum but once in the union: {0, 1, 2} and {2, 3} give 3 +
  // 2 - 4 = 1.
  return a.Count() + b.Count() - both.Count();
}

void Sort_Edges_Depth(const Phylo_Tree& tree, std::vector<Phylo_Edge*>& edges) {
  const std::vector<TipSet> sets = Get_Bip(tree, AllTips(tree));
  const auto weight = [&](const Phylo_Edge* edge) {
    const int tips = sets[edge->num].Count();
    // The product is the same from either side and grows towards the middle: with 6 tips, 1 * 5 =
    // 5 for a tip's edge and 2 * 4 = 8 for a pair's.
    return tips * (tree.n_taxa - tips);
  };
  for (std::size_t i = 0; i < edges.size(); ++i) {
    for (std::size_t j = i + 1; j < edges.size(); ++j) {
      if (weight(edges[j]) < weight(edges[i])) std::swap(edges[i], edges[j]);
    }
  }
}

double Compare_Bip_On_Existing_Edges(double min_len, Phylo_Tree& tree1, Phylo_Tree& tree2) {
  const int edges1 = CountLongEdges(min_len, tree1);
  const int edges2 = CountLongEdges(min_len, tree2);
  const double shared = Compare_Bip(tree1, tree2, min_len);
  Sorrel_Printf("\n. rf= %f n_edges1=%d n_edges2=%d", shared, edges1, edges2);
  const int fewer = std::min(edges1, edges2);
  // Dividing by the smaller count means that a tree isn't charged for having fewer long edges: 1
  // shared edge among 2 and 3 gives 1 - 1/2 = 0.5.
  return fewer == 0 ? 0.0 : 1.0 - shared / fewer;
}

int Find_Bipartition(std::span<const std::string> names, const Phylo_Tree& tree) {
  TipSet wanted(tree.n_taxa);
  for (int tip = 0; tip < tree.n_taxa; ++tip) {
    if (std::ranges::find(names, tree.nodes[tip].name) != names.end()) wanted.Add(tip);
  }
  // A name given twice also ends here, as the set holds its tip once.
  if (wanted.Count() != static_cast<int>(names.size())) return 0;  // some are not in the tree
  int sides = 0;
  for (const TipSet& set : Get_Bip(tree, AllTips(tree))) {
    if (set == wanted) ++sides;
    // Get_Bip gives one side of each edge, so the other has to be tried as well.
    if (Complement(set, tree.n_taxa) == wanted) ++sides;
  }
  return sides;
}

void Find_Common_Tips(Phylo_Tree& tree1, Phylo_Tree& tree2) {
  const auto tipsOf = [](Phylo_Tree& tree) {
    const std::span<Phylo_Node> tips(tree.nodes.data(), tree.n_taxa);
    for (Phylo_Node& tip : tips) tip.common_tip = false;
    return tips;
  };
  const std::span<Phylo_Node> tips2 = tipsOf(tree2);
  // Both trees are cleared before the first match is marked; clearing the second one later would
  // wipe marks.
  for (Phylo_Node& tip : tipsOf(tree1)) {
    const auto match = std::ranges::find(tips2, tip.name, &Phylo_Node::name);
    if (match != tips2.end()) tip.common_tip = match->common_tip = true;
  }
}

void Binary_Decomposition(int value, std::span<int> bits) {
  // Digits beyond the span are dropped: 19 gives 1, 1, 0 in three places. The span must not be
  // longer than an int has bits.
  for (std::size_t k = 0; k < bits.size(); ++k) bits[k] = value >> k & 1;
}

}  // namespace sorrel
