#pragma once

#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

// What the prior says about the first tree of a bench model, a clock tree, given the start values
// of its parameters. Found by integrating the density over the ages of the nodes, for every
// topology; good to about one per cent with 3 to 5 tips.
struct ClockTreeMoments {
  std::vector<KesFlt> topologies;  // their probabilities
  KesFlt rootAge = 0.0;            // means
  KesFlt sumOfAges = 0.0;          // of all other interior nodes
  KesFlt sumOfRecencies = 0.0;     // 1 / (1 + age), all interior nodes
};
ClockTreeMoments IntegrateClockTrees();

}  // namespace kestrel
