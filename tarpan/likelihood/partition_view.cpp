/*
 * Turns the records of a tree and one thread's sites into the arrays and pointers that the kernels
 * take. The constructor settles for one partition which kernels, model, storage and scaling counts
 * apply; GetSide and GetSites then hand out pointers, shifted to the first site of a block. Site
 * data and model tables aren't copied, so the tree and the share have to outlive a view, and a
 * Side holds good only until the vector of its node is resized.
 */
#include "tarpan/likelihood/partition_view.hpp"

#include <cassert>

#include "tarpan/kernels/kernel_names.hpp"
#include "tarpan/records/node_links.hpp"

namespace tarpan {
namespace {

ModelArrays GetEigenArrays(const EigenModel& model, int states, std::span<const double> rates) {
  ModelArrays arrays;
  arrays.states = states;
  arrays.rates = rates;
  arrays.eigenValues = model.eigenValues.data();
  arrays.eigenVectors = model.eigenVectors.data();
  arrays.inverseEigenVectors = model.inverseEigenVectors.data();
  arrays.tipVectors = model.tipVectors.data();
  arrays.frequencies = model.frequencies.data();
  return arrays;
}

// Only plain GAMMA with DNA, or with proteins that don't choose a model per site, stores gaps
// apart. Where both options are set, saveMemory wins over useGappedImplementation: DNA is then
// packed, not kept in slots.
SiteStorage GetStorage(const treeInstance& tr, int dataType) {
  const bool hasGapKernels = dataType == DNA_DATA || (dataType == AA_DATA && !tr.estimatePerSiteAA);
  if (tr.rateHetModel != GAMMA || !hasGapKernels) return SiteStorage::kAll;
  if (tr.saveMemory) return SiteStorage::kPacked;
  // Updates of proteins find these sites among all that are equal.
  return tr.useGappedImplementation && dataType == DNA_DATA ? SiteStorage::kSlots
                                                            : SiteStorage::kAll;
}

}  // namespace

ModelArrays GetModelArrays(const partitionInfo& partition, int rateHetModel) {
  // The CAT rates in use are the first numberOfCategories of perSiteRates; what follows them isn't
  // passed on.
  const std::span<const double> rates =
      rateHetModel == CAT ? std::span(partition.perSiteRates)
                                .first(static_cast<std::size_t>(partition.numberOfCategories))
                          : std::span<const double>(partition.gammaRates);
  ModelArrays arrays = GetEigenArrays(partition, partition.states, rates);
  arrays.invariantProportion = partition.invariantProportion;
  return arrays;
}

std::vector<ModelArrays> GetProteinModelArrays(const treeInstance& tr) {
  // The tables share the states and gamma rates of the first partition and keep the order of the
  // records.
  const partitionInfo& partition = tr.partitionData.front();
  std::vector<ModelArrays> models;
  for (const proteinModelRecord& record : tr.proteinModelRecords) {
    models.push_back(GetEigenArrays(record, partition.states, partition.gammaRates));
  }
  return models;
}

// `model` has to be declared before `siteLength`, which is computed from its states. A site takes
// one block of states under CAT and kGammaBlocks otherwise.
PartitionView::PartitionView(const treeInstance& tr, const SiteShare& share, int partition)
    : kernels(PickKernels(tr.partitionData[partition].dataType, tr.rateHetModel)),
      model(GetModelArrays(tr.partitionData[partition], tr.rateHetModel)),
      branchSet(tr.multiBranch ? partition : 0),
      siteLength(SiteLength(model.states, tr.rateHetModel == CAT ? 1 : kGammaBlocks)),
      countsEverySite(CountsEverySite(tr)),
      own_(share.partitions[partition]),
      mxtips_(tr.mxtips) {
  sites.width = own_.width;
  sites.weights = own_.weights.data();
  sites.rateCategory = own_.rateCategory.data();
  sites.invariantCodes = own_.invariantCodes.data();
  sites.storage = GetStorage(tr, tr.partitionData[partition].dataType);
  findsEqualSites = tr.partitionData[partition].dataType == AA_DATA && tr.rateHetModel != CAT &&
                    !tr.estimatePerSiteAA && sites.storage == SiteStorage::kAll;
  if (tr.estimatePerSiteAA && tr.rateHetModel == GAMMA) {
    proteinModels_ = GetProteinModelArrays(tr);
    sites.proteinModel = own_.perSiteAAModel.data();
    sites.proteinModels = proteinModels_;
  }
}

Side PartitionView::GetSide(int node, int begin) const {
  Side side;
  if (sites.storage != SiteStorage::kAll) side.gapBits = own_.GapBits(node);
  if (isTip(node, mxtips_)) {
    side.codes = own_.TipSequence(node) + begin;
    return side;
  }
  // Inner nodes are numbered from mxtips + 1, so with 5 tips node 8 has index 2.
  const int inner = node - mxtips_ - 1;
  const common::AlignedVector<double>& vector = own_.partialVectors[inner];
  // A vector of another rate model, or none: a full traversal was left out.
  assert(sites.storage == SiteStorage::kPacked || vector.size() == own_.width * siteLength);
  side.vector = vector.data() + begin * siteLength;
  if (countsEverySite) side.scaling = own_.siteScaling[inner].data() + begin;
  if (findsEqualSites) side.firstEqual = own_.firstEqual[inner].data() + begin;
  side.isFinished = own_.isFinished[inner] != 0;
  // Each inner node has one column of siteLength values, which doesn't depend on `begin`.
  if (sites.storage != SiteStorage::kAll) side.gapColumn = &own_.gapColumns[inner * siteLength];
  return side;
}

Sites PartitionView::GetSites(int begin, int width) const {
  Sites some = sites;
  some.width = width;
  some.weights += begin;
  some.rateCategory += begin;
  some.invariantCodes += begin;
  // Null when sites don't choose their own protein model, and then it has to stay null.
  if (some.proteinModel != nullptr) some.proteinModel += begin;
  return some;
}

}  // namespace tarpan
