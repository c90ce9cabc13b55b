#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Moves the exchangeabilities that are optimised together to their best values.
void FitRates(Phylo_Tree& tree);

// Moves all that is optimised on a fixed topology, lengths and parameters, together. They can stand
// in for each other, so what is best for one at a time may be far from the best for all.
void FitTogether(Phylo_Tree& tree);

}  // namespace sorrel
