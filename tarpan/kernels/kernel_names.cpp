/*
 * Finds the kernels for a data type and a rate model by two array lookups, without a fallback for
 * other numbers.
 */
#include "tarpan/kernels/kernel_names.hpp"

#include <array>
#include <cassert>

#include "tarpan/kernels/kernel_tables.hpp"

namespace tarpan {

const KernelSet& PickKernels(int dataType, int rateModel) {
  // The position is the data type: 2 with rate model 1 gives the GAMMA set of proteinKernels.
  static constexpr std::array<const RateModelKernels*, 7> kTypes = {
      &binaryKernels,  &dnaKernels,       &proteinKernels,   &sixteenPairKernels,
      &sixPairKernels, &sevenPairKernels, &multiStateKernels};
  assert(dataType >= 0 && dataType < static_cast<int>(kTypes.size()));
  assert(rateModel >= 0 && rateModel < 3);
  return (*kTypes[dataType])[rateModel];
}

}  // namespace tarpan
