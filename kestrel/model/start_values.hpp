#pragma once

#include <span>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"

namespace kestrel {

void AllocateNormalParams();  // rows for the values of all parameters

// Start values of all that aren't trees, copy 0 of chains fromChain up to toChain.
Status FillNormalParams(Seed& seed, int fromChain, int toChain);

// Frequencies of the states in the data of these divisions, which have the same states.
std::vector<KesFlt> GetEmpiricalFreqs(std::span<const int> divisions);

}  // namespace kestrel
