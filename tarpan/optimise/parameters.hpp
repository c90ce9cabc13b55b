#pragma once

#include <cstddef>
#include <vector>

#include "tarpan/optimise/linked_search.hpp"

namespace tarpan {

// Each of these fits one kind of parameter and leaves `likelihood` and `perPartitionLH` up to date,
// but not the vectors. A group never ends below the likelihood that it starts from.

// The exchangeabilities, one after the other. All partitions of the groups have the same number of
// states and, with tied exchangeabilities, the same classes.
void optRates(treeInstance& tr, const std::vector<linkedGroup>& groups);
// The shape of the gamma distribution of each partition.
void optAlpha(treeInstance& tr);
// The proportion of invariable sites of each partition.
void optInvar(treeInstance& tr);

// Gives fitted exchangeabilities a mean of 1 and makes the branches longer instead. So the shortest
// branch that there can be is short for every matrix, and each exchangeability can be the smallest.
// Where a fixed matrix shares the lengths, nothing changes. Leaves the vectors up to date as well.
void ScaleRates(treeInstance& tr);

// Sets an exchangeability and those that are tied to it.
void setRateModel(partitionInfo& partition, double rate, std::size_t position);

// Whether there are protein partitions and all of them estimate one matrix together, or each its
// own.
bool AAisGTR(const treeInstance& tr);
bool AAisUnlinkedGTR(const treeInstance& tr);

}  // namespace tarpan
