/*
 * Computes site likelihoods at trial rates by running the whole traversal on small blocks of
 * sites, with vectors of its own in place of the tree's. evaluatePartialGeneric sorts the sites by
 * rate and cuts them into blocks; for each, RateTrials updates the inner nodes in list order and
 * evaluates the branch in entry 0. The list must have children before parents, as a vector lives
 * only until its parent is done.
 */
#include "tarpan/likelihood/rate_trials.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numeric>
#include <utility>

#include "tarpan/kernels/kernel_names.hpp"
#include "tarpan/likelihood/partition_view.hpp"
#include "tarpan/records/node_links.hpp"

namespace tarpan {
namespace {

// Sites that are computed together: their vectors stay in the cache from child to parent.
inline constexpr std::size_t kBlock = 128;

// Vectors for a few sites. A node needs its own only until the one above it is done.
class VectorPool {
 public:
  struct Entry {
    common::AlignedVector<double> vector;
    std::vector<int> scaling;
  };

  VectorPool(int nodes, std::size_t length) : length_(length), entryOfNode_(nodes, -1) {}

  // Hands out the entry released last, or a new one if none is free. The reference holds only
  // until the next Take, since entries_ may grow and move.
  Entry& Take(int node) {
    if (free_.empty()) {
      free_.push_back(static_cast<int>(entries_.size()));
      entries_.push_back({common::AlignedVector<double>(length_), std::vector<int>(kBlock)});
    }
    entryOfNode_[node] = free_.back();
    free_.pop_back();
    return entries_[entryOfNode_[node]];
  }
  const Entry& Get(int node) const { return entries_[entryOfNode_[node]]; }
  void Release(int node) {
    // Tips never took an entry, so releasing one does nothing.
    if (entryOfNode_[node] >= 0) free_.push_back(entryOfNode_[node]);
    entryOfNode_[node] = -1;
  }

 private:
  std::size_t length_;
  std::vector<Entry> entries_;
  std::vector<int> entryOfNode_, free_;
};

// Some sites of a thread's share, and the category of each: its place among the different rates.
struct Block {
  std::vector<int> places, weights, category;
  std::vector<double> rates;
};

// Uses the CAT kernels whatever the rate model of the tree. Of the model's tables only the rates
// are replaced, once for each block.
class RateTrials {
 public:
  RateTrials(const treeInstance& tr, const SiteShare& share, int model)
      : steps_(tr.td[tr.multiGene ? model : 0]),
        own_(share.partitions[model]),
        kernels_(PickKernels(tr.partitionData[model].dataType, CAT)),
        model_(GetModelArrays(tr.partitionData[model], CAT)),
        mxtips_(tr.mxtips),
        set_(tr.multiBranch ? model : 0),
        pool_(2 * tr.mxtips, kBlock * SiteLength(model_.states, 1)) {}

  // Leaves the log likelihood of each site, not weighted.
  void Evaluate(Block block, std::span<double> siteLogs) {
    // The kernels get pointers into block_, so it has to be in place first and stay unchanged
    // until the evaluation is done.
    block_ = std::move(block);
    model_.rates = block_.rates;
    Sites sites;
    sites.width = static_cast<int>(block_.places.size());
    sites.weights = block_.weights.data();
    sites.rateCategory = block_.category.data();
    for (int i = 1; i < steps_.count; ++i) Update(i, sites);

    const traversalEntry& branch = steps_.entries[0];
    assert(isTip(branch.pNumber, mxtips_) && !isTip(branch.qNumber, mxtips_));
    EvaluateTask task;
    task.first = GetSide(branch.pNumber, firstCodes_);
    task.second = GetSide(branch.qNumber, secondCodes_);
    // Entry 0 holds the plain branch value, while the later steps hold logarithms already; hence
    // the logarithm is taken here alone.
    task.branch = std::log(std::max(steps_.Qz(0)[set_], zmin));
    task.siteLogs = siteLogs.data();
    kernels_.evaluate(model_, sites, task, workspace_);
    // Parents have released the other entries, so the next block finds the whole pool free.
    pool_.Release(branch.qNumber);
  }

 private:
  void Update(int step, const Sites& sites) {
    const traversalEntry& entry = steps_.entries[step];
    // Taken before the children are looked up, as growing the pool moves its entries. The children
    // keep theirs until the kernel is done, so the result never overwrites what it is computed
    // from.
    VectorPool::Entry& result = pool_.Take(entry.pNumber);
    UpdateTask task;
    task.first = GetSide(entry.qNumber, firstCodes_);
    task.second = GetSide(entry.rNumber, secondCodes_);
    task.firstBranch = steps_.Qz(step)[set_];
    task.secondBranch = steps_.Rz(step)[set_];
    task.vector = result.vector.data();
    task.scaling = result.scaling.data();
    kernels_.update(model_, sites, task, workspace_);
    pool_.Release(entry.qNumber);
    pool_.Release(entry.rNumber);
  }

  Side GetSide(int node, std::vector<std::uint8_t>& codes) const {
    Side side;
    if (!isTip(node, mxtips_)) {
      side.vector = pool_.Get(node).vector.data();
      side.scaling = pool_.Get(node).scaling.data();
      return side;
    }
    // The places may be scattered over the share, so the codes are gathered in block order. Each
    // side has its own buffer, or the second of two tips would overwrite the first.
    codes.clear();
    const std::uint8_t* const all = own_.TipSequence(node);
    for (const int place : block_.places) codes.push_back(all[place]);
    side.codes = codes.data();
    return side;
  }

  const traversalDescriptor& steps_;
  const PartitionSites& own_;
  const KernelSet& kernels_;
  ModelArrays model_;
  int mxtips_, set_;
  VectorPool pool_;
  Workspace workspace_;
  Block block_;
  std::vector<std::uint8_t> firstCodes_, secondCodes_;  // of tips, at the block's sites
};

}  // namespace

std::vector<double> evaluatePartialGeneric(const treeInstance& tr, const SiteShare& share,
                                           std::span<const int> sites,
                                           std::span<const double> rates, int model) {
  const PartitionSites& own = share.partitions[model];
  std::vector<int> order(sites.size());
  std::iota(order.begin(), order.end(), 0);
  std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return rates[a] < rates[b]; });

  RateTrials trials(tr, share, model);
  std::vector<double> results(sites.size());
  std::vector<double> siteLogs(kBlock);
  for (std::size_t begin = 0; begin < order.size(); begin += kBlock) {
    const std::size_t end = std::min(begin + kBlock, order.size());
    Block block;
    for (std::size_t i = begin; i < end; ++i) {
      block.places.push_back(sites[order[i]]);
      block.weights.push_back(own.weights[sites[order[i]]]);
      // Equal rates are neighbours after the sort: 0.5, 2.0, 0.5 are taken in the order 0, 2, 1
      // and give the rates {0.5, 2.0} with categories 0, 0, 1.
      if (block.rates.empty() || block.rates.back() != rates[order[i]]) {
        block.rates.push_back(rates[order[i]]);
      }
      block.category.push_back(static_cast<int>(block.rates.size()) - 1);
    }
    trials.Evaluate(std::move(block), siteLogs);
    for (std::size_t i = begin; i < end; ++i) {
      // The values come unweighted and in sorted order; order[i] puts each back in the caller's
      // place. An infinite or undefined one becomes `unlikely`.
      const double value = siteLogs[i - begin] * own.weights[sites[order[i]]];
      results[order[i]] = std::isfinite(value) ? value : unlikely;
    }
  }
  return results;
}

}  // namespace tarpan
