#pragma once

#include <algorithm>
#include <vector>

#include "tarpan/kernels/frame.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The model of a partition as the kernels read it.
ModelArrays GetModelArrays(const partitionInfo& partition, int rateHetModel);
// The protein tables that single sites choose from (-X).
std::vector<ModelArrays> GetProteinModelArrays(const treeInstance& tr);

// Whether scaling events are counted at each site, not only summed up for each node. The invariant
// term of GAMMA_I needs the count of its own site.
inline bool CountsEverySite(const treeInstance& tr) {
  return !tr.useFastScaling || tr.rateHetModel == GAMMA_I;
}

// A partition and one thread's sites of it, as the kernels read them.
class PartitionView {
 public:
  PartitionView(const treeInstance& tr, const SiteShare& share, int partition);
  // `sites` refers to the models next to it.
  PartitionView(const PartitionView&) = delete;
  PartitionView& operator=(const PartitionView&) = delete;

  // A tip, or an inner node with its present vector: all sites, or those from `begin` on. Only
  // where every site is stored can it begin elsewhere than at 0.
  Side GetSide(int node, int begin = 0) const;
  // Whether updates may leave vectors unfinished. What reads the scalings of single sites also
  // reads vectors.
  bool CanLeaveUnfinished() const {
    return findsEqualSites && !countsEverySite && kernels.finish != nullptr;
  }
  // `width` sites from `begin` on.
  Sites GetSites(int begin, int width) const;
  // Calls function(begin, sites) for blocks of sites. Equal sites are known within a block.
  template <class Function>
  void ForEachBlock(const Function& function) const {
    constexpr int kBlock = 4'096;  // so many that the matrices, made for each, hardly count
    const int block = sites.storage == SiteStorage::kAll ? kBlock : sites.width;
    for (int begin = 0; begin < sites.width; begin += block) {
      function(begin, GetSites(begin, std::min(block, sites.width - begin)));
    }
  }

  const KernelSet& kernels;
  ModelArrays model;
  Sites sites;
  int branchSet;  // the set of branch lengths that counts here
  std::size_t siteLength;
  bool countsEverySite;
  bool findsEqualSites;

 private:
  const PartitionSites& own_;
  int mxtips_;
  std::vector<ModelArrays> proteinModels_;
};

}  // namespace tarpan
