#pragma once

#include <cstdint>
#include <random>
#include <unordered_map>

#include "tarpan/records/settings.hpp"
#include "tarpan/search/best_trees.hpp"

namespace tarpan {

// What a search under one model knows about ways out.
struct EscapeMemory {
  std::mt19937 random;
  std::unordered_map<std::uint64_t, int> visits;  // of trees, by their hashes
  std::uint64_t deadEnd = 0;                      // the tree from where there was no way out
};

// Where a constraint contradicts the data, a search can end at a tree from where no series of
// better and better ones leads to the best. Looks for a better tree than the one in `best` in other
// ways, again and again, and puts it there. Returns whether there is one. `tr` has the best tree
// then.
bool EscapeConstraint(treeInstance& tr, const analysisDef& adef, bestTreeList& best,
                      EscapeMemory& memory);

// The same from the tree in `tr`.
void EscapeConstraint(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan
