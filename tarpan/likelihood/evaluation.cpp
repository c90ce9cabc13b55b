/*
 * Computes the log likelihood of the tree at one branch. The calling thread first lists the
 * vectors to compute; then each thread updates its own and leaves a sum and a count of scalings
 * for each partition in its share. After the barrier, SumShares joins the shares into values for
 * the partitions and a total. Partitions that are switched off are skipped in both stages.
 */
#include "tarpan/likelihood/evaluation.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "tarpan/likelihood/gene_trees.hpp"
#include "tarpan/likelihood/partition_view.hpp"
#include "tarpan/likelihood/traversal.hpp"
#include "tarpan/likelihood/updates.hpp"

namespace tarpan {
namespace {

ExactSum EvaluateBranch(const traversalDescriptor& branch, const PartitionView& view,
                        double* siteLogs, Workspace& workspace) {
  const int p = branch.entries[0].pNumber;
  const int q = branch.entries[0].qNumber;
  EvaluateTask task;
  task.first = view.GetSide(p);
  task.second = view.GetSide(q);
  if (task.second.codes != nullptr) std::swap(task.first, task.second);
  // The lower bound keeps the logarithm finite when a branch value is zero.
  task.branch = std::log(std::max(branch.Qz(0)[view.branchSet], zmin));
  task.siteLogs = siteLogs;
  return view.kernels.evaluate(view.model, view.sites, task, workspace);
}

// The part of one thread in an evaluation: brings its vectors up to date and leaves the value of
// each partition in the share.
void EvaluateShare(const treeInstance& tr, SiteShare& share, bool everySite) {
  UpdateBranchEnds(tr, share);
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    PartitionSites& own = share.partitions[model];
    // Cleared before the check below, so that a thread without sites in a partition adds nothing
    // left over from an earlier evaluation.
    share.likelihoods[model] = {};
    share.scalings[model] = 0;
    if (!tr.executeModel[model] || own.width == 0) continue;
    const PartitionView view(tr, share, model);
    const traversalDescriptor& branch = tr.td[tr.multiGene ? model : 0];
    share.likelihoods[model] =
        EvaluateBranch(branch, view, everySite ? own.perSiteLL.data() : nullptr, share.workspace);
    // Where scaling is counted at every site, the count for the whole partition stays zero; adding
    // it as well would count scalings twice.
    if (view.countsEverySite) continue;
    share.scalings[model] =
        own.globalScaler[branch.entries[0].pNumber] + own.globalScaler[branch.entries[0].qNumber];
  }
}

// Lists what has to be computed to look at the tree between p and p->back.
void ListEvaluation(treeInstance& tr, nodeptr p) {
  if (!tr.multiGene) {
    ListBranch(p, p->back, tr);
    return;
  }
  // Each gene can have a different end here, and its branch leads to `backs[model]` rather than
  // `back`.
  const std::vector<nodeptr> ends = findNext(p, tr);
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    ListBranchMulti(ends[model], ends[model]->backs[model], tr, model);
  }
}

}  // namespace

double SumShares(treeInstance& tr) {
  double total = 0.0;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    if (!tr.executeModel[model]) continue;
    ExactSum sites;
    std::uint64_t scalings = 0;
    for (const SiteShare& share : tr.shares) {
      sites += share.likelihoods[model];
      scalings += share.scalings[model];
    }
    // Each scaling stands for one factor SCALE_LIMIT: a count of 3 adds 3 * log(SCALE_LIMIT).
    // Whole numbers are added up first, so the counts bring no rounding that depends on the
    // threads.
    double sum = sites + static_cast<double>(scalings) * std::log(SCALE_LIMIT);
    // Catches NaN as well as infinities, so that the total can still be compared with others.
    if (!std::isfinite(sum)) sum = unlikely;
    assert(sum < 1.0);  // no probability is above 1, rounding aside
    tr.perPartitionLH[model] = sum;
    total += sum;
  }
  return total;
}

double EvaluateTraversal(treeInstance& tr) {
  masterBarrier(tr, [&](SiteShare& share) { EvaluateShare(tr, share, false); });
  return SumShares(tr);
}

double evaluateGeneric(treeInstance& tr, nodeptr p) {
  ListEvaluation(tr, p);
  return tr.likelihood = EvaluateTraversal(tr);
}

double evaluateGenericInitrav(treeInstance& tr, nodeptr p) {
  determineFullTraversal(p, tr);
  return tr.likelihood = EvaluateTraversal(tr);
}

double evaluateGenericVector(treeInstance& tr, nodeptr p) {
  assert(CountsEverySite(tr) && !tr.multiGene);
  ListEvaluation(tr, p);
  masterBarrier(tr, [&](SiteShare& share) {
    EvaluateShare(tr, share, true);
    for (const PartitionSites& own : share.partitions) {
      for (int i = 0; i < own.width; ++i) {
        // Patterns are dealt to the threads in turn: with three threads, the share whose first
        // pattern is 1 has its element 2 at pattern 1 + 2 * 3 = 7. Each thread writes to different
        // elements, so no lock is needed.
        tr.perSiteLL[own.firstPattern + i * tr.threads.Threads()] = own.perSiteLL[i];
      }
    }
  });
  return tr.likelihood = SumShares(tr);
}

double evaluateGenericMulti(treeInstance& tr, nodeptr p, int model) {
  std::fill(tr.executeModel.begin(), tr.executeModel.end(), 0);
  tr.executeModel[model] = 1;
  ListBranchMulti(p, p->backs[model], tr, model);
  const double value = EvaluateTraversal(tr);
  // Switches all partitions on, whatever was set before the call.
  std::fill(tr.executeModel.begin(), tr.executeModel.end(), 1);
  return value;
}

}  // namespace tarpan
