#pragma once

#include <cstdint>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Stands for a set of taxa. That of two sets without a common taxon is the exclusive or of theirs.
using TaxaHash = std::uint64_t;  // 0: none

// The taxa behind each record of the tree, by its place in `storage.nodes`. With `onlyConstrained`
// those that a constraint tree (-g) lacks don't count.
std::vector<TaxaHash> TaxaBehindRecords(const treeInstance& tr, bool onlyConstrained);

// Stands for the topology of a tree with all taxa, whatever its records and `start` are.
std::uint64_t HashOfTopology(const treeInstance& tr);

}  // namespace tarpan
