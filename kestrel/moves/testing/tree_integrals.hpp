#pragma once

#include <functional>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// What the prior, or the posterior with some data, says about the first tree of a model, given the
// start values of its parameters. Found by integrating over ages or branch lengths for every
// topology; good to about one per cent with up to 5 tips.
struct TreeMoments {
  std::vector<KesFlt> topologies;  // their probabilities
  KesFlt rootAge = 0.0;            // means, of clock trees
  KesFlt sumOfAges = 0.0;          // of all other interior nodes
  KesFlt sumOfRecencies = 0.0;     // 1 / (1 + age), all interior nodes
  KesFlt treeLength = 0.0;         // of unrooted trees with exponential branch lengths
  KesFlt lnMarginalLikelihood = 0.0;
};

using LnLikelihood = std::function<KesFlt(const BinaryTree&)>;

// Of sequences without ambiguous nucleotides, one for each tip, under equal rates.
KesFlt LnJukesCantor(const BinaryTree& tree, const std::vector<std::string>& sequences);

TreeMoments IntegrateClockTrees(const LnLikelihood& lnLikelihood);
TreeMoments IntegrateUnrootedTrees(const LnLikelihood& lnLikelihood);

}  // namespace kestrel
