#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"

namespace kestrel {

Status ProcessStdChars(Seed& seed);  // tables and frequencies of all standard characters
// Copy 0 of chains from up to to. Those that the user has given can be kept.
void FillStdStateFreqs(int chainFrom, int chainTo, Seed& seed, bool keepGiven = NO);

}  // namespace kestrel
