#include "kestrel/trees/calibrated_clock.hpp"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/priors.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/clock_trees.hpp"

namespace kestrel {
namespace {

constexpr KesFlt kShortestBranch = 1e-8F;
constexpr KesFlt kLongestBranch = 100.0;

KesFlt OldestChild(const TreeNode& node) {
  return node.left == nullptr ? 0.0 : std::max(node.left->nodeDepth, node.right->nodeDepth);
}

// The youngest age that a calibration allows.
KesFlt MinimumAge(const Calibration& calibration) {
  if (calibration.prior == CALIB_FIXED) return calibration.age;
  return calibration.prior == CALIB_UNIFORM ? calibration.min : calibration.offset;
}

KesFlt MaximumAge(const Calibration& calibration) {
  if (calibration.prior == CALIB_FIXED) return calibration.age;
  return calibration.prior == CALIB_UNIFORM ? calibration.max : std::numeric_limits<KesFlt>::max();
}

// Whether the root can be as old as the clock rate wants it.
bool HasFreeAge(const BinaryTree& tree) {
  return !tree.root->left->isDated && !FixedTreeAge(tree).has_value();
}

// Finds the ages of a calibrated tree. Until they are final, depths hold the youngest age that the
// node can have given all below it.
class StartAges {
 public:
  explicit StartAges(BinaryTree& tree) : tree_(tree) {}

  Status Find(KesFlt clockRate, Seed& seed) {
    if (FindAges(seed) != NO_ERROR) return ERROR;
    if (!HasFreeAge(tree_)) return NO_ERROR;
    const KesFlt shortest = ShortestTime() * clockRate;
    if (shortest <= 0.0 || shortest >= kShortestBranch) return NO_ERROR;
    // So low a rate needs more time than a tree has by default. Relaxed clocks hardly find their
    // way up from heights near the smallest one.
    constexpr KesFlt kHeight = 0.1;  // in expected substitutions
    rootFactor_ = kHeight / (tree_.root->left->age * clockRate);
    return FindAges(seed);
  }

 private:
  Status FindAges(Seed& seed) {
    for (TreeNode* node : tree_.allDownPass) {
      if (node != tree_.root && SetYoungestAge(*node) != NO_ERROR) return ERROR;
    }
    TreeNode& root = *tree_.root->left;
    if (SetRootAge(root, seed) != NO_ERROR) return ERROR;
    SetAgesBelow(root);
    return NO_ERROR;
  }

  KesFlt ShortestTime() const {
    KesFlt shortest = std::numeric_limits<KesFlt>::max();
    for (const TreeNode* node : tree_.allDownPass) {
      if (node == tree_.root || node->anc == tree_.root) continue;
      shortest = std::min(shortest, node->anc->age - node->age);
    }
    return shortest;
  }

  Status Inconsistent(const TreeNode& node) const {
    if (node.anc == tree_.root) return Refuse("Calibration inconsistency for root node\n");
    return Refuse("Calibration inconsistency for node '%s'\n",
                  constraints.constraintNames[node.lockId].c_str());
  }

  Status SetYoungestAge(TreeNode& node) {
    const KesFlt oldestChild = OldestChild(node);
    node.age = -1.0;
    node.nodeDepth = oldestChild;
    if (node.isDated) {
      // Every branch needs some time.
      if (node.left != nullptr && MaximumAge(*node.calib) <= oldestChild) {
        return Inconsistent(node);
      }
      node.nodeDepth = std::max(oldestChild, MinimumAge(*node.calib));
    }
    if (node.left == nullptr || (node.isDated && node.nodeDepth > oldestChild)) {
      node.age = node.nodeDepth;
    }
    return NO_ERROR;
  }

  Status SetRootAge(TreeNode& root, Seed& seed) {
    const KesFlt older = 1.5 * (root.nodeDepth > 0.0 ? root.nodeDepth : 1.0);
    if (!root.isDated) {
      const std::optional<KesFlt> fixed = FixedTreeAge(tree_);
      if (fixed && *fixed <= root.nodeDepth) return Inconsistent(root);
      root.age = fixed.value_or(rootFactor_ * older);
    } else if (root.calib->prior == CALIB_UNIFORM) {
      root.age = std::min(root.calib->max, older);
    } else if (root.calib->prior == CALIB_OFFSETEXPONENTIAL) {
      const KesFlt drawn = root.calib->offset - std::log(RandomNumber(seed)) / root.calib->lambda;
      root.age = std::max(drawn, older);
    }
    return NO_ERROR;
  }

  // Spreads the nodes without an age between the nearest older and younger ones that have one.
  void SetAgesBelow(TreeNode& root) {
    for (TreeNode* child : {root.left, root.right}) SetAge(*child, root.age, 2);
  }

  void SetAge(TreeNode& node, KesFlt limit, int steps) {
    if (node.left == nullptr) return;
    if (node.age >= 0.0) {
      SetAgesBelow(node);
      return;
    }
    if (node.isDated) {
      // The calibration allows some time above the oldest child.
      limit = std::min(limit, MaximumAge(*node.calib));
      node.age = node.nodeDepth + (limit - node.nodeDepth) / steps;
      SetAgesBelow(node);
      return;
    }
    for (TreeNode* child : {node.left, node.right}) SetAge(*child, limit, steps + 1);
    const KesFlt oldestChild = std::max(node.left->age, node.right->age);
    node.age = oldestChild + (limit - oldestChild) / steps;
  }

  BinaryTree& tree_;
  KesFlt rootFactor_ = 1.0;
};

// Heights above the deepest tip, by memIndex.
std::vector<KesFlt> FindHeights(const BinaryTree& tree) {
  std::vector<KesFlt> distances(tree.nodes.size());
  KesFlt largest = 0.0;
  for (auto p = tree.allDownPass.rbegin() + 1; p != tree.allDownPass.rend(); ++p) {
    const TreeNode& node = **p;
    if (node.anc != tree.root) {
      distances[node.memIndex] = distances[node.anc->memIndex] + node.length;
    }
    largest = std::max(largest, distances[node.memIndex]);
  }
  for (KesFlt& distance : distances) distance = largest - distance;
  return distances;
}

// What is known about a node when its branch lengths can't change.
struct DatedHeight {
  KesFlt height;  // above the deepest tip, in expected substitutions
  KesFlt min;
  std::optional<KesFlt> max;
};

// Nodes whose age has a limit; the deepest tip has height 0.
std::vector<DatedHeight> FindDatedHeights(const BinaryTree& tree) {
  std::vector<DatedHeight> dated;
  const std::vector<KesFlt> heights = FindHeights(tree);
  const std::optional<KesFlt> rootAge = FixedTreeAge(tree);
  for (const TreeNode* node : tree.allDownPass) {
    if (node == tree.root) continue;
    const KesFlt height = heights[node->memIndex];
    if (node->isDated) {
      dated.push_back({height, MinimumAge(*node->calib), std::nullopt});
      if (node->calib->prior != CALIB_OFFSETEXPONENTIAL) {
        dated.back().max = MaximumAge(*node->calib);
      }
    } else if (node->left == nullptr) {
      dated.push_back({height, 0.0, 0.0});
    } else if (node->anc == tree.root && rootAge) {
      dated.push_back({height, *rootAge, rootAge});
    }
  }
  return dated;
}

// The clock rates at which heights and ages agree.
struct RateRange {
  KesFlt rounding = 0.0;  // heights that differ by no more are equal
  std::optional<KesFlt> lower;
  std::optional<KesFlt> upper;

  // NO when no rate suits the pair.
  bool Narrow(const DatedHeight& a, const DatedHeight& b, KesFlt tolerance) {
    if (AreDoublesEqual(a.height, b.height, rounding)) {
      return !IsOlder(a.min, b.max, tolerance) && !IsOlder(b.min, a.max, tolerance);
    }
    const DatedHeight& older = a.height > b.height ? a : b;
    const DatedHeight& younger = a.height > b.height ? b : a;
    const KesFlt difference = older.height - younger.height;
    if (younger.max && older.min > *younger.max) {
      const KesFlt rate = difference / (older.min - *younger.max);
      upper = std::min(rate, upper.value_or(rate));
    }
    if (!older.max) return YES;
    if (*older.max <= younger.min) {
      return difference <= 1e-5 && !IsOlder(younger.min, older.max, tolerance);
    }
    const KesFlt rate = difference / (*older.max - younger.min);
    lower = std::max(rate, lower.value_or(rate));
    return YES;
  }

 private:
  static bool IsOlder(KesFlt min, std::optional<KesFlt> max, KesFlt tolerance) {
    return max && min > *max && !AreDoublesEqual(min, *max, tolerance);
  }
};

bool FindRates(const std::vector<DatedHeight>& dated, KesFlt tolerance, RateRange& rates) {
  for (std::size_t i = 0; i < dated.size(); ++i) {
    for (std::size_t j = i + 1; j < dated.size(); ++j) {
      if (!rates.Narrow(dated[i], dated[j], tolerance)) return NO;
    }
  }
  if (!rates.lower || !rates.upper || *rates.upper >= *rates.lower) return YES;
  if (!AreDoublesEqual(*rates.lower, *rates.upper, tolerance)) return NO;
  rates.upper = rates.lower;
  return YES;
}

// Depths and ages of a tree whose branch lengths can't change. When all tips are dated, none of
// them needs to lie in the present.
void PlaceInTime(BinaryTree& tree, const std::vector<DatedHeight>& dated, KesFlt clockRate) {
  KesFlt shift = 0.0;
  KesFlt room = std::numeric_limits<KesFlt>::max();
  for (const DatedHeight& node : dated) {
    const KesFlt age = node.height / clockRate;
    shift = std::max(shift, node.min - age);
    if (node.max) room = std::min(room, *node.max - age);
  }
  shift = std::min(shift, room);
  SetNodeDepths(tree);
  if (shift >= 1e-8) {
    for (TreeNode* node : tree.allDownPass) {
      if (node != tree.root) node->nodeDepth += shift * clockRate;
    }
  }
  SetNodeAges(tree, clockRate);
}

}  // namespace

std::optional<KesFlt> FixedTreeAge(const BinaryTree& tree) {
  const ModelParams& settings = modelParams[tree.divisions[0]];
  if (settings.clockPrior != "Uniform" || tree.root->left->isDated) return std::nullopt;
  return FixedValue(settings, kTreeAgePr);
}

Status InitCalibratedBrlens(BinaryTree& tree, Seed& seed, KesFlt clockRate) {
  if (!tree.isRooted) return Refuse("Tree is unrooted\n");
  if (StartAges(tree).Find(clockRate, seed) != NO_ERROR) return ERROR;
  for (TreeNode* node : tree.allDownPass) {
    if (node != tree.root) node->nodeDepth = clockRate * node->age;
  }
  SetClockBrlens(tree);
  return NO_ERROR;
}

bool IsCalibratedClockSatisfied(BinaryTree& tree, KesFlt& minRate, KesFlt& maxRate,
                                KesFlt tolerance) {
  minRate = 2.0;  // no rate at all
  maxRate = 1.0;
  if (!tree.isRooted) return NO;
  const std::vector<DatedHeight> dated = FindDatedHeights(tree);
  RateRange rates;
  // They are sums of lengths.
  rates.rounding = 1e-12 * FindHeights(tree)[tree.root->left->memIndex];
  if (!FindRates(dated, tolerance, rates)) {
    PrintMessage("Branch lengths do not satisfy the calibration(s)\n");
    return NO;
  }
  minRate = rates.lower.value_or(0.0);
  maxRate = rates.upper.value_or(std::numeric_limits<KesFlt>::max());

  PlaceInTime(tree, dated, rates.lower.value_or(rates.upper ? *rates.upper / 2.0 : 1.0));
  return YES;
}

void findAllowedClockrate(BinaryTree& tree, KesFlt& minRate, KesFlt& maxRate) {
  if (tree.userBrlens) {
    IsCalibratedClockSatisfied(tree, minRate, maxRate, 0.001);
    return;
  }
  minRate = 0.0;
  maxRate = std::numeric_limits<KesFlt>::max();
  for (const TreeNode* node : tree.allDownPass) {
    if (node == tree.root || node->anc == tree.root) continue;
    const KesFlt time = node->anc->age - node->age;
    minRate = std::max(minRate, kShortestBranch / time);
    maxRate = std::min(maxRate, kLongestBranch / time);
  }
}

void MakeRoomForClockrate(BinaryTree& tree, KesFlt clockRate) {
  if (tree.userBrlens || !HasFreeAge(tree)) return;
  KesFlt minRate = 0.0;
  KesFlt maxRate = 0.0;
  findAllowedClockrate(tree, minRate, maxRate);
  constexpr KesFlt kRounding = 1e-4;  // a sampled tree may have branches right at the bounds
  if (clockRate >= (1.0 - kRounding) * minRate && clockRate <= (1.0 + kRounding) * maxRate) return;
  Seed unused = 1;  // only the age of a dated root is drawn
  static_cast<void>(InitCalibratedBrlens(tree, unused, clockRate));
}

void UpdateTreeWithClockrate(BinaryTree& tree, KesFlt clockRate) {
  if (tree.userBrlens) {
    PlaceInTime(tree, FindDatedHeights(tree), clockRate);
    return;
  }
  for (TreeNode* node : tree.allDownPass) {
    if (node != tree.root) node->nodeDepth = node->age * clockRate;
  }
  SetClockBrlens(tree);
}

}  // namespace kestrel
