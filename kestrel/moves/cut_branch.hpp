#pragma once

#include <array>
#include <limits>
#include <vector>

#include "kestrel/moves/try.hpp"
#include "kestrel/trees/tree_path.hpp"

namespace kestrel {

// The lower end of a branch between two interior nodes.
inline bool HasInnerBranch(const TreeNode* node) { return node->anc->anc != nullptr; }

// One end of a branch that is cut. Its node can slide along the branches on its side of the cut, in
// two ways; what lies at the other end follows it.
struct CutEnd {
  TreeNode* node;
  const TreeNode* otherEnd;

  bool CanSlide(int way) const;
  TreePath PathTo(int way) const;  // from the neighbour on the other side to the first one this way
};

// The inner branch above the node.
std::array<CutEnd, 2> CutBranch(TreeNode& node);

// The places to which an end of a cut branch can slide: each on a branch that it can reach and that
// it doesn't touch yet.
class Places {
 public:
  explicit Places(const CutEnd& end, int maxDistance = std::numeric_limits<int>::max());

  int Count() const { return static_cast<int>(steps_.size()) - 2; }
  const TreeNode* LowerNode(int place) const;  // of its branch
  TreePath PathTo(int place) const;

 private:
  struct Step {
    TreeNode* to;
    const TreeNode* from;
    int previous;  // step that led here, -1 from the end itself
    int distance;  // from the end, in branches
  };

  CutEnd end_;
  std::vector<Step> steps_;
};

// For topology proposals: multiplies the length of a branch by their second tuning value.
void ChangeLength(KesFlt& length, Try& attempt);

}  // namespace kestrel
