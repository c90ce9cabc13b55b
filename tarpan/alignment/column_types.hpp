#pragma once

#include <cstdint>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// For each column, from 1.
std::vector<std::uint8_t> DataTypesOfColumns(const treeInstance& tr);
std::vector<std::uint8_t> UndeterminedCodes(const treeInstance& tr);

}  // namespace tarpan
