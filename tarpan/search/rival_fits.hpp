#pragma once

#include <span>

#include "tarpan/records/settings.hpp"
#include "tarpan/search/best_trees.hpp"

namespace tarpan {

// How finely the model is fitted to other trees.
struct RivalFits {
  std::span<const double> epsilons;  // of one fit after the other, the last as for the best tree
  double mostGain;                   // of the later fits: worse trees don't get them
  double leastGain;                  // by which the best tree must be beaten
};

// The model is the one that suits the best tree. Another tree can be better under its own: many
// units with few taxa and long branches. Fits the model to the tree in `best` and to all of these,
// and puts the one that wins there. Returns whether that is another one. `tr` has it, or the tree
// before, with its model.
bool FitRivals(treeInstance& tr, const analysisDef& adef, const bestTreeList& rivals,
               const RivalFits& fits, bestTreeList& best);

}  // namespace tarpan
