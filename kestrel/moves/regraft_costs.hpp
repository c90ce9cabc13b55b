#pragma once

#include <vector>

#include "kestrel/likelihood/fitch_characters.hpp"
#include "kestrel/moves/try.hpp"

namespace kestrel {

struct ParsimonyWarp {
  KesFlt warp = 0.0;         // 0 makes all places equally good
  KesFlt reweighting = 0.0;  // probability that a site is left out, and that it counts twice
};

// What parsimony has against the places where a subtree can be regrafted: -ln of the probability of
// the changes that it takes there, on short branches. The same from every place where the subtree
// may stand at first. Works with the parsimony sets of the tree's divisions.
class RegraftCosts {
 public:
  // The subtree hangs in the tree and is back in its place afterwards.
  RegraftCosts(BinaryTree& tree, const TreeNode& subtree, const ParsimonyWarp& warp, Try& attempt);

  // Of the branch above a node outside the subtree, or of the former place when that is the
  // subtree's sibling.
  KesFlt Of(const TreeNode& node) const;

 private:
  struct Division {
    int number = 0;
    KesFlt costOfChange = 0.0;
    BinaryWeights weights;
  };

  const TreeNode& subtree_;
  std::vector<Division> divisions_;
};

// Draws one of the places that have these costs, a good one more likely, and adds to the proposal
// ratio. The way back would leave that place for the present one.
int DrawPlace(std::vector<KesFlt> costs, KesFlt presentCost, Try& attempt);

}  // namespace kestrel
