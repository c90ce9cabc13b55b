/*
 * Deals the alignment's patterns out to the threads in turn and gives each thread its own copies
 * of their weights, rate categories and tip codes. threadFixModelIndices prepares the shared
 * results and the threads, then DealOutPatterns lets each thread build its share. Later changes to
 * the values of patterns reach the shares through CopySiteValues. That also raises a counter in
 * each share, which ForgetVectors raises without copying anything.
 */
#include "tarpan/records/site_shares.hpp"

#include <algorithm>

#include "tarpan/records/data_coverage.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {
namespace {

// Site i of a share is pattern firstPattern + i * threads of the whole alignment.
template <class Value>
void TakeSites(const PartitionSites& sites, int threads, const std::vector<Value>& all,
               std::vector<Value>& mine) {
  mine.resize(static_cast<std::size_t>(sites.width));
  // An empty source still leaves `mine` at its full length: new elements are zero, those already
  // there keep their values.
  if (all.empty()) return;
  for (int i = 0; i < sites.width; ++i) mine[i] = all[sites.firstPattern + i * threads];
}

void CopyValuesOfPatterns(const treeInstance& tr, PartitionSites& sites) {
  ++sites.origins.model;
  const int threads = tr.threads.Threads();
  TakeSites(sites, threads, tr.cdta.patternWeight, sites.weights);
  TakeSites(sites, threads, tr.cdta.patternInvariant, sites.invariantCodes);
  TakeSites(sites, threads, tr.cdta.rateCategory, sites.rateCategory);
  // Without a protein model for each pattern, all sites take WAG.
  if (tr.cdta.patternProteinModel.empty()) {
    sites.perSiteAAModel.assign(static_cast<std::size_t>(sites.width), WAG);
  } else {
    TakeSites(sites, threads, tr.cdta.patternProteinModel, sites.perSiteAAModel);
  }
}

void CopyTipCodes(const treeInstance& tr, const partitionInfo& partition, PartitionSites& sites) {
  const int threads = tr.threads.Threads();
  const auto undetermined = static_cast<std::uint8_t>(getUndetermined(partition.dataType));
  sites.tipCodes.resize(static_cast<std::size_t>(tr.mxtips) * sites.width);
  // Rounds up; a width that is an exact multiple gets one spare word.
  sites.gapVectorWords = sites.width / MASK_LENGTH + 1;
  sites.gapBits.assign(
      static_cast<std::size_t>(SpareNode(tr, tr.innerVectorCount)) * sites.gapVectorWords, 0);
  for (int tip = 1; tip <= tr.mxtips; ++tip) {
    const std::vector<std::uint8_t>& codes = tr.cdta.tipPatterns[tip];
    // Rows of tipCodes start with tip 1 at row 0, but rows of gapBits go by node number, so row 0
    // there belongs to no tip.
    std::uint8_t* mine = &sites.tipCodes[(tip - 1) * static_cast<std::size_t>(sites.width)];
    std::uint32_t* gaps = &sites.gapBits[static_cast<std::size_t>(tip) * sites.gapVectorWords];
    for (int i = 0; i < sites.width; ++i) {
      mine[i] = codes[sites.firstPattern + i * threads];
      if (mine[i] == undetermined) gaps[i / MASK_LENGTH] |= 1U << i % MASK_LENGTH;
    }
  }
}

PartitionSites TakeShare(const treeInstance& tr, const partitionInfo& partition, int thread) {
  const int threads = tr.threads.Threads();
  PartitionSites sites;
  // The first pattern from `lower` on that is this thread's.
  sites.firstPattern = partition.lower + (thread - partition.lower % threads + threads) % threads;
  // Rounds up: with upper 20, thread 1 gets (20 - 13 + 3) / 4 = 2 patterns, 13 and 17. In a
  // partition shorter than the number of threads some get none.
  sites.width = std::max(0, (partition.upper - sites.firstPattern + threads - 1) / threads);
  CopyValuesOfPatterns(tr, sites);
  // With no sites, tipCodes would have no element whose address CopyTipCodes could take.
  if (sites.width > 0) CopyTipCodes(tr, partition, sites);
  const auto vectors = 2 * static_cast<std::size_t>(tr.innerVectorCount);
  sites.perSiteLL.resize(static_cast<std::size_t>(sites.width));
  sites.partialVectors.resize(vectors);
  sites.siteScaling.resize(vectors);
  sites.firstEqual.resize(vectors);
  sites.isFinished.assign(vectors, 1);
  sites.origins.lastNumber = static_cast<std::uint64_t>(tr.mxtips);
  sites.origins.ofVector.resize(vectors);
  sites.origins.numbers.resize(vectors);
  sites.globalScaler.assign(static_cast<std::size_t>(SpareNode(tr, tr.innerVectorCount)), 0);
  return sites;
}

}  // namespace

void DealOutPatterns(treeInstance& tr) {
  const auto sets = static_cast<std::size_t>(tr.numBranches);
  // Sized before the threads start, so that each writes to its own element and none moves the
  // array.
  tr.shares.resize(static_cast<std::size_t>(tr.threads.Threads()));
  // Every thread makes its own share, so that the memory lies near its processor.
  tr.threads.Run([&](int thread) {
    SiteShare& share = tr.shares[static_cast<std::size_t>(thread)];
    // Dealing out again replaces the old share instead of adding to it.
    share.partitions.clear();
    for (const partitionInfo& partition : tr.partitionData) {
      share.partitions.push_back(TakeShare(tr, partition, thread));
    }
    share.likelihoods.assign(tr.partitionData.size(), {});
    share.scalings.assign(tr.partitionData.size(), 0);
    share.firstDerivatives.assign(sets, {});
    share.secondDerivatives.assign(sets, {});
  });
}

void threadFixModelIndices(treeInstance& tr) {
  const auto sets = static_cast<std::size_t>(tr.numBranches);
  // Every partition starts switched on, and no branch set counts as smoothed or converged.
  tr.executeModel.assign(tr.partitionData.size(), 1);
  tr.perPartitionLH.assign(tr.partitionData.size(), 0.0);
  tr.perSiteLL.resize(static_cast<std::size_t>(tr.cdta.endsite));
  tr.partitionSmoothed.assign(sets, 0);
  tr.partitionConverged.assign(sets, 0);
  tr.coreBranchValues.assign(sets, 0.0);
  FindCoverage(tr);
  tr.threads.TakeInThreads();
  DealOutPatterns(tr);
}

// Needed after a change to the weights, invariant codes, rate categories or protein models of
// patterns, since the shares hold copies. Tip codes are not copied again; that takes
// DealOutPatterns.
void CopySiteValues(treeInstance& tr) {
  masterBarrier(tr, [&](SiteShare& share) {
    for (PartitionSites& sites : share.partitions) CopyValuesOfPatterns(tr, sites);
  });
}

// Runs in the calling thread over all shares, so no job that uses them may be running.
void ForgetVectors(treeInstance& tr) {
  for (SiteShare& share : tr.shares) {
    for (PartitionSites& sites : share.partitions) ++sites.origins.model;
  }
}

}  // namespace tarpan
