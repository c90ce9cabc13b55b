#include "tarpan/treesets/group_tree.hpp"

#include <algorithm>
#include <cassert>

namespace tarpan {

GroupTree::GroupTree(int taxonCount)
    : parents_(taxonCount + 1), sizes_(taxonCount + 1, 1), covered_(taxonCount + 1) {
  sizes_[0] = taxonCount - 1;
}

bool GroupTree::Add(std::span<const int> taxa) {
  touched_.clear();
  for (const int taxon : taxa) {
    // Up to the first node that isn't covered yet.
    for (int node = taxon; node == taxon || covered_[node] == sizes_[node]; node = parents_[node]) {
      const int parent = parents_[node];
      if (covered_[parent] == 0) touched_.push_back(parent);
      covered_[parent] += sizes_[node];
    }
  }
  const auto isCovered = [&](int node) { return covered_[node] == sizes_[node]; };
  const auto isPart = [&](int node) { return !isCovered(node); };
  const auto around = std::ranges::find_if(touched_, isPart);
  assert(around != touched_.end());  // else the group is there already
  const bool fits = std::find_if(around + 1, touched_.end(), isPart) == touched_.end();
  if (fits) {
    const int parent = *around;
    const int group = static_cast<int>(parents_.size());
    const auto take = [&](int node) {
      if (parents_[node] == parent) parents_[node] = group;
    };
    std::ranges::for_each(taxa, take);
    for (const int node : touched_) {
      if (isCovered(node)) take(node);
    }
    parents_.push_back(parent);
    sizes_.push_back(static_cast<int>(taxa.size()));
    covered_.push_back(0);
  }
  for (const int node : touched_) covered_[node] = 0;
  return fits;
}

}  // namespace tarpan
