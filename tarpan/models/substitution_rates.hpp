#pragma once

#include <span>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

inline constexpr double RATE_MIN = 1e-7;
inline constexpr double RATE_MAX = 1e6;

// Start values of free exchangeabilities: 0.5, and 1 for the last, which the others are relative
// to.
void setRates(std::span<double> rates);

// Gives every partition the exchangeabilities that its model starts from. Protein partitions with a
// fixed table get theirs in initReversibleGTR.
void initRateMatrix(treeInstance& tr);

}  // namespace tarpan
