#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Refuses equal taxon names.
void CheckTaxonNames(const treeInstance& tr);

// Refuses equal taxon names and sequences without any data. Warns about equal sequences and about
// columns without data, and writes an alignment without them (once: existing files stay).
void checkSequences(const treeInstance& tr, const analysisDef& adef);

// Warns about protein partitions that look like DNA.
void WarnAboutNucleotides(const treeInstance& tr);

}  // namespace tarpan
