/*
 * Computes one thread's part of the derivatives at a branch in two stages. The first fills a sum
 * table for each partition from the vectors at both ends; the second only reads the tables and
 * combines them with the current branch values. So the second can run again for new values of the
 * same branch, but needs the first before it whenever the branch or the vectors change.
 */
#include "tarpan/likelihood/derivatives.hpp"

#include <algorithm>
#include <utility>

#include "tarpan/likelihood/partition_view.hpp"
#include "tarpan/likelihood/updates.hpp"

namespace tarpan {

void makenewzIterative(const treeInstance& tr, SiteShare& share) {
  UpdateBranchEnds(tr, share);
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    PartitionSites& own = share.partitions[model];
    if (!tr.executeModel[model] || own.width == 0) continue;
    const PartitionView view(tr, share, model);
    const traversalEntry& branch = tr.td[tr.multiGene ? model : 0].entries[0];
    SumTableTask task;
    task.first = view.GetSide(branch.pNumber);
    task.second = view.GetSide(branch.qNumber);
    // Puts a tip first if there is one, whichever end of the branch it is.
    if (task.second.codes != nullptr) std::swap(task.first, task.second);
    own.sumBuffer.resize(own.width * view.siteLength);
    task.table = own.sumBuffer.data();
    view.kernels.sumTable(view.model, view.sites, task, share.workspace);
  }
}

void execCore(const treeInstance& tr, SiteShare& share) {
  // The sums start from zero on each call, because partitions with the same branch set add to the
  // same entry.
  std::fill(share.firstDerivatives.begin(), share.firstDerivatives.end(), ExactSum());
  std::fill(share.secondDerivatives.begin(), share.secondDerivatives.end(), ExactSum());
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const PartitionSites& own = share.partitions[model];
    if (!tr.executeModel[model] || own.width == 0) continue;
    const PartitionView view(tr, share, model);
    const BranchDerivatives derivatives =
        view.kernels.derivatives(view.model, view.sites, own.sumBuffer.data(),
                                 tr.coreBranchValues[view.branchSet], share.workspace);
    share.firstDerivatives[view.branchSet] += derivatives.first;
    share.secondDerivatives[view.branchSet] += derivatives.second;
  }
}

}  // namespace tarpan
