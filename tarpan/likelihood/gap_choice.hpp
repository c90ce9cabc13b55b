#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Measures whether this alignment is computed faster when sites that are undetermined in a whole
// subtree share one value there, and sets `useGappedImplementation`. Only under GAMMA.
void testGapped(treeInstance& tr);

}  // namespace tarpan
