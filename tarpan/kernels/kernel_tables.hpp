/*
 * Declares one array of kernel sets for each data type, which a rate model's number indexes.
 */
#pragma once

#include <array>

#include "tarpan/kernels/frame.hpp"

namespace tarpan {

using RateModelKernels = std::array<KernelSet, 3>;  // CAT, GAMMA, GAMMA_I

extern const RateModelKernels binaryKernels, dnaKernels, proteinKernels, sixteenPairKernels,
    sixPairKernels, sevenPairKernels, multiStateKernels;

}  // namespace tarpan
