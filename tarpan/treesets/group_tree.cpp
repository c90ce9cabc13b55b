#include "tarpan/treesets/group_tree.hpp"

namespace tarpan {

GroupTree::GroupTree(int taxonCount)
    : parents_(taxonCount + 1), sizes_(taxonCount + 1, 1), visits_(taxonCount + 1) {
  sizes_[0] = taxonCount - 1;
}

// A group fits if it puts together whole nodes that have the same parent. Each of its taxa shows
// one: the largest node around it that isn't larger than the group.
bool GroupTree::Add(std::span<const int> taxa) {
  const int size = static_cast<int>(taxa.size());
  int parent = -1;
  int together = 0;
  parts_.clear();
  ++visit_;
  for (int node : taxa) {
    while (visits_[node] != visit_) {
      visits_[node] = visit_;
      const int up = parents_[node];
      if (sizes_[up] <= size) {
        node = up;
        continue;
      }
      together += sizes_[node];
      if ((parent >= 0 && up != parent) || together > size) return false;
      parent = up;
      parts_.push_back(node);
    }
  }
  const int group = static_cast<int>(parents_.size());
  for (const int part : parts_) parents_[part] = group;
  parents_.push_back(parent);
  sizes_.push_back(size);
  visits_.push_back(0);
  return true;
}

}  // namespace tarpan
