#include "tarpan/models/model_start.hpp"

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <utility>
#include <vector>

#include "tarpan/base/run_end.hpp"
#include "tarpan/models/base_frequencies.hpp"
#include "tarpan/models/gamma_categories.hpp"
#include "tarpan/models/invariant_sites.hpp"
#include "tarpan/models/pair_models.hpp"
#include "tarpan/models/protein_models.hpp"
#include "tarpan/models/reversible_model.hpp"
#include "tarpan/models/site_rates.hpp"
#include "tarpan/models/state_order.hpp"
#include "tarpan/models/substitution_rates.hpp"
#include "tarpan/records/fitted_rates.hpp"

namespace tarpan {
namespace {

// CAT starts from one category for all sites.
void StartSiteRates(treeInstance& tr) {
  tr.optimizeRateCategoryInvocations = 1;
  const auto patterns = static_cast<std::size_t>(tr.cdta.endsite);
  tr.cdta.storedPatternRate.assign(patterns, 1.0);
  tr.cdta.rateCategory.assign(patterns, 0);
  for (partitionInfo& partition : tr.partitionData) {
    partition.numberOfCategories = 1;
    partition.perSiteRates.assign(1, 1.0);
  }
  updatePerSiteRates(tr, false);
}

// Whether each state can become every other, be it by way of more.
bool ConnectsAllStates(const EigenModel& model) {
  const std::size_t n = model.frequencies.size();
  std::vector<std::size_t> group(n);  // states that are known to be connected have the same
  std::iota(group.begin(), group.end(), std::size_t{0});
  auto rate = model.substitutionRates.begin();
  for (std::size_t i = 0; i < n; ++i) {
    for (std::size_t j = i + 1; j < n; ++j) {
      if (*rate++ > 0.0) std::ranges::replace(group, std::size_t{group[j]}, std::size_t{group[i]});
    }
  }
  return std::ranges::count(group, group.front()) == static_cast<std::ptrdiff_t>(n);
}

// A table may have zeros, but not so many that some amino acids never become others. Those that the
// data lacked when it was fitted do so very slowly.
void CheckUserProteinModel(const partitionInfo& partition) {
  if (partition.dataType != AA_DATA || partition.protModels != PROT_FILE) return;
  if (ConnectsAllStates(partition)) return;
  Refuse(
      "The protein model file of partition %s has so many rates of 0 that some amino acids can "
      "never change into the others.\n",
      partition.partitionName.c_str());
}

// All fixed tables, for runs that choose one for each site.
void BuildProteinModelRecords(treeInstance& tr) {
  const auto codes = static_cast<std::size_t>(getUndetermined(AA_DATA)) + 1;
  tr.proteinModelRecords.assign(kFixedProteinModels, {});
  for (int code = 0; code < kFixedProteinModels; ++code) {
    proteinModelRecord& record = tr.proteinModelRecords[code];
    ProteinRates table = initProtMat(code);
    record.substitutionRates = std::move(table.substitutionRates);
    record.frequencies = std::move(table.frequencies);
    initGeneric(record, getBitVector(AA_DATA).first(codes));
    record.fracchange = MeanRate(record);
  }
}

// Free exchangeabilities start equal: with one of them larger, the fit could depend on which it is.
// Those of proteins have a better start.
void EvenFreeRates(treeInstance& tr) {
  constexpr double kStart = 0.5;  // with higher ones, fits of saturated data more often end too low
  for (partitionInfo& partition : tr.partitionData) {
    if (partition.dataType == AA_DATA || !HasFittedRates(tr, partition)) continue;
    for (double& rate : partition.substitutionRates) rate = rate > 0.0 ? kStart : 0.0;
  }
}

}  // namespace

void initModel(treeInstance& tr, const analysisDef& adef) {
  if (adef.estimateInvariant) genericInvariant(tr);
  StartSiteRates(tr);
  setupSecondaryStructureSymmetries(tr);
  baseFrequenciesGTR(tr);
  OrderStates(tr);
  ResetParameters(tr, adef);
  for (const partitionInfo& partition : tr.partitionData) CheckUserProteinModel(partition);
  if (tr.estimatePerSiteAA) BuildProteinModelRecords(tr);
}

void ResetParameters(treeInstance& tr, const analysisDef& adef) {
  initRateMatrix(tr);
  EvenFreeRates(tr);
  if (adef.estimateInvariant) StartInvariantProportions(tr);
  for (partitionInfo& partition : tr.partitionData) {
    partition.alpha = 1.0;
    partition.gammaRates = makeGammaCats(partition.alpha);
  }
  std::vector<int> models(tr.partitionData.size());
  std::iota(models.begin(), models.end(), 0);
  initReversibleGTR(tr, models);
}

}  // namespace tarpan
