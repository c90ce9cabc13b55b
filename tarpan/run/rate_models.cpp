/*
 * Switches a tree between CAT and gamma rates and saves or restores its model parameters. The
 * switches set just the rate type; parameters, branch lengths and vectors are left to the caller.
 */
#include "tarpan/run/rate_models.hpp"

#include <cassert>
#include <cstddef>

#include "tarpan/models/reversible_model.hpp"

namespace tarpan {

void catToGamma(treeInstance& tr, const analysisDef& adef) {
  assert(tr.rateHetModel == CAT);
  tr.rateHetModel = adef.estimateInvariant ? GAMMA_I : GAMMA;
}

void gammaToCat(treeInstance& tr) {
  assert(tr.rateHetModel != CAT);
  tr.rateHetModel = CAT;
}

modelParameters SaveParams(const treeInstance& tr) {
  return {tr.partitionData.begin(), tr.partitionData.end()};
}

void copyParams(const modelParameters& from, treeInstance& tr) {
  assert(from.size() == tr.partitionData.size());
  for (std::size_t model = 0; model < from.size(); ++model) {
    // Assigns the EigenModel part alone, so the rest of the partition stays as it is.
    static_cast<EigenModel&>(tr.partitionData[model]) = from[model];
  }
  updateFracChange(tr);
}

}  // namespace tarpan
