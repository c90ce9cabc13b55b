#pragma once

#include <array>
#include <string>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The models for paired columns, by `secondaryModel`. Those that end in " (GTR)" are chosen by the
// name before it.
inline constexpr std::array<const char*, 21> secondaryModelList = {
    "S6A (GTR)", "S6B",  "S6C",  "S6D",  "S6E",  "S7A (GTR)", "S7B",  "S7C",  "S7D",  "S7E", "S7F",
    "S16 (GTR)", "S16A", "S16B", "S16C", "S16D", "S16E",      "S16F", "S16I", "S16J", "S16K"};

// The data type of a partition as reports call it.
std::string getDataTypeString(const treeInstance& tr, int model);

}  // namespace tarpan
