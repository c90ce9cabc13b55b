/*
 * A list of limited size holds saved topologies by falling likelihood, and a tree can be brought
 * back from it by rank. Saving looks for the entry to give up, by topology first, and then puts
 * the new one where its likelihood belongs. A rank therefore holds only until the next save.
 * Recalling restores links and lengths and then brings the vectors up to date, either all of them
 * or just those that a comparison of the two trees has marked.
 */
#include "tarpan/search/best_trees.hpp"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>
#include <utility>
#include <vector>

#include "tarpan/likelihood/updates.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/taxa_hash.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {

int saveBestTree(bestTreeList& list, const treeInstance& tr) {
  const std::uint64_t topology = HashOfTopology(tr);
  auto& entries = list.entries;
  auto replaced = std::ranges::find(entries, topology, &bestTreeList::Entry::topology);
  if (replaced == entries.end()) {
    const auto isSame = [&](const bestTreeList::Entry& other) {
      // With a least difference of 0.0 this is never true, so different topologies of equal
      // likelihood can both stay.
      return std::abs(other.tree.likelihood - tr.likelihood) < list.leastDifference;
    };
    if (std::ranges::any_of(entries, isSame)) return 0;
    if (list.count() < list.capacity) {
      entries.emplace_back();
    } else if (tr.likelihood < entries.back().tree.likelihood) {
      return 0;
    }
    replaced = entries.end() - 1;
  }
  // The entry is taken out before the search for its new place, so that the old likelihood can't
  // disturb the order.
  bestTreeList::Entry entry = std::move(*replaced);
  entries.erase(replaced);
  entry.topology = topology;
  SaveTopology(tr, entry.tree);
  // With -5.0 and -10.0 in the list, -8.0 gets index 1 and so rank 2. Among equals the new one
  // goes first.
  const auto place = std::ranges::lower_bound(
      entries, tr.likelihood, std::greater(),
      [](const bestTreeList::Entry& other) { return other.tree.likelihood; });
  return static_cast<int>(entries.insert(place, std::move(entry)) - entries.begin()) + 1;
}

void recallBestTree(const bestTreeList& list, int rank, treeInstance& tr) {
  RecallTopology(list.entries.at(rank - 1).tree, tr);
  onlyInitrav(tr, tr.start);
}

void recallSimilarTree(const bestTreeList& list, int rank, treeInstance& tr) {
  if (tr.multiGene) return recallBestTree(list, rank, tr);
  const savedTopology& saved = list.entries.at(rank - 1).tree;
  const treeNode* const first = tr.storage.nodes.data();
  std::vector<std::uint8_t> hasChanged(tr.storage.nodes.size());  // the record's branch or beyond
  const double* z = saved.z.data();
  for (std::size_t i = 0; i < saved.links.size(); i += 2, z += tr.numBranches) {
    const nodeptr p = saved.links[i], q = saved.links[i + 1];
    // Lengths are compared exactly, since even a tiny change puts vectors out of date. This has to
    // be done before RecallTopology overwrites the links.
    if (p->back == q && std::equal(z, z + tr.numBranches, p->z)) continue;
    hasChanged[p - first] = hasChanged[q - first] = 1;
  }
  RecallTopology(saved, tr);
  // Children come before their parents, so a mark set on `p->back` is there when the parent looks
  // at its own two records. In this way a change travels up to the start.
  for (const nodeptr p : PostOrder(tr.start->back)) {
    if (isTip(p->number, tr.mxtips)) continue;
    if (!hasChanged[p->next - first] && !hasChanged[p->next->next - first]) continue;
    hasChanged[p->back - first] = 1;
    getxnode(p->next);  // so that the vector is made anew
  }
  newviewGeneric(tr, tr.start->back);
}

}  // namespace tarpan
