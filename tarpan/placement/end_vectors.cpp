#include "tarpan/placement/end_vectors.hpp"

#include <algorithm>
#include <cassert>
#include <cstddef>

#include "tarpan/likelihood/traversal.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/records/node_links.hpp"

namespace tarpan {
namespace {

// Copies one thread's sites of a node's vector to their places.
void CopyShare(const treeInstance& tr, const WholeAlignment& alignment, const SiteShare& share,
               int node, BranchEnd& end) {
  const int inner = node - tr.mxtips - 1;
  const int threads = tr.threads.Threads();
  for (std::size_t model = 0; model < alignment.partitions.size(); ++model) {
    const WholePartition& whole = alignment.partitions[model];
    const PartitionSites& own = share.partitions[model];
    double* const to = end.vector.data() + whole.vectorStart;
    for (int i = 0; i < own.width; ++i) {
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
  if (codes != nullptr) {
    side.codes = codes + partition.lower;
  } else {
    side.vector = vector.data() + partition.vectorStart;
    side.scaling = scaling.data() + partition.lower;
  }
  return side;
}

void EndVectors::PrepareEnd(nodeptr p, BranchEnd& end) const {
  end.codes = nullptr;
  if (isTip(p->number, tr_.mxtips)) {
    end.codes = tr_.cdta.tipPatterns[p->number].data();
    return;
  }
  end.vector.resize(alignment_.flatVectorLength);
  end.scaling.resize(alignment_.flatSiteCount);
}

void EndVectors::Load(std::span<const branchInfo> branches) {
  assert(!tr_.useFastScaling);  // the scaling of each site is needed
  ends_.resize(std::max(ends_.size(), 2 * branches.size()));
  for (std::size_t i = 0; i < branches.size(); ++i) {
    const nodeptr p = branches[i].oP, q = branches[i].oQ;
    BranchEnd &left = ends_[2 * i], &right = ends_[2 * i + 1];
    PrepareEnd(p, left);
    PrepareEnd(q, right);
    ListBranch(p, q, tr_);
    masterBarrier(tr_, [&](SiteShare& share) {
      newviewIterative(tr_, share);
      if (left.codes == nullptr) CopyShare(tr_, alignment_, share, p->number, left);
      if (right.codes == nullptr) CopyShare(tr_, alignment_, share, q->number, right);
    });
  }
}

}  // namespace tarpan
