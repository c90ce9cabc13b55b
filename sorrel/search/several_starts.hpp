#pragma once

#include <functional>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Runs `climb`, which moves lengths and parameters uphill. Where both slow and invariable sites can
// explain the same, it is run again from a model without either, and the highest point is kept.
void ClimbFromSeveralStarts(Phylo_Tree& tree, const std::function<void()>& climb);

}  // namespace sorrel
