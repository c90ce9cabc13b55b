#pragma once

#include <cstdio>
#include <span>

namespace sorrel {

// Reads 190 exchangeabilities (below the diagonal, row by row) and 20 frequencies, which are scaled
// to a sum of 1. The run ends when the file holds anything else.
void Read_Qmat(std::span<double> matrix, std::span<double> freqs, std::FILE* stream);

}  // namespace sorrel
