/*
 * Gathers for each partition what the kernels need to work on all its sites at once, instead of on
 * the share of one thread. LookAt points into the arrays of the tree, and the constructor lays the
 * partitions end to end in one long vector. With models for single sites it also collects the
 * choices that are spread over the threads.
 */
#include "tarpan/placement/whole_partition.hpp"

#include "tarpan/kernels/kernel_names.hpp"
#include "tarpan/likelihood/partition_view.hpp"

namespace tarpan {
namespace {

// Values that the rate model doesn't need may be missing.
const int* From(const std::vector<int>& values, int first) {
  return values.empty() ? nullptr : values.data() + first;
}

WholePartition LookAt(const treeInstance& tr, int number) {
  const partitionInfo& partition = tr.partitionData[number];
  WholePartition whole;
  whole.kernels = &PickKernels(partition.dataType, tr.rateHetModel);
  whole.model = GetModelArrays(partition, tr.rateHetModel);
  whole.sites.width = partition.Width();
  whole.sites.weights = From(tr.cdta.patternWeight, partition.lower);
  whole.sites.rateCategory = From(tr.cdta.rateCategory, partition.lower);
  whole.sites.invariantCodes = From(tr.cdta.patternInvariant, partition.lower);
  whole.lower = partition.lower;
  whole.undetermined = getUndetermined(partition.dataType);
  // When the partitions share their branch lengths, there is only set 0.
  whole.branchSet = tr.multiBranch ? number : 0;
  whole.siteLength = SiteLength(partition.states, tr.rateHetModel == CAT ? 1 : kGammaBlocks);
  return whole;
}

}  // namespace

WholeAlignment::WholeAlignment(const treeInstance& tr) : flatSiteCount(tr.cdta.endsite) {
  for (int i = 0; i < tr.NumberOfModels(); ++i) {
    WholePartition& whole = partitions.emplace_back(LookAt(tr, i));
    // The running total is the start of this partition, so it may grow only afterwards.
    whole.vectorStart = flatVectorLength;
    flatVectorLength += whole.VectorLength();
  }
  if (!tr.estimatePerSiteAA) return;
  proteinModels_ = GetProteinModelArrays(tr);
  siteModels_.resize(flatSiteCount);
  for (const SiteShare& share : tr.shares) {
    const PartitionSites& own = share.partitions.front();
    for (int i = 0; i < own.width; ++i) {
      // The patterns are dealt out in turn: with 3 threads, a share that begins at pattern 1 holds
      // 1, 4, 7 and so on.
      siteModels_[own.firstPattern + i * tr.threads.Threads()] = own.perSiteAAModel[i];
    }
  }
  // The kernels get a bare pointer, so siteModels_ must not be resized after this.
  partitions.front().sites.proteinModel = siteModels_.data();
  partitions.front().sites.proteinModels = proteinModels_;
}

}  // namespace tarpan
