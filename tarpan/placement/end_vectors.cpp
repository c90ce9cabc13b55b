/*
 * Computes the likelihood vectors at both ends of each given branch and copies them out of the
 * tree into arrays over the whole alignment. Load takes the branches in turn: PrepareEnd notes
 * which ends are tips and makes room, then each thread updates its sites in the tree and copies
 * them. The copy comes before the next branch is listed, as the tree's vectors may turn round for
 * that. At then hands out the part of one partition.
 */
#include "tarpan/placement/end_vectors.hpp"

#include <algorithm>
#include <cassert>
#include <cstddef>

#include "tarpan/likelihood/traversal.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/records/node_links.hpp"

namespace tarpan {
namespace {

// Copies one thread's sites of the vectors to their places.
void CopyShare(const treeInstance& tr, const WholeAlignment& alignment, const SiteShare& share,
               const branchInfo& branch, nodeptr InsertionWay::*side, BranchEnd& end) {
  const int threads = tr.threads.Threads();
  for (std::size_t model = 0; model < alignment.partitions.size(); ++model) {
    const WholePartition& whole = alignment.partitions[model];
    // Inner nodes are numbered after the tips: with mxtips 8, node 9 has vector 0, and a tip gives
    // a negative number.
    const int inner = (branch.epa->ways[whole.branchSet].*side)->number - tr.mxtips - 1;
    if (inner < 0) continue;
    const PartitionSites& own = share.partitions[model];
    double* const to = end.vector.data() + whole.vectorStart;
    for (int i = 0; i < own.width; ++i) {
      // Threads take patterns in turn: of three, one that starts at pattern 4 holds 4, 7 and 10,
      // so no two write to the same place.
      const int pattern = own.firstPattern + i * threads;
      std::copy_n(&own.partialVectors[inner][i * whole.siteLength], whole.siteLength,
                  to + (pattern - whole.lower) * whole.siteLength);
      end.scaling[pattern] = own.siteScaling[inner][i];
    }
  }
}

}  // namespace

Side BranchEnd::At(const WholePartition& partition) const {
  Side side;
  if (codes[partition.branchSet] != nullptr) {
    side.codes = codes[partition.branchSet] + partition.lower;
  } else {
    side.vector = vector.data() + partition.vectorStart;
    side.scaling = scaling.data() + partition.lower;
  }
  return side;
}

void EndVectors::PrepareEnd(const branchInfo& branch, nodeptr InsertionWay::*side,
                            BranchEnd& end) const {
  end.codes.clear();
  bool hasVector = false;
  for (const InsertionWay& way : branch.epa->ways) {
    const int node = (way.*side)->number;
    end.codes.push_back(isTip(node, tr_.mxtips) ? tr_.cdta.tipPatterns[node].data() : nullptr);
    hasVector = hasVector || end.codes.back() == nullptr;
  }
  // With tips in all sets, At takes the codes, so what the vectors hold from an earlier branch is
  // not read.
  if (!hasVector) return;
  end.vector.resize(alignment_.flatVectorLength);
  end.scaling.resize(alignment_.flatSiteCount);
}

void EndVectors::Load(std::span<const branchInfo> branches) {
  assert(!tr_.useFastScaling);  // the scaling of each site is needed
  // Never shrinks, so later calls find the room of earlier ones.
  ends_.resize(std::max(ends_.size(), 2 * branches.size()));
  for (std::size_t i = 0; i < branches.size(); ++i) {
    BranchEnd &left = ends_[2 * i], &right = ends_[2 * i + 1];
    PrepareEnd(branches[i], &InsertionWay::left, left);
    PrepareEnd(branches[i], &InsertionWay::right, right);
    // All vectors then look towards the branch, and so do those of its ways.
    ListBranch(branches[i].oP, branches[i].oQ, tr_);
    masterBarrier(tr_, [&](SiteShare& share) {
      newviewIterative(tr_, share);
      CopyShare(tr_, alignment_, share, branches[i], &InsertionWay::left, left);
      CopyShare(tr_, alignment_, share, branches[i], &InsertionWay::right, right);
    });
  }
}

}  // namespace tarpan
