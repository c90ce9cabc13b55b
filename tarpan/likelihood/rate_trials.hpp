#pragma once

#include <span>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The weighted log likelihoods that some sites of a partition would have, each at a rate of its own
// (CAT). `sites` are places in the thread's share, `rates` goes with them. `tr.td` holds a full
// traversal; the vectors of the tree are neither used nor changed. Sites with the same rate are
// computed together, so ask for many at once.
std::vector<double> evaluatePartialGeneric(const treeInstance& tr, const SiteShare& share,
                                           std::span<const int> sites,
                                           std::span<const double> rates, int model);

}  // namespace tarpan
