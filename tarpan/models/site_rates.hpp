#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// After a change of CAT categories, their rates or the weights of the patterns: makes what follows
// from them and gives the threads their part. With `scaleRates` the rates are first scaled to a
// mean of 1 over all columns, or over those of each partition when it has its own branch lengths.
void updatePerSiteRates(treeInstance& tr, bool scaleRates);

}  // namespace tarpan
