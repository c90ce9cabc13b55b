#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Finds the taxa that the outgroup names mean. Ends the run when there is none of a name.
void FindOutgroups(treeInstance& tr);

// Ends the run when the partitions can't be computed together, or not with these options. Tells how
// free protein rates are fitted.
void CheckPartitions(const treeInstance& tr);

}  // namespace tarpan
