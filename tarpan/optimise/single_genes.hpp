#pragma once

#include <functional>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Whether the partitions have nothing in common but the tree, so that each can be fitted alone.
bool AreGenesIndependent(const treeInstance& tr);

// Calls fit(gene) for each partition, with a tree of its own that has the partition's data, lengths
// and model, and evaluated. Puts what it has fitted into `tr` and evaluates that. Several genes can
// be fitted at the same time.
void FitEachGene(treeInstance& tr, const std::function<void(treeInstance& gene)>& fit);

}  // namespace tarpan
