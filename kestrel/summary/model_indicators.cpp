/*
 * Gives the labels for the values of a model indicator, chosen by the name of its column. The
 * lists are built at the first call and then shared, so callers may keep the returned references.
 */
#include "kestrel/summary/model_indicators.hpp"

#include "kestrel/base/growth_functions.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/amino_acid_models.hpp"

namespace kestrel {
namespace {

std::vector<std::string> RateGroupings() {
  std::vector<std::string> labels;
  // The labels are in index order, so a growth function's index finds its label.
  for (int index = 0; index < kGrowthFxns; ++index) labels.push_back(GrowthFxnLabel(index));
  return labels;
}

}  // namespace

const std::vector<std::string>& ModelElementsOf(std::string_view header) {
  static const std::vector<std::string> kNone;
  // Only the first kAaMatrices names are taken.
  static const std::vector<std::string> kAminoAcidModels(kAaModelNames.begin(),
                                                         kAaModelNames.begin() + kAaMatrices);
  static const std::vector<std::string> kRateGroupings = RateGroupings();
  // A partitioned analysis adds its divisions to the name: "aamodel{1,2}".
  if (IsSame(header, "aamodel") != kDifferent) return kAminoAcidModels;
  if (IsSame(header, "gtrsubmodel") != kDifferent) return kRateGroupings;
  // Other columns get an empty list.
  return kNone;
}

}  // namespace kestrel
