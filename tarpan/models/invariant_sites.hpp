#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

inline constexpr double INVAR_MIN = 0.0001;
inline constexpr double INVAR_MAX = 0.9999;

// Finds the patterns that could be without any change and the state that each of them has, and
// counts them.
void genericInvariant(treeInstance& tr);

// Starts the proportion of invariable sites of every partition from the share of these patterns.
void StartInvariantProportions(treeInstance& tr);

}  // namespace tarpan
