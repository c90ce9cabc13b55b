#pragma once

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

// All rooted topologies of a small subtree, weighted by their length.
struct ExhaustiveSearchInfo {
  KesFlt curLength = 0.0;  // of the last complete tree
  KesFlt minLength = 0.0;  // smallest seen
  KesFlt totalProb = 0.0;  // of the trees seen, relative to the best
  KesFlt stopProb = 0.0;   // above 0: stop as soon as totalProb reaches it
  KesFlt warp = 0.2;
  std::vector<TreeNode*> leaf;      // the tips, then the subtree's root
  std::vector<TreeNode*> interior;  // one fewer than tips
};
void BuildExhaustiveSearchTree(BinaryTree& tree, int chain, int depth, ExhaustiveSearchInfo& info);

}  // namespace kestrel
