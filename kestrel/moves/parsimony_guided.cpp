#include "kestrel/moves/parsimony_guided.hpp"

#include <vector>

#include "kestrel/moves/cut_branch.hpp"
#include "kestrel/moves/regraft_costs.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {

void Move_ParsSPR(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  // Every branch can be cut but that of the root tip.
  const TreeNode& subtree = *tree.allDownPass[RandomIndex(tree.nNodes - 2, attempt.seed)];
  const Places places({subtree.anc, &subtree});
  if (places.Count() == 0) {
    attempt.abortMove = YES;
    return;
  }
  const RegraftCosts costs(tree, subtree, {attempt.tuning[0], attempt.tuning[2]}, attempt);
  std::vector<KesFlt> costOfPlaces;
  for (int i = 0; i < places.Count(); ++i) costOfPlaces.push_back(costs.Of(*places.LowerNode(i)));
  const int place = DrawPlace(std::move(costOfPlaces), costs.Of(Sibling(subtree)), attempt);

  TreePath path = places.PathTo(place);
  path.Slide();
  ChangeLength(path.Length(0), attempt);
  ChangeLength(path.SlidingLength(), attempt);
  ChangeLength(path.Length(path.NumBranches() - 1), attempt);
  path.Relink();
  GetDownPass(tree);
}

}  // namespace kestrel
