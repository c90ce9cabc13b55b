#pragma once

namespace tarpan {

struct treeInstance;

// Finds out which taxa have data in which partition: `taxaWithData`, and with a set of branch
// lengths for each partition `coveredPartitions`.
void FindCoverage(treeInstance& tr);

}  // namespace tarpan
