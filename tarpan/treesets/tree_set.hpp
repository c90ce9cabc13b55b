#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <vector>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"
#include "tarpan/trees/bipartitions.hpp"

namespace tarpan {

// Many trees with all taxa, as their splits.
struct TreeSet {
  bipartitionHashTable splits;
  std::vector<std::vector<int>> trees;  // the splits of each tree

  void Add(const treeInstance& tr) { trees.push_back(splits.Insert(tr)); }
  int Size() const { return static_cast<int>(trees.size()); }
  // In how many trees each split occurs.
  std::vector<int> Supports() const;
};

// Where each split occurs, in the order of the trees.
class SplitPlaces {
 public:
  struct Place {
    int tree = 0;
    int index = 0;  // among the splits of the tree
  };
  SplitPlaces() = default;
  SplitPlaces(std::span<const std::vector<int>> trees, int splitCount);

  std::span<const Place> Of(int split) const {
    return std::span(places_).subspan(ends_[split], ends_[split + 1] - ends_[split]);
  }

 private:
  std::vector<std::size_t> ends_;  // of the splits' places, one after the other
  std::vector<Place> places_;
};

// The share of the trees in percent, as a whole number.
int Percent(int count, int trees);

// Reads a file of trees. One that lacks taxa ends the run with a message.
TreeSet ReadTreeSet(treeInstance& tr, const std::string& path, const analysisDef& adef);

}  // namespace tarpan
