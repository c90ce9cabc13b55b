#pragma once

#include "tarpan/alignment/character_file.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Reads the taxon names and the rows of the alignment, as state codes, from behind the header. The
// columns have their partitions.
void getdata(CharacterFile& file, treeInstance& tr);

}  // namespace tarpan
