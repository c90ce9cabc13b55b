#pragma once

#include <span>
#include <string>

namespace sorrel {

// Reads 190 exchangeabilities (below the diagonal, row by row) and 20 frequencies that sum to 1.
// The run ends when the file holds anything else. `file_name` becomes the name of the file that
// opened.
void GetDaa(std::span<double> exch, std::span<double> pi, std::string& file_name);

// The rate matrix of n states, with its own mean rate, for the exchangeabilities above the
// diagonal, which are made relative to the last one. The run ends when that one is 0.
void Update_Qmat_Generic(std::span<double> rates, std::span<const double> pi, int n,
                         std::span<double> qmat);

}  // namespace sorrel
