#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "tarpan/threads/job_runner.hpp"
#include "tarpan/treesets/tree_set.hpp"

namespace tarpan {

// The distinct splits that the trees of a set have when some taxa are left out of all of them.
// Taxon sets are compared by random 64-bit hashes: two of a million share one in 1 of 10^7 runs.
class RestrictedSplits {
 public:
  // `dropped`: for each taxon, from 1, whether it is left out. Both arguments must outlive this.
  RestrictedSplits(const TreeSet& set, std::span<const std::uint8_t> dropped);

  int Size() const { return static_cast<int>(splits_.size()); }
  int TaxonCount() const { return taxonCount_; }  // those that are left
  std::uint64_t HashOfAll() const { return hashOfAll_; }

  // A split, by the taxa on one of its sides.
  int Support(int split) const { return static_cast<int>(places_.Of(split).size()); }  // in trees
  int TaxonCount(int split) const { return splits_[split].taxonCount; }
  std::uint64_t Hash(int split) const { return splits_[split].hash; }
  // For each taxon whether it belongs to the split.
  std::vector<std::uint8_t> MarkTaxa(int split) const;
  // How many of the marked taxa belong to the split.
  int CountTaxa(int split, std::span<const std::uint8_t> marked) const;
  // The trees that hold it, as bits.
  std::vector<std::uint64_t> MarkTrees(int split) const;
  // How many of the marked trees hold the split.
  int CountTrees(int split, std::span<const std::uint64_t> marked) const;

 private:
  struct Split {
    int original = 0;  // a split of the set that has become this one
    int taxonCount = 0;
    std::uint64_t hash = 0;
  };
  std::vector<int> MergeSplits();
  void FillRows();

  const TreeSet& set_;
  std::span<const std::uint8_t> dropped_;
  int taxonCount_ = 0;
  std::uint64_t hashOfAll_ = 0;
  std::vector<Split> splits_;
  SplitPlaces places_;
  // The trees of those splits that have many, as rows of bits. A list is shorter for the others.
  std::vector<int> rows_;  // by split; -1: none
  std::vector<std::uint64_t> bits_;
  std::size_t words_ = 0;  // in a row
};

// Taxa without which some pairs of splits are one split, which then occurs in enough trees.
struct Dropset {
  int taxonCount = 0;
  int pairCount = 0;
  int splitA = 0, splitB = 0;  // the first of the pairs
  bool isOtherSide = false;    // the side of A becomes the other side of B
  int Impact() const { return pairCount - taxonCount; }
};

// The dropsets of all pairs of splits that occur in `threshold` trees at most, but in more when
// they are taken together. Their order depends on the trees only.
std::vector<Dropset> FindDropsets(JobRunner& threads, const RestrictedSplits& splits,
                                  int threshold);

// The taxa of a dropset, in increasing order.
std::vector<int> ListTaxa(const RestrictedSplits& splits, const Dropset& dropset,
                          std::span<const std::uint8_t> dropped);

}  // namespace tarpan
