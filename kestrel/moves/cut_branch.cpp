#include "kestrel/moves/cut_branch.hpp"

namespace kestrel {

bool CutEnd::CanSlide(int way) const {
  const TreeNode& next = *OtherNeighbours(*node, *otherEnd)[way];
  const bool isLocked = next.anc == node ? next.isLocked : node->isLocked;
  return !isLocked && next.right != nullptr;
}

TreePath CutEnd::PathTo(int way) const {
  const std::array<TreeNode*, 2> ways = OtherNeighbours(*node, *otherEnd);
  TreePath path(*ways[1 - way], *node);
  path.Append(*ways[way]);
  return path;
}

std::array<CutEnd, 2> CutBranch(TreeNode& node) { return {{{&node, node.anc}, {node.anc, &node}}}; }

}  // namespace kestrel
