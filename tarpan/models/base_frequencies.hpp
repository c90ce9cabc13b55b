#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Sets the frequencies of every partition: counted in the data, or equal ones for the simple
// multi-state models. Ends the run when DNA or binary data lack a state.
void baseFrequenciesGTR(treeInstance& tr);

}  // namespace tarpan
