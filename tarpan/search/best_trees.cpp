#include "tarpan/search/best_trees.hpp"

#include <algorithm>
#include <functional>
#include <utility>

#include "tarpan/likelihood/updates.hpp"
#include "tarpan/trees/taxa_hash.hpp"

namespace tarpan {

int saveBestTree(bestTreeList& list, const treeInstance& tr) {
  const std::uint64_t topology = HashOfTopology(tr);
  auto& entries = list.entries;
  auto replaced = std::ranges::find(entries, topology, &bestTreeList::Entry::topology);
  if (replaced == entries.end()) {
    if (list.count() < list.capacity) {
      entries.emplace_back();
    } else if (tr.likelihood < entries.back().tree.likelihood) {
      return 0;
    }
    replaced = entries.end() - 1;
  }
  bestTreeList::Entry entry = std::move(*replaced);
  entries.erase(replaced);
  entry.topology = topology;
  SaveTopology(tr, entry.tree);
  const auto place = std::ranges::lower_bound(
      entries, tr.likelihood, std::greater(),
      [](const bestTreeList::Entry& other) { return other.tree.likelihood; });
  return static_cast<int>(entries.insert(place, std::move(entry)) - entries.begin()) + 1;
}

void recallBestTree(const bestTreeList& list, int rank, treeInstance& tr) {
  RecallTopology(list.entries.at(rank - 1).tree, tr);
  onlyInitrav(tr, tr.start);
}

}  // namespace tarpan
