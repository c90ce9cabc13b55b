/*
 * Tells from data type and model whether a partition's rates are free parameters, and scales only
 * such rates for output.
 */
#include "tarpan/records/fitted_rates.hpp"

namespace tarpan {

bool HasFittedRates(const treeData& tr, const partitionInfo& partition) {
  switch (partition.dataType) {
    case BINARY_DATA:
      return false;
    case AA_DATA:
      return partition.protModels == GTR || partition.protModels == GTR_UNLINKED;
    case GENERIC_32:
      return tr.multiStateModel == GTR_MULTI_STATE;
    default:
      return true;
  }
}

std::vector<double> RelativeRates(const treeData& tr, const partitionInfo& partition) {
  std::vector<double> rates = partition.substitutionRates;
  if (!HasFittedRates(tr, partition)) return rates;
  // Fitted rates 2, 6, 4 come out as 0.5, 1.5, 1. The vector must not be empty here.
  const double unit = rates.back();
  for (double& rate : rates) rate /= unit;
  return rates;
}

}  // namespace tarpan
