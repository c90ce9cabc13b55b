#include "kestrel/model/analysis_setup.hpp"

#include "kestrel/records/taxa.hpp"

namespace kestrel {

void SetLocalTaxa() {
  localTaxa = {};
  for (int i = 0; i < taxa.numTaxa; ++i) {
    if (taxa.taxaInfo[i].isDeleted) continue;
    if (i == taxa.outGroupNum) localTaxa.localOutGroup = localTaxa.numLocalTaxa;
    localTaxa.localTaxonNames.emplace_back(taxa.taxaNames[i]);
    localTaxa.localTaxonCalibration.push_back(&taxa.tipCalibration[i]);
    ++localTaxa.numLocalTaxa;
  }
}

}  // namespace kestrel
