/*
 * Takes a way through a tree out of its links, as a list of nodes and a list of the branches
 * between them, rearranges the lists and writes them back. Lengths and locks are copied when a
 * node is appended, so the tree stays as it is until Relink. The path should be complete before
 * nodes slide or swap, because growing it reads the old links.
 */
#include "kestrel/trees/tree_path.hpp"

#include <algorithm>
#include <utility>

namespace kestrel {
namespace {

// Holds for the root too, whose one child is on the left.
bool IsTip(const TreeNode& node) { return node.right == nullptr; }

}  // namespace

std::array<TreeNode*, 2> OtherNeighbours(const TreeNode& node, const TreeNode& neighbour) {
  if (&neighbour == node.anc) return {node.left, node.right};
  return {node.anc, &neighbour == node.left ? node.right : node.left};
}

bool LeadsOn(const TreeNode& node, const TreeNode& neighbour) {
  // The lock of a branch is kept at its lower node.
  const TreeNode& lower = neighbour.anc == &node ? neighbour : node;
  return !lower.isLocked && !IsTip(neighbour);
}

TreePath::TreePath(TreeNode& first, TreeNode& second) : stops_{{&first, &second}} {
  Append(second);
}

void TreePath::Append(TreeNode& next) {
  Stop& last = stops_.back();
  if (stops_.size() > 1) {
    const auto [one, another] = OtherNeighbours(*last.node, *last.other);
    // The old end is now inside the path, so `other` changes from the node before it to the
    // neighbour that is left aside.
    last.other = one == &next ? another : one;
  }
  const TreeNode& lower = next.anc == last.node ? next : *last.node;
  branches_.push_back({lower.length, lower.isLocked, lower.lockId});
  stops_.push_back({&next, last.node});
}

bool TreePath::CanGoOn() const { return !branches_.back().isLocked && !IsTip(*stops_.back().node); }

bool TreePath::CanGoBack() const {
  return !branches_.front().isLocked && !IsTip(*stops_.front().node);
}

void TreePath::Extend(KesFlt probability, bool isFirstStepSure, Seed& seed) {
  bool isSure = isFirstStepSure;
  // A sure step and a dead end draw no random number here, so how many are used depends on the
  // path.
  while (CanGoOn() && (isSure || RandomNumber(seed) < probability)) {
    Append(*OtherNeighbours(*stops_.back().node, *stops_.back().other)[RandomIndex(2, seed)]);
    isSure = false;
  }
}

void TreePath::Shorten(int numBranches) {
  branches_.resize(numBranches);
  stops_.resize(numBranches + 1);
  // The last stop left was inside the path and is now an end, so it has to point back along it.
  stops_.back().other = stops_[numBranches - 1].node;
}

void TreePath::Slide() {
  // One node between two ends has nowhere to slide, and the range of the second rotation would end
  // before its middle.
  if (NumBranches() == 2) return;
  // Nodes 0 1 2 3 4 with branches a b c d become 0 2 3 1 4 with a c b d. The outermost branches
  // keep their places.
  std::rotate(stops_.begin() + 1, stops_.begin() + 2, stops_.end() - 1);
  std::rotate(branches_.begin() + 1, branches_.begin() + 2, branches_.end() - 1);
}

// Gives the right branch after Slide: b is then at 2 of four branches, and at 1 of two or three.
KesFlt& TreePath::SlidingLength() { return Length(std::max(1, NumBranches() - 2)); }

void TreePath::SwapEnds() {
  std::swap(stops_.front(), stops_.back());
  std::swap(branches_.front(), branches_.back());
}

// The stop that leads to the root beside the path or beyond its end. The others hang below it.
int TreePath::TopStop() const {
  int stop = 0;
  const auto leadsToRoot = [this](int i) {
    // At an end `other` lies on the path and inside it beside the path, so the test is reversed
    // there. It reads `anc` as it was before the rearrangement.
    return (stops_[i].node->anc == stops_[i].other) != IsEnd(i);
  };
  while (!leadsToRoot(stop)) ++stop;
  return stop;
}

void TreePath::Hang(const Stop& stop, const Stop& above, const Branch& branch) {
  stop.node->anc = above.node;
  stop.node->length = branch.length;
  stop.node->isLocked = branch.isLocked;
  stop.node->lockId = branch.lockId;
}

void TreePath::Relink() const {
  // Hang overwrites the ancestors that this search reads, so it has to come first.
  const int top = TopStop();
  const int last = NumBranches();
  for (int i = 0; i <= last; ++i) {
    const auto& [node, other] = stops_[i];
    if (!IsEnd(i)) {
      // Below the top, a stop has one child farther along the path and `other` as the second. The
      // top has the path on both sides if it is inside; if it is an end, it changes just the child
      // through which the path left it.
      node->left = i <= top ? stops_[i - 1].node : other;
      node->right = i >= top ? stops_[i + 1].node : other;
    } else if (i == top) {
      (node->left == other ? node->left : node->right) = stops_[i == 0 ? 1 : last - 1].node;
    }
  }
  // With three branches and the top at 1, stop 0 hangs from 1 by branch 0, stop 3 from 2 by branch
  // 2, and stop 2 from 1 by branch 1.
  for (int i = 0; i < top; ++i) Hang(stops_[i], stops_[i + 1], branches_[i]);
  for (int i = last; i > top; --i) Hang(stops_[i], stops_[i - 1], branches_[i - 1]);
}

}  // namespace kestrel
