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

void ChangeLength(KesFlt& length, Try& attempt) {
  MultiplyLength(length, attempt.tuning[1], AllowedLengths(*attempt.param.subParams[0]), attempt);
}

}  // namespace kestrel
