#pragma once

#include <functional>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// One of them. `tr` begins with the data and the model that the caller's tree has, or with what an
// earlier one has left, so it must set all that it needs.
using IndependentSearch = std::function<void(treeInstance& tr, int number)>;

// Runs `count` of them, the lowest number first. If they are silent, which means that they neither
// print nor write files, each thread works on a tree of its own, as far as there is memory: threads
// that share a tree often have to wait for each other. They do so only when they have nothing else
// to do. Afterwards the vectors of the caller's tree are out of date, and its links, data and model
// may be others.
void RunIndependentSearches(treeInstance& tr, int count, bool areSilent,
                            const IndependentSearch& search);

}  // namespace tarpan
