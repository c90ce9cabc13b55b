#include "tarpan/search/best_trees.hpp"

#include <algorithm>
#include <functional>
#include <utility>

#include "tarpan/likelihood/updates.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/taxa_hash.hpp"

namespace tarpan {

namespace {

// The ends of the saved branches that the tree doesn't have, by their places among the records.
std::vector<std::uint8_t> ChangedBranches(const savedTopology& saved, const treeInstance& tr) {
  const treeNode* const first = tr.storage.nodes.data();
  std::vector<std::uint8_t> hasChanged(tr.storage.nodes.size());
  const double* z = saved.z.data();
  for (std::size_t i = 0; i < saved.links.size(); i += 2, z += tr.numBranches) {
    const nodeptr p = saved.links[i], q = saved.links[i + 1];
    if (p->back == q && std::equal(z, z + tr.numBranches, p->z)) continue;
    hasChanged[p - first] = hasChanged[q - first] = 1;
  }
  return hasChanged;
}

}  // namespace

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
  const savedTopology& saved = list.entries.at(rank - 1).tree;
  // Ways out of a constraint leave trees behind whose vectors were never computed.
  if (tr.multiGene || !HasFreeMoves(tr)) {
    RecallTopology(saved, tr);
    onlyInitrav(tr, tr.start);
    return;
  }
  const std::vector<std::uint8_t> hasChanged = ChangedBranches(saved, tr);
  RecallTopology(saved, tr);
  UpdateChanged(tr, tr.start, hasChanged);
}

}  // namespace tarpan
