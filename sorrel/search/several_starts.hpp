#pragma once

#include <functional>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Gives all parameters that are estimated the values with which the model is simplest. The lengths
// over all sites stay.
void LeaveOutEstimates(Phylo_Tree& tree);

// The likelihood of a topology may have several peaks. This climbs one with `climb`, from where the
// tree stands, then tries others from the best fits of simpler models, and keeps the highest.
void ClimbFromSeveralStarts(Phylo_Tree& tree, const std::function<void()>& climb);

}  // namespace sorrel
