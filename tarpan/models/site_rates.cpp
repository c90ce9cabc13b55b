#include "tarpan/models/site_rates.hpp"

#include <cassert>
#include <cstddef>
#include <span>

namespace tarpan {
namespace {

// Makes the mean rate over all columns of these partitions 1.
void ScaleRates(const compressedAlignment& cdta, std::span<partitionInfo> partitions) {
  double columns = 0.0;
  double sum = 0.0;
  for (const partitionInfo& partition : partitions) {
    for (int i = partition.lower; i < partition.upper; ++i) {
      columns += cdta.patternWeight[i];
      sum += cdta.patternWeight[i] * partition.perSiteRates[cdta.rateCategory[i]];
    }
  }
  if (sum == 0.0) return;  // a bootstrap may have drawn no column
  for (partitionInfo& partition : partitions) {
    for (double& rate : partition.perSiteRates) rate *= columns / sum;
  }
}

}  // namespace

void updatePerSiteRates(treeInstance& tr, bool scaleRates) {
  compressedAlignment& cdta = tr.cdta;
  const std::span<partitionInfo> partitions = tr.partitionData;
  if (scaleRates && !tr.multiBranch) ScaleRates(cdta, partitions);
  if (scaleRates && tr.multiBranch) {
    for (std::size_t model = 0; model < partitions.size(); ++model) {
      ScaleRates(cdta, partitions.subspan(model, 1));
    }
  }

  cdta.patternRate.resize(static_cast<std::size_t>(cdta.endsite));
  for (const partitionInfo& partition : partitions) {
    for (int i = partition.lower; i < partition.upper; ++i) {
      assert(cdta.rateCategory[i] < partition.numberOfCategories);
      cdta.patternRate[i] = partition.perSiteRates[cdta.rateCategory[i]];
    }
  }
  CopySiteValues(tr);
}

}  // namespace tarpan
