#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Sets which exchangeabilities and which frequencies of paired columns are one parameter, as
// `secondaryModel` wants it. Other partitions stay as they are. Ends the run when that model has no
// definition.
void setupSecondaryStructureSymmetries(treeInstance& tr);

}  // namespace tarpan
