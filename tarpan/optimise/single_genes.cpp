/*
 * Fits partitions one by one, each in a small tree of its own. FitEachGene first copies the bare
 * tree, then for each gene copies that again, adds the partition's patterns and its set of branch
 * lengths, evaluates and calls the fit. The fitted model and lengths go back to the partition's
 * own places in the full tree, so genes can run side by side. The full tree is evaluated once all
 * are back.
 */
#include "tarpan/optimise/single_genes.hpp"

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <utility>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/replicates.hpp"
#include "tarpan/models/reversible_model.hpp"
#include "tarpan/optimise/parameters.hpp"
#include "tarpan/records/site_shares.hpp"

namespace tarpan {
namespace {

// The tree alone: genes need little of the data, and there can be many.
treeInstance CopyWithoutData(treeInstance& tr, JobRunner& threads) {
  // The large records are moved out while CopyTree runs and moved back afterwards, so `tr` must
  // not be used elsewhere meanwhile.
  rawAlignment rows = std::exchange(tr.rdta, {});
  compressedAlignment patterns = std::exchange(tr.cdta, {});
  std::vector<partitionInfo> partitions = std::exchange(tr.partitionData, {});
  treeInstance copy = CopyTree(tr, threads);
  tr.rdta = std::move(rows);
  tr.cdta = std::move(patterns);
  tr.partitionData = std::move(partitions);
  return copy;
}

void TakeData(const treeInstance& tr, const partitionInfo& partition, treeInstance& gene) {
  std::vector<int> patterns(partition.Width());
  std::iota(patterns.begin(), patterns.end(), partition.lower);
  gene.cdta = TakePatterns(tr.cdta, tr.cdta.patternWeight, patterns);
  // The gene has a single partition, so its patterns all belong to number 0.
  std::ranges::fill(gene.cdta.patternPartition, 0);
  const std::vector<int>& weights = gene.cdta.patternWeight;
  gene.fullSites = std::accumulate(weights.begin(), weights.end(), 0);
}

void TakeLengths(const treeInstance& tr, int model, treeInstance& gene) {
  const auto sets = static_cast<std::size_t>(tr.numBranches);
  gene.multiBranch = false;
  gene.numBranches = 1;
  gene.td.assign(1, traversalDescriptor(gene.mxtips, 1));
  gene.storage.z.clear();
  // Values lie set after set for each place: with 3 sets and model 1 this takes 1, 4, 7 and so on.
  for (std::size_t i = model; i < tr.storage.z.size(); i += sets) {
    gene.storage.z.push_back(tr.storage.z[i]);
  }
  for (std::size_t i = 0; i < gene.storage.nodes.size(); ++i) {
    // The copied nodes need pointers into the gene's own lengths: offset 6 with 3 sets becomes
    // place 2. This waits until the vector has stopped growing, as growth would move the values.
    const std::ptrdiff_t place = tr.storage.nodes[i].z - tr.storage.z.data();
    gene.storage.nodes[i].z = &gene.storage.z[place / tr.numBranches];
  }
}

}  // namespace

bool AreGenesIndependent(const treeInstance& tr) {
  // Fitted protein matrices are written while the fit goes on, so these keep together.
  return tr.multiBranch && tr.NumberOfModels() > 1 && !tr.multiGene && tr.rateHetModel != CAT &&
         !AAisGTR(tr) && !AAisUnlinkedGTR(tr);
}

void FitEachGene(treeInstance& tr, const std::function<void(treeInstance& gene)>& fit) {
  OneThread alone;
  const treeInstance tree = CopyWithoutData(tr, alone);
  const auto fitGene = [&](int model, JobRunner& threads) {
    partitionInfo& partition = tr.partitionData[model];
    treeInstance gene = CopyTree(tree, threads);
    TakeData(tr, partition, gene);
    if (gene.fullSites == 0) return;  // a bootstrap may have drawn no column
    TakeLengths(tr, model, gene);
    gene.partitionData = {partition};
    gene.partitionData[0].lower = 0;
    gene.partitionData[0].upper = partition.Width();
    threadFixModelIndices(gene);
    updateFracChange(gene);
    evaluateGenericInitrav(gene, gene.start);
    fit(gene);

    // The gene counts its patterns from 0, so the bounds in the full alignment are kept across the
    // move.
    const int lower = partition.lower, upper = partition.upper;
    partition = std::move(gene.partitionData[0]);
    partition.lower = lower;
    partition.upper = upper;
    for (std::size_t i = 0; i < gene.storage.z.size(); ++i) {
      tr.storage.z[i * tr.numBranches + model] = gene.storage.z[i];
    }
  };

  const int genes = tr.NumberOfModels();
  // With 4 threads, 8 genes run side by side on one thread each, while 7 run in turn, each with
  // all threads.
  if (genes >= 2 * tr.threads.Threads()) {
    tr.threads.RunItems(genes, [&](int /*thread*/, int model) {
      OneThread thread;
      fitGene(model, thread);
    });
  } else {
    for (int model = 0; model < genes; ++model) fitGene(model, tr.threads);
  }
  updateFracChange(tr);
  evaluateGenericInitrav(tr, tr.start);
}

}  // namespace tarpan
