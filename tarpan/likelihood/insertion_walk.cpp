/*
 * Scores one subtree in many branches while reusing what successive places have in common. GoTo
 * cuts the path back to the shared part and adds the new branch; Score then lists updates for the
 * near sides still lacking a vector. From there the threads either combine three vectors directly
 * with the graft kernels, or compute the inserted node in a spare vector and evaluate as usual.
 */
#include "tarpan/likelihood/insertion_walk.hpp"

#include <algorithm>
#include <cmath>

#include "tarpan/kernels/kernel_names.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/partition_view.hpp"
#include "tarpan/likelihood/traversal.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/records/node_links.hpp"

namespace tarpan {
namespace {

// The record has no links, and `x` marks its vector as present, so it can stand in an update
// without being computed itself.
treeNode MakeEnd(int number, double* z) {
  treeNode end;
  end.number = number;
  end.z = z;
  end.x = true;
  return end;
}

// A single partition without such a kernel sends the whole tree the general way.
bool HasGraftKernels(const treeInstance& tr) {
  if (CountsEverySite(tr) || tr.estimatePerSiteAA) return false;
  return std::ranges::all_of(tr.partitionData, [&](const partitionInfo& partition) {
    return PickKernels(partition.dataType, tr.rateHetModel).scoreGraft != nullptr;
  });
}

}  // namespace

// Values multiply along a path: 0.81 becomes 0.9 on either side, and 0.9 * 0.9 is 0.81 again.
std::vector<double> HalveBranch(std::span<const double> z) {
  std::vector<double> half(z.begin(), z.end());
  for (double& value : half) value = std::clamp(std::sqrt(value), zmin, zmax);
  return half;
}

InsertionWalk::InsertionWalk(treeInstance& tr, nodeptr start, nodeptr subtree)
    : tr_(tr), subtree_(subtree), hasKernels_(HasGraftKernels(tr)), path_{start} {}

void InsertionWalk::GoTo(nodeptr q, int distance) {
  path_.resize(static_cast<std::size_t>(distance));
  path_.push_back(q);
  // Expects a distance of at least 1. With near sides computed up to 3, going to distance 2 leaves
  // three entries and lowers the mark to 1, so only the replaced end is computed anew.
  computed_ = std::min(computed_, path_.size() - 2);
}

// The near end of a branch on the path.
treeNode InsertionWalk::NearSide(std::size_t distance) const {
  const nodeptr q = path_[distance];
  // One spare node for each distance keeps the nearer vectors intact when the walk moves sideways.
  // Number 0 is left for the inserted node.
  const int spare = SpareNode(tr_, static_cast<int>(distance));
  return MakeEnd(distance == 0 ? q->back->number : spare, q->z);
}

// Appends the update for a branch whose predecessor has its vector.
void InsertionWalk::ListNearSide(std::size_t distance) {
  traversalDescriptor& list = tr_.td[0];
  const nodeptr passed = path_[distance - 1];
  const nodeptr left = passed->next->back;
  const nodeptr sibling = left == path_[distance] ? passed->next->next->back : left;
  // Only the first step reads a node of the tree as its near side; later ones read the spare
  // vector made just before.
  if (distance == 1 && !passed->back->x) computeTraversalInfo(passed->back, list, tr_.mxtips);
  if (!sibling->x) computeTraversalInfo(sibling, list, tr_.mxtips);
  AppendUpdate(NearSide(distance), NearSide(distance - 1), *sibling, tr_.mxtips, list);
}

double InsertionWalk::Score() {
  traversalDescriptor& list = tr_.td[0];
  treeNode inserted = MakeEnd(SpareNode(tr_, 0), subtree_->z);
  // The branch has to open the list; the updates are appended behind it, each after those it
  // reads.
  ListBranch(&inserted, subtree_, tr_);
  while (computed_ + 1 < path_.size()) ListNearSide(++computed_);
  const nodeptr q = path_.back();
  if (!q->x) computeTraversalInfo(q, list, tr_.mxtips);
  std::vector<double> half = HalveBranch({q->z, static_cast<std::size_t>(tr_.numBranches)});
  if (hasKernels_) {
    masterBarrier(tr_, [&](SiteShare& share) { GraftShare(half, share); });
    // Set after the barrier, because the threads read it to decide whether to fill their buffers.
    isPrepared_ = true;
    return tr_.likelihood = SumShares(tr_);
  }
  // Comes last, as it reads the vectors of q and of the near side.
  AppendUpdate(inserted, MakeEnd(q->number, half.data()),
               MakeEnd(NearSide(computed_).number, half.data()), tr_.mxtips, list);
  return tr_.likelihood = EvaluateTraversal(tr_);
}

// The part of one thread.
void InsertionWalk::GraftShare(std::span<const double> half, SiteShare& share) const {
  newviewIterative(tr_, share);
  const int q = path_.back()->number, r = NearSide(computed_).number, s = subtree_->number;
  for (int model = 0; model < tr_.NumberOfModels(); ++model) {
    PartitionSites& own = share.partitions[model];
    // Cleared before the width is checked, so that a thread without sites here adds nothing to the
    // sum.
    share.likelihoods[model] = {};
    share.scalings[model] = 0;
    if (own.width == 0) continue;
    const PartitionView view(tr_, share, model);
    if (!isPrepared_) own.subtreeBuffer.resize(own.width * view.siteLength);
    view.ForEachBlock([&](int begin, const Sites& sites) {
      double* const table = own.subtreeBuffer.data() + begin * view.siteLength;
      // The table depends on the subtree and its branch but not on the place, so one filling
      // serves the whole walk. Walks over the same tree share these buffers and must not
      // alternate.
      if (!isPrepared_) {
        view.kernels.weighSubtree(view.model, sites, view.GetSide(s, begin),
                                  std::log(std::max(subtree_->z[view.branchSet], zmin)), table,
                                  share.workspace);
      }
      const GraftTask task = {view.GetSide(q, begin), view.GetSide(r, begin),
                              std::log(half[view.branchSet]), table};
      share.likelihoods[model] += view.kernels.scoreGraft(view.model, sites, task, share.workspace);
    });
    // Three vectors are multiplied at each site, so their scalings add up.
    share.scalings[model] = own.globalScaler[q] + own.globalScaler[r] + own.globalScaler[s];
  }
}

}  // namespace tarpan
