#pragma once

#include "tarpan/kernels/frame.hpp"

namespace tarpan {

// The kernels by data type (binary, DNA, protein, pairs with 16, 6 and 7 states, multi-state) and
// rate model (CAT, GAMMA, GAMMA_I), both numbered as in the records. Picked once for a partition.
const KernelSet& PickKernels(int dataType, int rateModel);

}  // namespace tarpan
