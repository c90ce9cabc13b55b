#pragma once

#include <functional>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// One of them. `tr` begins with the data and the model that the caller's tree has, or with what an
// earlier one has left, so it must set all that it needs.
using IndependentSearch = std::function<void(treeInstance& tr, analysisDef& adef, int number)>;

// Runs `count` of them, the lowest number first. If they are silent, which means that they neither
// print nor write files, and there is memory for so many trees, each thread works on one of its
// own: threads that share a tree often have to wait for each other. Afterwards the vectors of the
// caller's tree are out of date, and its links, data and model may be others.
void RunIndependentSearches(treeInstance& tr, analysisDef adef, int count, bool areSilent,
                            const IndependentSearch& search);

}  // namespace tarpan
