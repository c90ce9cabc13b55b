#pragma once

#include <string>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Reads the partitions and the columns that each of them has. `tr.rdta.sites` is known.
void parsePartitions(treeInstance& tr);

// Reads 20 x 20 exchangeabilities, row by row, and 20 frequencies.
std::vector<double> parseProteinModel(const std::string& path);

}  // namespace tarpan
