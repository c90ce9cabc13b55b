/*
 * Averages the rates of the CAT categories over the columns and turns them into a rate for each
 * pattern. When scaling is asked for, the means are taken first and the category rates divided by
 * them; only then are the pattern rates filled in, and CopySiteValues runs last so that it finds
 * the new values.
 */
#include "tarpan/models/site_rates.hpp"

#include <cassert>
#include <cstddef>
#include <span>
#include <vector>

namespace tarpan {
namespace {

// The mean rate over all columns of these partitions. Adding up category by category gives the same
// digits in any order of the patterns.
double MeanSiteRate(const compressedAlignment& cdta, std::span<const partitionInfo> partitions) {
  // With 3 columns at rate 0.5 and 1 at rate 2 the mean is 3.5 / 4 = 0.875. A pattern counts as
  // often as its weight says.
  double columns = 0.0;
  double sum = 0.0;
  for (const partitionInfo& partition : partitions) {
    std::vector<double> columnsOfRates(partition.perSiteRates.size());
    for (int i = partition.lower; i < partition.upper; ++i) {
      columnsOfRates[cdta.rateCategory[i]] += cdta.patternWeight[i];
    }
    for (std::size_t category = 0; category < columnsOfRates.size(); ++category) {
      columns += columnsOfRates[category];
      sum += columnsOfRates[category] * partition.perSiteRates[category];
    }
  }
  // Without columns this would be 0 / 0. A mean of 1 leaves the rates as they are when they are
  // divided by it.
  return sum == 0.0 ? 1.0 : sum / columns;  // a bootstrap may have drawn no column
}

}  // namespace

std::vector<double> MeanSiteRates(const treeInstance& tr) {
  const std::span<const partitionInfo> partitions = tr.partitionData;
  if (!tr.multiBranch) return {MeanSiteRate(tr.cdta, partitions)};
  std::vector<double> means;
  for (std::size_t model = 0; model < partitions.size(); ++model) {
    means.push_back(MeanSiteRate(tr.cdta, partitions.subspan(model, 1)));
  }
  return means;
}

void updatePerSiteRates(treeInstance& tr, bool scaleRates) {
  compressedAlignment& cdta = tr.cdta;
  const std::span<partitionInfo> partitions = tr.partitionData;
  if (scaleRates) {
    const std::vector<double> means = MeanSiteRates(tr);
    for (std::size_t model = 0; model < partitions.size(); ++model) {
      // A single joint mean is used for every partition, since model % 1 is 0. With one mean per
      // partition the remainder is the partition's own number.
      for (double& rate : partitions[model].perSiteRates) rate /= means[model % means.size()];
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
