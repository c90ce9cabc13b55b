#pragma once

#include <vector>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Both change how rates differ between sites: from categories (CAT) to a gamma distribution and
// back. The vectors are out of date then.
void catToGamma(treeInstance& tr, const analysisDef& adef);
void gammaToCat(treeInstance& tr);

// Exchangeabilities and frequencies, of each partition. Those that fit best under CAT and under a
// gamma distribution differ.
using modelParameters = std::vector<EigenModel>;
modelParameters SaveParams(const treeInstance& tr);

// Puts them into the model, and the units of branch lengths with them. The vectors are out of date
// then.
void copyParams(const modelParameters& from, treeInstance& tr);

}  // namespace tarpan
