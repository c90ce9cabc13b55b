/*
 * Finds, for each set of branch lengths, the stretch of tree that the set can't tell from a given
 * branch. The constructor notes which partitions have data behind the node records, then Find
 * walks outwards from both ends of the branch and adds up the lengths it passes. The shape of the
 * tree must stay as it was at construction, while branch values are read anew in each call.
 */
#include "tarpan/placement/insertion_ways.hpp"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>

#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// A branch value z is exp(-length). The floor zmin keeps the logarithm finite when z is 0.
double LengthOf(nodeptr p, int set) { return -std::log(std::max(p->z[set], zmin)); }

}  // namespace

InsertionWays::InsertionWays(const treeInstance& tr) : tr_(tr) {
  if (tr.coveredPartitions.empty()) return;
  covered_.resize(tr.storage.nodes.size());
  const auto behind = [&](nodeptr p) -> PartitionSet& {
    return covered_[static_cast<std::size_t>(p - tr.storage.nodes.data())];
  };
  const auto fill = [&](nodeptr p) {
    behind(p) = isTip(p->number, tr.mxtips) ? tr.coveredPartitions[p->number]
                                            : behind(p->next->back) | behind(p->next->next->back);
  };
  const std::vector<nodeptr> nodes = PostOrder(findAnyTip(tr.start, tr.mxtips)->back);
  // Children come before their parents here, so both subtrees that an inner record needs are
  // filled already.
  std::ranges::for_each(nodes, fill);
  // The records that look the other way need the reverse order: each takes its sibling from the
  // first pass and the parent's far side from this one.
  for (auto p = nodes.rbegin(); p != nodes.rend(); ++p) fill((*p)->back);
}

// Whether a taxon behind p has any.
bool InsertionWays::HasData(nodeptr p, int set) const {
  return covered_[static_cast<std::size_t>(p - tr_.storage.nodes.data())][set];
}

std::vector<InsertionWay> InsertionWays::Find(nodeptr p) const {
  std::vector<InsertionWay> ways;
  for (int set = 0; set < tr_.numBranches; ++set) {
    ways.push_back(covered_.empty() ? InsertionWay{p, p->back, p->z[set]} : Find(p, set));
  }
  return ways;
}

// Goes on from p, where there are data, until these come from two sides or from a tip. Adds what it
// has passed to `length`.
nodeptr InsertionWays::NearestNode(nodeptr p, int set, double& length) const {
  while (!isTip(p->number, tr_.mxtips)) {
    const nodeptr first = p->next->back, second = p->next->next->back;
    if (HasData(first, set) && HasData(second, set)) break;
    // Data are known to lie behind p, so if the first side has none, the second must have them.
    p = HasData(first, set) ? first : second;
    length += LengthOf(p, set);
  }
  return p;
}

InsertionWay InsertionWays::Find(nodeptr p, int set) const {
  const InsertionWay branch = {p, p->back, p->z[set]};
  const bool isLeft = HasData(p, set), isRight = HasData(p->back, set);
  if (!isLeft && !isRight) return branch;

  InsertionWay way = branch;
  double before = 0.0, own = LengthOf(p, set), after = 0.0;
  if (!isLeft || !isRight) {
    // The length up to the way is dropped, because it isn't part of the way that the branch hangs
    // on.
    double toWay = 0.0;
    const nodeptr node = NearestNode(isLeft ? p : p->back, set, toWay);
    if (isTip(node->number, tr_.mxtips)) {  // the only taxon with data
      (isLeft ? way.left : way.right) = node;
      return way;
    }
    way.left = node->next->back;
    way.right = node->next->next->back;
    before = LengthOf(way.left, set);
    own = 0.0;
    after = LengthOf(way.right, set);
  }
  way.left = NearestNode(way.left, set, before);
  way.right = NearestNode(way.right, set, after);
  const double whole = before + own + after;
  // Nothing was added on either side, so the branch keeps its exact value. This also avoids
  // dividing by a length of 0.
  if (own == whole) return branch;
  // This may be longer than one branch can be.
  way.z = std::max(std::exp(-whole), std::numeric_limits<double>::min());
  // With 0.1 before, 0.2 of its own and 0.1 after, the branch covers 0.25 to 0.75 of the way.
  way.from = before / whole;
  way.to = (before + own) / whole;
  return way;
}

}  // namespace tarpan
