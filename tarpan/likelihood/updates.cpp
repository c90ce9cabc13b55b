/*
 * Computes the vectors of inner nodes that the lists of a tree ask for. The newview functions make
 * the lists, and RunUpdates has the threads work them off, each on its own share. There
 * PartitionUpdates first drops the steps whose vectors can be reused and makes room for the rest,
 * then computes block by block. Where equal sites are found, a vector may stay unfinished until
 * FinishVector completes it; UpdateBranchEnds sees to that for both ends of the branch.
 */
#include "tarpan/likelihood/updates.hpp"

#include <algorithm>
#include <cassert>
#include <vector>

#include "tarpan/likelihood/partition_view.hpp"
#include "tarpan/likelihood/traversal.hpp"
#include "tarpan/likelihood/vector_reuse.hpp"
#include "tarpan/records/node_links.hpp"

namespace tarpan {
namespace {

// Vectors keep their memory while their size stays: in a search it does.
template <class Vector>
void FitSize(Vector& vector, std::size_t size) {
  // A new vector rather than a resize, which would copy the old values.
  if (vector.size() != size) vector = Vector(size);
}

// Works off the list of a partition on one thread's sites.
class PartitionUpdates {
 public:
  // `looksAtBranch`: the ends of the branch that begins the list are needed next.
  PartitionUpdates(const treeInstance& tr, SiteShare& share, int partition,
                   const traversalDescriptor& steps, bool looksAtBranch)
      : view_(tr, share, partition),
        steps_(steps),
        mxtips_(tr.mxtips),
        own_(share.partitions[partition]),
        workspace_(share.workspace),
        looksAtBranch_(looksAtBranch) {
    VectorReuse reuse(view_, own_, mxtips_);
    for (int i = 1; i < steps_.count; ++i) {
      if (reuse.Find(steps_.entries[i], steps_.Qz(i)[view_.branchSet],
                     steps_.Rz(i)[view_.branchSet])) {
        continue;
      }
      // The vectors get their size here, before Run, which goes through all steps within each
      // block.
      Prepare(steps_.entries[i]);
      left_.push_back(i);
    }
  }

  // Does all steps for a block of sites after the other: what a child has is still in the cache
  // when its parent needs it.
  void Run() {
    view_.ForEachBlock([&](int begin, const Sites& sites) {
      for (const int i : left_) Update(i, sites, begin);
    });
    // The children's totals are added after all blocks, or they would count once per block. The
    // list has children first, so their sums are complete: 1 of the node's own with children at 2
    // and 3 gives 6.
    for (const int i : left_) {
      const traversalEntry& step = steps_.entries[i];
      own_.globalScaler[step.pNumber] +=
          own_.globalScaler[step.qNumber] + own_.globalScaler[step.rNumber];
    }
  }

 private:
  // The ends of the branch are read next, so they are finished at once. Without looksAtBranch_,
  // entry 0 has no say, as it may be left from an earlier list.
  bool HasToFinish(int node) const {
    const traversalEntry& branch = steps_.entries[0];
    return !view_.CanLeaveUnfinished() ||
           (looksAtBranch_ && (node == branch.pNumber || node == branch.qNumber));
  }

  // Makes room for what the step computes.
  void Prepare(const traversalEntry& step) {
    const int inner = step.pNumber - mxtips_ - 1;
    own_.isFinished[inner] = HasToFinish(step.pNumber) ? 1 : 0;
    const int gaps = view_.sites.storage == SiteStorage::kAll ? 0 : JoinGaps(step);
    // JoinGaps tells how many sites a packed vector leaves out: of 100 sites with 30 such gaps, 70
    // are stored.
    const int stored = view_.sites.storage == SiteStorage::kPacked ? own_.width - gaps : own_.width;
    FitSize(own_.partialVectors[inner], stored * view_.siteLength);
    if (view_.countsEverySite) {
      FitSize(own_.siteScaling[inner], static_cast<std::size_t>(own_.width));
    }
    if (view_.findsEqualSites) {
      FitSize(own_.firstEqual[inner], static_cast<std::size_t>(own_.width));
    }
    // Cleared, since Update adds to it block by block.
    own_.globalScaler[step.pNumber] = 0;
  }

  int JoinGaps(const traversalEntry& step) {
    FitSize(own_.gapColumns, own_.partialVectors.size() * view_.siteLength);
    const auto words = static_cast<std::size_t>(own_.gapVectorWords);
    // Reads the rows of both children, so theirs must be joined first, as the order of the list
    // ensures. The row of node n begins at n * words.
    return JoinGapBits({own_.GapBits(step.qNumber), words}, {own_.GapBits(step.rNumber), words},
                       own_.width, {own_.gapBits.data() + step.pNumber * words, words});
  }

  // `sites` are those from `begin` on.
  void Update(int index, const Sites& sites, int begin) {
    const traversalEntry& step = steps_.entries[index];
    const int inner = step.pNumber - mxtips_ - 1;
    UpdateTask task;
    task.first = view_.GetSide(step.qNumber, begin);
    task.second = view_.GetSide(step.rNumber, begin);
    task.firstBranch = steps_.Qz(index)[view_.branchSet];
    task.secondBranch = steps_.Rz(index)[view_.branchSet];
    task.vector = own_.partialVectors[inner].data() + begin * view_.siteLength;
    task.finish = own_.isFinished[inner] != 0;
    if (view_.countsEverySite) task.scaling = own_.siteScaling[inner].data() + begin;
    if (view_.findsEqualSites) task.firstEqual = own_.firstEqual[inner].data() + begin;
    // With these storages all sites are a single block, so the gap bits need no shift by `begin`.
    if (sites.storage != SiteStorage::kAll) {
      task.gapBits = own_.GapBits(step.pNumber);
      task.gapColumn = &own_.gapColumns[inner * view_.siteLength];
    }
    own_.globalScaler[step.pNumber] += view_.kernels.update(view_.model, sites, task, workspace_);
  }

  PartitionView view_;
  const traversalDescriptor& steps_;
  int mxtips_;
  PartitionSites& own_;
  Workspace& workspace_;
  bool looksAtBranch_;
  std::vector<int> left_;  // steps to compute: the others have their vectors already
};

void RunUpdates(treeInstance& tr) {
  // A count of 1 is entry 0 alone: if no list has more, the threads aren't called.
  const bool any = std::any_of(tr.td.begin(), tr.td.end(),
                               [](const traversalDescriptor& list) { return list.count > 1; });
  if (any) masterBarrier(tr, [&](SiteShare& share) { newviewIterative(tr, share); });
}

void UpdatePartitions(const treeInstance& tr, SiteShare& share, bool looksAtBranch) {
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const traversalDescriptor& steps = tr.td[tr.multiGene ? model : 0];
    if (!tr.executeModel[model] || share.partitions[model].width == 0 || steps.count <= 1) continue;
    PartitionUpdates(tr, share, model, steps, looksAtBranch).Run();
  }
}

}  // namespace

void newviewIterative(const treeInstance& tr, SiteShare& share) {
  UpdatePartitions(tr, share, false);
}

void UpdateBranchEnds(const treeInstance& tr, SiteShare& share) {
  UpdatePartitions(tr, share, true);
  // An end that had its vector already wasn't in the list, and an earlier update may have left it
  // unfinished.
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    if (!tr.executeModel[model] || share.partitions[model].width == 0) continue;
    const traversalEntry& branch = tr.td[tr.multiGene ? model : 0].entries[0];
    FinishVector(tr, share, model, branch.pNumber);
    FinishVector(tr, share, model, branch.qNumber);
  }
}

void FinishVector(const treeInstance& tr, SiteShare& share, int model, int node) {
  PartitionSites& own = share.partitions[model];
  const int inner = node - tr.mxtips - 1;
  if (isTip(node, tr.mxtips) || own.isFinished[inner] != 0) return;
  const PartitionView view(tr, share, model);
  // Goes through the same blocks as the update did, because firstEqual refers to sites within a
  // block.
  view.ForEachBlock([&](int begin, const Sites& sites) {
    view.kernels.finish(view.model, sites, own.firstEqual[inner].data() + begin,
                        own.partialVectors[inner].data() + begin * view.siteLength,
                        share.workspace);
  });
  own.isFinished[inner] = 1;
}

void newviewGeneric(treeInstance& tr, nodeptr p) {
  if (isTip(p->number, tr.mxtips)) return;
  if (!tr.multiGene) {
    // Entry 0 is kept for a branch, so updates begin at entry 1.
    tr.td[0].count = 1;
    computeTraversalInfo(p, tr.td[0], tr.mxtips);
  } else {
    for (int model = 0; model < tr.NumberOfModels(); ++model) {
      // Reset even for partitions left out, or RunUpdates would still count their old steps.
      tr.td[model].count = 1;
      if (tr.executeModel[model]) computeTraversalInfoMulti(p, tr.td[model], tr.mxtips, model);
    }
  }
  RunUpdates(tr);
}

void newviewGenericMasked(treeInstance& tr, nodeptr p) {
  if (isTip(p->number, tr.mxtips)) return;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    // Without multiBranch one flag stands for all partitions, so either all or none are updated.
    tr.executeModel[model] = !tr.partitionConverged[tr.multiBranch ? model : 0];
  }
  newviewGeneric(tr, p);
  // Sets all to 1, not to what they were before, so a caller's own mask doesn't survive this call.
  std::fill(tr.executeModel.begin(), tr.executeModel.end(), 1);
}

void newviewGenericMulti(treeInstance& tr, nodeptr p, int model) {
  assert(tr.multiGene && p->backs[model] != nullptr);
  std::fill(tr.executeModel.begin(), tr.executeModel.end(), 0);
  tr.executeModel[model] = 1;
  newviewGeneric(tr, p);
  std::fill(tr.executeModel.begin(), tr.executeModel.end(), 1);
}

void onlyInitrav(treeInstance& tr, nodeptr p) {
  determineFullTraversal(p, tr);
  RunUpdates(tr);
}

void ShareWithFreeThreads(treeInstance& tr) {
  if (!tr.threads.TakeInThreads()) return;
  DealOutPatterns(tr);
  // The patterns have been dealt out anew, so each inner vector is computed again for the sites
  // its thread has now.
  onlyInitrav(tr, tr.start);
}

}  // namespace tarpan
