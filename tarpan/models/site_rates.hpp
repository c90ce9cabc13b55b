#pragma once

#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The mean rate of the CAT categories over all columns, or over those of each partition when it has
// its own branch lengths.
std::vector<double> MeanSiteRates(const treeInstance& tr);

// After a change of CAT categories, their rates or the weights of the patterns: makes what follows
// from them and gives the threads their part. With `scaleRates` the rates are first scaled to a
// mean of 1.
void updatePerSiteRates(treeInstance& tr, bool scaleRates);

}  // namespace tarpan
