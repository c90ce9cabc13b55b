#pragma once

#include <span>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

void Print_Square_Matrix_Generic(int n, std::span<const double> matrix);

// An amino-acid matrix and its frequencies as lines of source text.
void Print_Qmat_AA(std::span<const double> exchangeabilities, std::span<const double> pi);

// The frequencies of the tree's model, a line for each state.
void Print_Freq(const Phylo_Tree& tree);

}  // namespace sorrel
