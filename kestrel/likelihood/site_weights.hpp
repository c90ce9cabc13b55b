#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

bool IsReweighted();  // heated chains see changed site weights

// The chain's position in its run where that decides the weights, else 0.
int WeightRow(int chainId);

// Gives each position of a chain in its run a row of site weights, changed ones when the run
// reweights characters. ERROR after a message.
Status FillNumSitesOfPat();

}  // namespace kestrel
