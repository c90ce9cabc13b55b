#pragma once

#include <span>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Frequencies of the model's states in the compressed data of these divisions, which have the same
// states. An ambiguous entry counts in equal parts for the states that it allows; doublets and
// codons have the frequencies that their nucleotides make.
std::vector<KesFlt> GetEmpiricalFreqs(std::span<const int> divisions);

}  // namespace kestrel
