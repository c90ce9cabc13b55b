/*
 * Finds where an end of a cut branch can slide, and the path that leads there. The search goes
 * breadth first and stores with each step the index of the one before, which PathTo follows back.
 * Steps 0 and 1 are the branches that the end already touches, so place 0 is step 2.
 */
#include "kestrel/moves/cut_branch.hpp"

#include "kestrel/moves/branch_lengths.hpp"

namespace kestrel {

bool CutEnd::CanSlide(int way) const {
  return LeadsOn(*node, *OtherNeighbours(*node, *otherEnd)[way]);
}

TreePath CutEnd::PathTo(int way) const {
  const std::array<TreeNode*, 2> ways = OtherNeighbours(*node, *otherEnd);
  TreePath path(*ways[1 - way], *node);
  path.Append(*ways[way]);
  return path;
}

std::array<CutEnd, 2> CutBranch(TreeNode& node) { return {{{&node, node.anc}, {node.anc, &node}}}; }

Places::Places(const CutEnd& end, int maxDistance) : end_(end) {
  for (TreeNode* neighbour : OtherNeighbours(*end.node, *end.otherEnd)) {
    steps_.push_back({neighbour, end.node, -1, 1});
  }
  for (int i = 0; i < static_cast<int>(steps_.size()); ++i) {
    // A copy, since push_back below may reallocate the steps.
    const Step step = steps_[i];
    if (step.distance == maxDistance || !LeadsOn(*step.from, *step.to)) continue;
    for (TreeNode* next : OtherNeighbours(*step.to, *step.from)) {
      steps_.push_back({next, step.to, i, step.distance + 1});
    }
  }
}

const TreeNode* Places::LowerNode(int place) const {
  const Step& step = steps_[place + 2];
  return step.to->anc == step.from ? step.to : step.from;
}

TreePath Places::PathTo(int place) const {
  // If step 5 was reached from 2, and 2 from 0, place 3 gives {5, 2, 0}: the last is the way to
  // start, and the others are appended from back to front.
  std::vector<int> way = {place + 2};
  while (steps_[way.back()].previous >= 0) way.push_back(steps_[way.back()].previous);
  TreePath path = end_.PathTo(way.back());
  while (way.pop_back(), !way.empty()) path.Append(*steps_[way.back()].to);
  return path;
}

void ChangeLength(KesFlt& length, Try& attempt) {
  MultiplyLength(length, attempt.tuning[1], AllowedLengths(*attempt.param.subParams[0]), attempt);
}

}  // namespace kestrel
