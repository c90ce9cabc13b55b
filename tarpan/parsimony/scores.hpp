#pragma once

#include <cstdint>
#include <vector>

#include "tarpan/parsimony/packed_sites.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Computes the sets of all records of the tree that hangs on the tip `start`.
void ComputeAllSets(const treeInstance& tr, std::vector<PackedBlock>& blocks);

// The number of changes that the tree needs. All sets are up to date.
std::int64_t evaluateParsimony(const treeInstance& tr, const std::vector<PackedBlock>& blocks);

// The changes that it costs to put what `subtree` sees into a branch whose ends see a and b.
int InsertionCost(const std::vector<PackedBlock>& blocks, nodeptr subtree, nodeptr a, nodeptr b);

// Puts p, whose ring neighbours are free, into the branch at q, and brings all sets up to date:
// those of this tree and of what hangs on p.
void insertParsimony(const treeInstance& tr, std::vector<PackedBlock>& blocks, nodeptr p,
                     nodeptr q);

// Takes p out of the tree with all that hangs on it, and joins its two other neighbours. The sets
// of what stays are up to date afterwards.
void removeNodeParsimony(const treeInstance& tr, std::vector<PackedBlock>& blocks, nodeptr p);

}  // namespace tarpan
