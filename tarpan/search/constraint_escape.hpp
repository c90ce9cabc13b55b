#pragma once

#include <random>

#include "tarpan/records/settings.hpp"
#include "tarpan/search/best_trees.hpp"

namespace tarpan {

// Where a constraint contradicts the data, a search can end at a tree from where no series of
// better and better ones leads to the best. Looks for a better tree than the one in `best` in other
// ways, and puts it there. Returns whether there is one. `tr` has the best tree then.
bool EscapeConstraint(treeInstance& tr, const analysisDef& adef, bestTreeList& best,
                      std::mt19937& random);

// The same from the tree in `tr`, again and again until there is none.
void EscapeConstraint(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan
