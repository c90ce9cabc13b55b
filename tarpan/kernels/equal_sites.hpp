#pragma once

#include <span>
#include <vector>

// Sites that look the same at every tip below a node have the same values there. For each site one
// keeps the first that is equal to it.
namespace tarpan {

int CountDifferentSites(std::span<const int> firstEqual);

// Finds the sites that have the same two keys, one for each child of a node. Returns the sites that
// are the first ones. `most` is the larger number of different keys: where it shows that hardly any
// sites are equal, all count as different.
std::vector<int> JoinEqualSites(std::span<const int> firstKeys, std::span<const int> secondKeys,
                                int most, std::span<int> firstEqual);

}  // namespace tarpan
