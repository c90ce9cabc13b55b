#pragma once

#include <vector>

#include "tarpan/optimise/linked_search.hpp"

namespace tarpan {

// Each of these fits one kind of parameter and leaves `likelihood` and `perPartitionLH` up to date,
// but not the vectors. A group never ends below the likelihood that it starts from.

// The exchangeabilities, one after the other, and with the last, which is their unit, the branch
// lengths. All partitions of the groups have the same number of
// states and, with tied exchangeabilities, the same classes.
void optRates(treeInstance& tr, const std::vector<linkedGroup>& groups);
// The shape of the gamma distribution of each partition.
void optAlpha(treeInstance& tr);
// The proportion of invariable sites of each partition.
void optInvar(treeInstance& tr);

// Whether there are protein partitions and all of them estimate one matrix together, or each its
// own.
bool AAisGTR(const treeInstance& tr);
bool AAisUnlinkedGTR(const treeInstance& tr);

}  // namespace tarpan
