/*
 * Changes the topology of an unrooted tree by swapping two subtrees along a randomly extended
 * path, or by sliding an end of an inner branch to another place. Both work on a path of branches:
 * it is chosen and rearranged, some of its lengths change, and only then are the nodes relinked.
 * The traversal order has to be rebuilt after that, before anything walks the tree again.
 */
#include "kestrel/moves/subtree_exchange.hpp"

#include <array>
#include <cmath>
#include <limits>
#include <vector>

#include "kestrel/moves/cut_branch.hpp"
#include "kestrel/moves/node_choice.hpp"
#include "kestrel/trees/binary_tree.hpp"

namespace kestrel {
namespace {

struct Choice {
  int maxDistance = std::numeric_limits<int>::max();
  bool picksEndFirst = NO;  // else all places of both ends are equally likely
};

using Counts = std::array<int, 2>;  // of the places for each end

Counts CountPlaces(const std::array<CutEnd, 2>& ends, const Choice& choice) {
  return {Places(ends[0], choice.maxDistance).Count(), Places(ends[1], choice.maxDistance).Count()};
}

// With 3 and 7 places, a joint draw takes the first end in 3 of 10 cases, so each place has
// probability 1/10. Picking the end first gives 1/6 and 1/14 instead. An end without places yields
// to the other; if both have none, the caller finds a count of 0.
int RandomEnd(const Counts& counts, const Choice& choice, Seed& seed) {
  if (counts[0] == 0 || counts[1] == 0) return counts[0] == 0 ? 1 : 0;
  if (choice.picksEndFirst) return RandomIndex(2, seed);
  return RandomIndex(counts[0] + counts[1], seed) < counts[0] ? 0 : 1;
}

// With the probability of the first tuning value, one end of a random inner branch slides to a
// random place.
void MoveToRandomPlace(Try& attempt, const Choice& choice) {
  Seed& seed = attempt.seed;
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  TreeNode* node = RandomNode(tree.intDownPass, HasInnerBranch, seed);
  if (node == nullptr) {
    attempt.abortMove = YES;
    return;
  }
  const std::array<CutEnd, 2> ends = CutBranch(*node);
  std::vector<TreePath> paths;
  // Each end gets a path even if nothing slides, because a length on both paths changes below.
  for (const CutEnd& end : ends) paths.push_back(end.PathTo(RandomIndex(2, seed)));
  const Counts before = CountPlaces(ends, choice);
  const int mover = RandomEnd(before, choice, seed);
  if (RandomNumber(seed) <= attempt.tuning[0]) {
    if (before[mover] == 0) {
      attempt.abortMove = YES;
      return;
    }
    const int place = RandomIndex(before[mover], seed);
    paths[mover] = Places(ends[mover], choice.maxDistance).PathTo(place);
    paths[mover].Slide();
  }
  ChangeLength(node->length, attempt);
  for (TreePath& path : paths) {
    ChangeLength(path.SlidingLength(), attempt);
    path.Relink();
  }
  // The places after the move can only be counted once the links and the order are renewed.
  GetDownPass(tree);
  const Counts after = CountPlaces(ends, choice);
  const auto total = [&](const Counts& counts) -> KesFlt {
    return choice.picksEndFirst ? counts[mover] : counts[0] + counts[1];
  };
  // A total of 10 before and 8 after adds ln(10 / 8) = 0.22. The test also avoids 0 / 0 where
  // there was no place and nothing slid.
  if (before != after) attempt.lnProposalRatio += std::log(total(before) / total(after));
}

}  // namespace

void Move_ExtSS(Try& attempt) {
  Seed& seed = attempt.seed;
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  // The branch above a random node, and the end of it beyond which the other subtree is sought.
  const std::span branches = NodesWithBranch(tree);
  TreeNode* from = branches[RandomIndex(static_cast<int>(branches.size()), seed)];
  TreeNode* to = from->anc;
  const bool isInner = from->right != nullptr && to->right != nullptr;
  // The path goes on beyond `to`, which therefore must not be a tip, not even the one at the root.
  // On an inner branch both directions are possible, with equal chances.
  if (to->right == nullptr || (isInner && RandomNumber(seed) < 0.5)) std::swap(from, to);

  TreePath path(*from, *to);
  path.Append(*OtherNeighbours(*to, *from)[RandomIndex(2, seed)]);
  path.Extend(attempt.tuning[0], YES, seed);
  // With just two branches both end subtrees hang on the same node, and swapping them would leave
  // the topology as it is.
  if (path.NumBranches() > 2) path.SwapEnds();
  ChangeLength(path.Length(0), attempt);
  ChangeLength(path.Length(path.NumBranches() - 1), attempt);
  path.Relink();
  GetDownPass(tree);
}

void Move_RanSPR1(Try& attempt) { MoveToRandomPlace(attempt, {}); }

void Move_RanSPR2(Try& attempt) { MoveToRandomPlace(attempt, {.picksEndFirst = YES}); }

void Move_RanSPR3(Try& attempt) { MoveToRandomPlace(attempt, {.maxDistance = 5}); }

void Move_RanSPR4(Try& attempt) {
  MoveToRandomPlace(attempt, {.maxDistance = 5, .picksEndFirst = YES});
}

}  // namespace kestrel
