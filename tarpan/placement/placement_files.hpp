#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "tarpan/placement/branch_records.hpp"

namespace tarpan {

// What the portable tree says of a place, and how many decimals it has.
struct placementField {
  const char* name;
  int decimals;
};

// Where the queries belong. Their numbers are indices into `queryTaxa`.
struct queryPlaces {
  using Edge = std::vector<double>;                       // the value of each field
  std::function<std::vector<int>(int branch)> queriesAt;  // whose best place it is
  std::function<std::vector<Edge>(int query)> edgesOf;    // its best places in the portable tree
  std::vector<double> pendantLengths;                     // of each query; empty without lengths
};

// Takes a text piece by piece. No name is cut in two.
using TextTaker = std::function<void(const std::string& piece)>;

// The reference tree in Newick format. Branches have their labels in brackets, or with
// `jointLabels` edge numbers in braces, where a root is back in the middle of its branch. With
// `places` the queries hang on their best branches.
void Tree2StringClassify(const treeInstance& tr, const referenceTree& reference,
                         const queryPlaces* places, bool jointLabels, const TextTaker& take);

// Writes the tree with labels, the same with the queries, and the portable tree with their places
// as JSON. Returns the paths in this order.
struct placementPaths {
  std::string originalLabelledTree, labelledTree, portableTree;
};
placementPaths WritePlacementFiles(const treeInstance& tr, const referenceTree& reference,
                                   const queryPlaces& places,
                                   std::span<const placementField> fields);

}  // namespace tarpan
