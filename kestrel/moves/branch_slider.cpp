/*
 * Moves one end of a random branch along the tree and rescales that branch in the same step.
 * Random paths to a tip are drawn in both directions from the moving end, one to slide along and
 * one to measure the way back. The new place is set on the path first, and the tree is relinked
 * after the lengths have been checked.
 */
#include "kestrel/moves/branch_slider.hpp"

#include <cmath>

#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/cut_branch.hpp"
#include "kestrel/trees/binary_tree.hpp"

namespace kestrel {
namespace {

// A random way to a tip for one end of the branch.
TreePath PathToTip(const CutEnd& end, int way, Seed& seed) {
  TreePath path = end.PathTo(way);
  path.Extend(1.0, YES, seed);
  return path;
}

KesFlt LengthAhead(TreePath& path) {
  KesFlt length = 0.0;
  // Starts at 1, because branch 0 of the path lies behind the sliding node.
  for (int i = 1; i < path.NumBranches(); ++i) length += path.Length(i);
  return length;
}

// ln of the probability that an exponential distance lies within the limit.
KesFlt LnWithin(KesFlt limit, KesFlt rate) { return std::log(-std::expm1(-rate * limit)); }

// The second node of the path moves on by this distance.
void SlideBy(KesFlt distance, TreePath& path) {
  // With branches of 0.5, 0.2 and 0.4 and a distance of 0.3, the node passes the second branch
  // with 0.1 left. The first two join to 0.7, the sliding length becomes 0.1 and 0.3 remains of
  // the third, so the sum stays 1.1.
  int branch = 1;
  while (branch + 1 < path.NumBranches() && distance > path.Length(branch)) {
    distance -= path.Length(branch++);
  }
  path.Shorten(branch + 1);
  if (branch == 1) {
    path.Length(0) += distance;
  } else {
    path.Length(0) += path.Length(1);
    path.Slide();
    path.SlidingLength() = distance;
  }
  path.Length(branch) -= distance;
}

}  // namespace

void Move_UnrootedSlider(Try& attempt) {
  Seed& seed = attempt.seed;
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  TreeNode& lower = *tree.allDownPass[RandomIndex(tree.nNodes - 1, seed)];
  const bool isAtRoot = lower.anc == tree.root;
  // Below the root the lower end of the branch slides, otherwise the upper one.
  const CutEnd end = isAtRoot ? CutEnd{&lower, lower.anc} : CutEnd{lower.anc, &lower};
  const int way = RandomIndex(2, seed);
  TreePath path = PathToTip(end, way, seed);
  const KesFlt lengthAhead = LengthAhead(path);
  TreePath pathBehind = PathToTip(end, 1 - way, seed);
  const KesFlt lengthBehind = LengthAhead(pathBehind);

  const KesFlt rate = attempt.tuning[1];
  const KesFlt u = RandomNumber(seed);
  // Inverts an exponential distribution cut off at the tip: u = 0 gives 0 and u = 1 gives the
  // whole length ahead.
  const KesFlt distance = -std::log1p(u * std::expm1(-rate * lengthAhead)) / rate;
  // The density of the distance is the same both ways and cancels. What remains are the cut-offs,
  // and on the way back the tip is farther off by the distance moved.
  attempt.lnProposalRatio = LnWithin(lengthAhead, rate) - LnWithin(lengthBehind + distance, rate);
  SlideBy(distance, path);
  const BranchRange range = AllowedLengths(*attempt.param.subParams[0]);
  for (int i = 0; i < path.NumBranches(); ++i) {
    if (!range.Holds(path.Length(i))) attempt.abortMove = YES;
  }
  // Has to follow the assignment of the ratio above, to which it adds its own part.
  MultiplyLength(lower.length, attempt.tuning[0], range, attempt);
  path.Relink();
  GetDownPass(tree);
}

}  // namespace kestrel
