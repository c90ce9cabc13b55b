#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Refuses equal taxon names.
void CheckTaxonNames(const treeInstance& tr);

// Refuses equal taxon names and sequences without any data. Warns about equal sequences and about
// columns without data, and writes an alignment without them (once: existing files stay).
void checkSequences(const treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan
