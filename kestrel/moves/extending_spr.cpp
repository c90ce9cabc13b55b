#include "kestrel/moves/extending_spr.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "kestrel/moves/cut_branch.hpp"
#include "kestrel/moves/node_choice.hpp"
#include "kestrel/trees/binary_tree.hpp"

namespace kestrel {
namespace {

bool CanSlide(const CutEnd& end) { return end.CanSlide(0) || end.CanSlide(1); }

bool HasEndThatCanSlide(TreeNode* node) {
  return HasInnerBranch(node) && std::ranges::any_of(CutBranch(*node), CanSlide);
}

TreePath OpenPath(const CutEnd& end, Seed& seed) {
  const bool isFree = end.CanSlide(0) == end.CanSlide(1);
  return end.PathTo(isFree ? RandomIndex(2, seed) : end.CanSlide(1));
}

// Where a path ends for want of a way on, it stopped for certain, and the way back has only one
// direction to start in. Elsewhere each takes its chance, whose ln is given.
KesFlt LnRatioOfStops(const TreePath& path, KesFlt lnChance) {
  if (path.NumBranches() == 2 || path.CanGoOn() == path.CanGoBack()) return 0.0;
  return path.CanGoBack() ? lnChance : -lnChance;
}

// Both ends of a random inner branch slide, except that only one of them may do so under SPR. One
// of them takes its first step for sure.
void Regraft(Try& attempt, bool onlyOneSlides) {
  Seed& seed = attempt.seed;
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  TreeNode* node = RandomNode(tree.intDownPass, HasEndThatCanSlide, seed);
  if (node == nullptr) {
    attempt.abortMove = YES;
    return;
  }
  const std::array<CutEnd, 2> ends = CutBranch(*node);
  const bool isFree = CanSlide(ends[0]) == CanSlide(ends[1]);
  const int sure = isFree ? RandomIndex(2, seed) : CanSlide(ends[1]);
  const KesFlt extension = attempt.tuning[0];
  ChangeLength(node->length, attempt);
  for (int i = 0; i < 2; ++i) {
    if (onlyOneSlides && i != sure) continue;
    TreePath path = OpenPath(ends[i], seed);
    path.Extend(extension, i == sure, seed);
    attempt.lnProposalRatio += LnRatioOfStops(path, std::log(2.0 * (1.0 - extension)));
    path.Slide();
    ChangeLength(path.SlidingLength(), attempt);
    path.Relink();
  }
  GetDownPass(tree);
}

template <class T>
void Shuffle(std::vector<T>& items, Seed& seed) {
  const int count = static_cast<int>(items.size());
  for (int i = 0; i < count; ++i) std::swap(items[i], items[i + RandomIndex(count - i, seed)]);
}

void ShuffleLengths(const std::vector<KesFlt*>& places, Seed& seed) {
  std::vector<KesFlt> lengths;
  for (const KesFlt* place : places) lengths.push_back(*place);
  Shuffle(lengths, seed);
  for (std::size_t i = 0; i < places.size(); ++i) *places[i] = lengths[i];
}

// The branches beside a node that slid: the one that it left behind, and both at its new place.
std::vector<KesFlt*> LengthsAround(TreePath& path) {
  const int last = path.NumBranches() - 1;
  if (last == 1) return {&path.Length(0), &path.Length(1)};
  return {&path.Length(0), &path.Length(last - 1), &path.Length(last)};
}

// Both ends of a random inner branch slide, and none takes a sure step. `changeLengths` gets their
// paths and the length of the branch between them.
template <class ChangeLengths>
void RegraftBothEnds(Try& attempt, ChangeLengths changeLengths) {
  Seed& seed = attempt.seed;
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  TreeNode* node = RandomNode(tree.intDownPass, HasInnerBranch, seed);
  if (node == nullptr) {
    attempt.abortMove = YES;
    return;
  }
  const KesFlt extension = attempt.tuning[0];
  std::vector<TreePath> paths;
  for (const CutEnd& end : CutBranch(*node)) {
    TreePath& path = paths.emplace_back(end.PathTo(RandomIndex(2, seed)));
    path.Extend(extension, NO, seed);
    attempt.lnProposalRatio += LnRatioOfStops(path, std::log(1.0 - extension));
    path.Slide();
  }
  changeLengths(paths, node->length);
  for (const TreePath& path : paths) path.Relink();
  GetDownPass(tree);
}

}  // namespace

void Move_ExtSPR(Try& attempt) { Regraft(attempt, YES); }

void Move_ExtTBR(Try& attempt) { Regraft(attempt, NO); }

void Move_ExtTBR1(Try& attempt) {
  RegraftBothEnds(attempt, [&](std::vector<TreePath>& paths, KesFlt& cutLength) {
    ChangeLength(cutLength, attempt);
    for (TreePath& path : paths) ChangeLength(path.SlidingLength(), attempt);
  });
}

// Neighbouring lengths may change places.
void Move_ExtTBR2(Try& attempt) {
  RegraftBothEnds(attempt, [&](std::vector<TreePath>& paths, KesFlt& cutLength) {
    ChangeLength(cutLength, attempt);
    for (TreePath& path : paths) {
      const std::vector<KesFlt*> lengths = LengthsAround(path);
      const bool hasMoved = lengths.size() == 3;
      if (hasMoved && RandomNumber(attempt.seed) < 0.5) std::swap(*lengths[0], *lengths[1]);
      const bool swapsLast = hasMoved && RandomNumber(attempt.seed) < 0.5;
      if (swapsLast) std::swap(*lengths[1], *lengths[2]);
      ChangeLength(swapsLast ? *lengths[2] : path.SlidingLength(), attempt);
    }
  });
}

// The lengths around each end that moved change places at random.
void Move_ExtTBR3(Try& attempt) {
  RegraftBothEnds(attempt, [&](std::vector<TreePath>& paths, KesFlt& cutLength) {
    ChangeLength(cutLength, attempt);
    for (TreePath& path : paths) {
      const std::vector<KesFlt*> lengths = LengthsAround(path);
      if (lengths.size() == 3) ShuffleLengths(lengths, attempt.seed);
      ChangeLength(*lengths[RandomIndex(static_cast<int>(lengths.size()), attempt.seed)], attempt);
    }
  });
}

// All lengths around both ends change places at random.
void Move_ExtTBR4(Try& attempt) {
  RegraftBothEnds(attempt, [&](std::vector<TreePath>& paths, KesFlt& cutLength) {
    std::vector<KesFlt*> lengths = {&cutLength};
    for (TreePath& path : paths) {
      const std::vector<KesFlt*> more = LengthsAround(path);
      lengths.insert(lengths.end(), more.begin(), more.end());
    }
    ShuffleLengths(lengths, attempt.seed);
    Shuffle(lengths, attempt.seed);
    for (int i = 0; i < 3; ++i) ChangeLength(*lengths[i], attempt);
  });
}

}  // namespace kestrel
