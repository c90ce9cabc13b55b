#pragma once

#include <functional>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Optimises the lengths one at a time, until all of them gain less than `tolerance` together.
void OptimiseLengths(Phylo_Tree& tree, double tolerance);

// Moves the exchangeabilities that are optimised together to their best values.
void FitRates(Phylo_Tree& tree);

// Moves all that is optimised on a fixed topology, lengths and parameters, together. They can stand
// in for each other, so what is best for one at a time may be far from the best for all.
void FitTogether(Phylo_Tree& tree);

// Moves all of it uphill until nothing more is gained. `report` is called whenever lengths have
// been optimised. The likelihood must be up to date.
void ClimbFromHere(
    Phylo_Tree& tree, const std::function<void()>& report = [] {});

}  // namespace sorrel
