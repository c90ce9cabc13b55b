#include "tarpan/likelihood/updates.hpp"

#include <algorithm>
#include <cassert>
#include <span>

#include "tarpan/likelihood/partition_view.hpp"
#include "tarpan/likelihood/traversal.hpp"
#include "tarpan/records/node_links.hpp"

namespace tarpan {
namespace {

// Vectors keep their memory while their size stays: in a search it does.
template <class Vector>
void FitSize(Vector& vector, std::size_t size) {
  if (vector.size() != size) vector = Vector(size);
}

// Joins the gap bits of the children and returns the number of sites that p has to store.
int PrepareGaps(const PartitionView& view, const traversalEntry& step, PartitionSites& own) {
  const auto words = static_cast<std::size_t>(own.gapVectorWords);
  const std::span joined(own.gapBits.data() + step.pNumber * words, words);
  const int gaps = JoinGapBits({own.GapBits(step.qNumber), words},
                               {own.GapBits(step.rNumber), words}, own.width, joined);
  FitSize(own.gapColumns, own.partialVectors.size() * view.siteLength);
  return view.sites.storage == SiteStorage::kPacked ? own.width - gaps : own.width;
}

void UpdateNode(const PartitionView& view, const traversalEntry& step, double firstBranch,
                double secondBranch, int mxtips, PartitionSites& own, Workspace& workspace) {
  const int inner = step.pNumber - mxtips - 1;
  UpdateTask task;
  int stored = own.width;
  if (view.sites.storage != SiteStorage::kAll) {
    stored = PrepareGaps(view, step, own);
    task.gapBits = own.GapBits(step.pNumber);
    task.gapColumn = &own.gapColumns[inner * view.siteLength];
  }
  FitSize(own.partialVectors[inner], stored * view.siteLength);
  task.vector = own.partialVectors[inner].data();
  if (view.countsEverySite) {
    FitSize(own.siteScaling[inner], static_cast<std::size_t>(own.width));
    task.scaling = own.siteScaling[inner].data();
  }
  task.first = view.GetSide(step.qNumber);
  task.second = view.GetSide(step.rNumber);
  task.firstBranch = firstBranch;
  task.secondBranch = secondBranch;
  const int scaled = view.kernels.update(view.model, view.sites, task, workspace);
  own.globalScaler[step.pNumber] =
      own.globalScaler[step.qNumber] + own.globalScaler[step.rNumber] + scaled;
}

void RunUpdates(treeInstance& tr) {
  const bool any = std::any_of(tr.td.begin(), tr.td.end(),
                               [](const traversalDescriptor& list) { return list.count > 1; });
  if (any) masterBarrier(tr, [&](SiteShare& share) { newviewIterative(tr, share); });
}

}  // namespace

void newviewIterative(const treeInstance& tr, SiteShare& share) {
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const traversalDescriptor& steps = tr.td[tr.multiGene ? model : 0];
    PartitionSites& own = share.partitions[model];
    if (!tr.executeModel[model] || own.width == 0 || steps.count <= 1) continue;
    const PartitionView view(tr, share, model);
    for (int i = 1; i < steps.count; ++i) {
      UpdateNode(view, steps.entries[i], steps.Qz(i)[view.branchSet], steps.Rz(i)[view.branchSet],
                 tr.mxtips, own, share.workspace);
    }
  }
}

void newviewGeneric(treeInstance& tr, nodeptr p) {
  if (isTip(p->number, tr.mxtips)) return;
  if (!tr.multiGene) {
    tr.td[0].count = 1;
    computeTraversalInfo(p, tr.td[0], tr.mxtips);
  } else {
    for (int model = 0; model < tr.NumberOfModels(); ++model) {
      tr.td[model].count = 1;
      if (tr.executeModel[model]) computeTraversalInfoMulti(p, tr.td[model], tr.mxtips, model);
    }
  }
  RunUpdates(tr);
}

void newviewGenericMasked(treeInstance& tr, nodeptr p) {
  if (isTip(p->number, tr.mxtips)) return;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    tr.executeModel[model] = !tr.partitionConverged[tr.multiBranch ? model : 0];
  }
  newviewGeneric(tr, p);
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

}  // namespace tarpan
