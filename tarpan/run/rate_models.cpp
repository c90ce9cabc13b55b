#include "tarpan/run/rate_models.hpp"

#include <cassert>

namespace tarpan {

void catToGamma(treeInstance& tr, const analysisDef& adef) {
  assert(tr.rateHetModel == CAT);
  tr.rateHetModel = adef.estimateInvariant ? GAMMA_I : GAMMA;
}

void gammaToCat(treeInstance& tr) {
  assert(tr.rateHetModel != CAT);
  tr.rateHetModel = CAT;
}

}  // namespace tarpan
