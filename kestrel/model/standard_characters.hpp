#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"

namespace kestrel {

Status ProcessStdChars(Seed& seed);  // tables and frequencies of all standard characters
void FillStdStateFreqs(int chainFrom, int chainTo, Seed& seed);  // copy 0 of chains from up to to

}  // namespace kestrel
