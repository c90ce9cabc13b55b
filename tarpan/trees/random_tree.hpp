#pragma once

#include <vector>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The numbers 1 to n at places 1 to n, shuffled with the seed of -p, which moves on.
std::vector<int> makePermutation(int n, treeInstance& tr, const analysisDef& adef);

// A number below n, from the generator of the standard library.
int randomInt(int n);

// Hangs the next free inner node on a tip and returns its record there.
nodeptr buildNewTip(treeInstance& tr, nodeptr tip);

// Puts p, a record whose two ring neighbours are free, into the branch at q.
void insertRandom(const treeInstance& tr, nodeptr p, nodeptr q);

// A tree of all taxa, added in random order at random places.
void makeRandomTree(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan
