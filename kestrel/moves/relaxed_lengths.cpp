/*
 * Carries relaxed clocks along when a proposal has changed the branch lengths or the topology of
 * their tree. The tree as it is now is compared with the copy from before, and the differences
 * drive the updates. An event's position is a share of its branch, so a new length alone needs no
 * new position, but it does add a term to the proposal ratio. New links and lengths must be in
 * place before the calls.
 */
#include "kestrel/moves/relaxed_lengths.hpp"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

struct LengthChange {
  int index;  // of the node below the branch
  KesFlt factor;
};

// Branches are matched by node index. The comparison is exact, so an untouched length gives no
// entry.
std::vector<LengthChange> ChangedBranches(const BinaryTree& now, const BinaryTree& before) {
  std::vector<KesFlt> former(before.nodes.size());
  for (const TreeNode* node : before.allDownPass) former[node->index] = node->length;
  std::vector<LengthChange> changes;
  for (const TreeNode* node : NodesWithBranch(now)) {
    const KesFlt length = former[node->index];
    if (node->length != length) changes.push_back({node->index, node->length / length});
  }
  return changes;
}

// Events keep their positions relative to the length.
void StretchEvents(Try& attempt, const Param& clock, const std::vector<LengthChange>& changes) {
  const std::span<const BranchEvents> events = attempt.now.Events(clock);
  for (const auto& [index, factor] : changes) {
    // One ln factor per event: with 3 events on a branch that grows from 0.1 to 0.2 this adds 3 ln
    // 2 = 2.08.
    attempt.lnProposalRatio += static_cast<KesFlt>(events[index].size()) * std::log(factor);
  }
}

// Two branches become one; positions count from the lower end.
void MergeEvents(BranchEvents& lower, BranchEvents& upper, KesFlt lowerShare) {
  for (CppEvent& event : lower) event.position *= lowerShare;
  // With a lower branch of 0.1 and an upper of 0.3 the share is 0.25, and an upper event at 0.5
  // lands at 0.25 + 0.75 * 0.5 = 0.625. Appending keeps ascending lists ascending.
  for (const CppEvent& event : upper) {
    lower.push_back({lowerShare + (1.0 - lowerShare) * event.position, event.rateMult});
  }
  upper.clear();
}

// Undoes a merge, at a share that may differ. The events must ascend, because the cut is found by
// bisection; one exactly at the cut stays below and ends at position 1.
void SplitEvents(BranchEvents& lower, BranchEvents& upper, KesFlt lowerShare) {
  const auto isBelow = [lowerShare](const CppEvent& event) { return event.position <= lowerShare; };
  const auto split = std::ranges::partition_point(lower, isBelow);
  upper.assign(split, lower.end());
  lower.erase(split, lower.end());
  for (CppEvent& event : lower) event.position /= lowerShare;
  for (CppEvent& event : upper) {
    event.position = (event.position - lowerShare) / (1.0 - lowerShare);
  }
}

}  // namespace

void KeepEventPlaces(Try& attempt, const Param& brlens) {
  if (brlens.subParams.empty()) return;
  const auto changes = ChangedBranches(attempt.now.Tree(brlens), attempt.before.Tree(brlens));
  for (const Param* clock : brlens.subParams) {
    if (clock->paramType == PARAM_CPPEVENTS) StretchEvents(attempt, *clock, changes);
  }
}

void MoveEvents(Try& attempt, const Param& brlens, const TreeNode& subtree,
                const TreeNode& formerSibling) {
  const auto lengthBefore = [&nodes = attempt.before.Tree(brlens).nodes](const TreeNode& node) {
    return nodes[node.memIndex].length;
  };
  const auto lowerShare = [](KesFlt lower, KesFlt upper) { return lower / (lower + upper); };
  const TreeNode& joint = *subtree.anc;
  const TreeNode& sibling = Sibling(subtree);
  for (const Param* clock : brlens.subParams) {
    if (clock->paramType != PARAM_CPPEVENTS) continue;
    const std::span<BranchEvents> events = attempt.now.Change(*clock).events;
    // The merge must come first: the split overwrites the entry of the joint, whose old events
    // would be lost. The merge takes its share from the old lengths, the split from the new ones.
    MergeEvents(events[formerSibling.index], events[joint.index],
                lowerShare(lengthBefore(formerSibling), lengthBefore(joint)));
    SplitEvents(events[sibling.index], events[joint.index],
                lowerShare(sibling.length, joint.length));
    attempt.lnProposalRatio += static_cast<KesFlt>(events[subtree.index].size()) *
                               std::log(subtree.length / lengthBefore(subtree));
  }
}

void KeepBranchRates(Try& attempt, const Param& brlens) {
  if (brlens.subParams.empty()) return;
  const auto changes = ChangedBranches(attempt.now.Tree(brlens), attempt.before.Tree(brlens));
  for (const Param* clock : brlens.subParams) {
    if (clock->paramType == PARAM_CPPEVENTS) {
      StretchEvents(attempt, *clock, changes);
    } else if (clock->paramType == PARAM_IGRBRANCHLENS) {
      const std::span<KesFlt> lengths = attempt.now.Change(*clock).subValues;
      for (const auto& [index, factor] : changes) {
        // Effective length over length stays the same: 0.15 over 0.1 becomes 0.3 over 0.2.
        lengths[index] *= factor;
        attempt.lnProposalRatio += std::log(factor);
        if (!BranchRange().Holds(lengths[index])) attempt.abortMove = YES;
      }
    }
  }
}

}  // namespace kestrel
