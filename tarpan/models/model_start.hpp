#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Gives every partition its complete start model, whatever it had before, and passes it to the
// threads. The alignment is compressed and dealt out.
void initModel(treeInstance& tr, const analysisDef& adef);

// Puts what is fitted to a tree (exchangeabilities, gamma shapes, invariable sites) back to its
// start values. Frequencies and CAT categories stay.
void ResetParameters(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan
