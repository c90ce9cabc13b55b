#pragma once

#include <cmath>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// Start trees of all chains, the same on all processes. The seed serves their branch lengths. ERROR
// after a message. Needs the parsimony sets of all divisions.
Status BuildParsTrees(Seed& seed);

// Adds the taxa in random order, each where it needs the fewest changes.
void BuildStepwiseTree(BinaryTree& tree, Seed& seed);

// All topologies of a small subtree, weighted by their parsimony length.
struct ExhaustiveSearchInfo {
  KesFlt curLength = 0.0;           // of the last complete tree
  KesFlt minLength = 0.0;           // smallest seen; at first that of any topology
  KesFlt totalProb = 0.0;           // of the trees seen, relative to the best
  KesFlt stopProb = 0.0;            // above 0: stop as soon as totalProb reaches it
  KesFlt warp = 0.2;                // the larger, the more likely are long trees
  std::vector<TreeNode*> leaf;      // the tips, then the subtree's root
  std::vector<TreeNode*> interior;  // one fewer than tips

  KesFlt LnWeightOfChange() const { return std::log(warp / 3.0 / (1.0 - warp)); }
};
// Adds the leaves from number `depth` on in all ways. The first two hang from the first interior
// node already, and that from the root. Leaves the tree where it stopped, else as it was.
void BuildExhaustiveSearchTree(BinaryTree& tree, int depth, ExhaustiveSearchInfo& info);

}  // namespace kestrel
