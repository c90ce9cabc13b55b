#include "tarpan/treesets/dropsets.hpp"

#include <algorithm>
#include <functional>
#include <numeric>
#include <unordered_map>

namespace tarpan {
namespace {

// Well mixed bits for each taxon; sets of taxa combine them by exclusive or.
std::uint64_t HashTaxon(int taxon) {
  std::uint64_t x = static_cast<std::uint64_t>(taxon) * 0x9e3779b97f4a7c15U;
  x = (x ^ (x >> 30)) * 0xbf58476d1ce4e5b9U;
  x = (x ^ (x >> 27)) * 0x94d049bb133111ebU;
  return x ^ (x >> 31);
}

struct Candidate {
  std::uint64_t hash = 0;  // of its taxa
  Dropset dropset;
};

// The dropsets of a split with all later ones. `order` lists splits by decreasing support.
std::vector<Candidate> PairWithLater(const RestrictedSplits& splits, std::span<const int> order,
                                     int place, int threshold) {
  const int a = order[place];
  const std::vector<std::uint8_t> taxa = splits.MarkTaxa(a);
  const std::vector<std::uint8_t> trees = splits.MarkTrees(a);
  std::vector<Candidate> found;
  for (const int b : order.subspan(place + 1)) {
    const int supports = splits.Support(a) + splits.Support(b);
    if (supports <= threshold) break;
    if (supports - splits.CountTrees(b, trees) <= threshold) continue;

    // Without the taxa that only one of them has, both are equal; without all others, each is the
    // other side of the other.
    const int common = splits.CountTaxa(b, taxa);
    const int different = splits.TaxonCount(a) + splits.TaxonCount(b) - 2 * common;
    const int others = splits.TaxonCount() - different;
    const std::uint64_t hash = splits.Hash(a) ^ splits.Hash(b);
    if (different <= others) found.push_back({hash, {different, 1, a, b, false}});
    if (others <= different) found.push_back({hash ^ splits.HashOfAll(), {others, 1, a, b, true}});
  }
  return found;
}

}  // namespace

RestrictedSplits::RestrictedSplits(const TreeSet& set, std::span<const std::uint8_t> dropped)
    : set_(set), dropped_(dropped) {
  for (int taxon = 1; taxon < static_cast<int>(dropped.size()); ++taxon) {
    if (dropped[taxon]) continue;
    ++taxonCount_;
    hashOfAll_ ^= HashTaxon(taxon);
  }
  const std::vector<int> numbers = MergeSplits();
  std::vector<std::vector<int>> trees = set.trees;
  for (std::vector<int>& tree : trees) {
    for (int& split : tree) split = numbers[split];
    std::ranges::sort(tree);
    tree.erase(std::unique(tree.begin(), tree.end()), tree.end());
    if (!tree.empty() && tree.front() < 0) tree.erase(tree.begin());
  }
  places_ = SplitPlaces(trees, Size());
}

// Finds what becomes of each split of the set: a number here, or -1 when fewer than two taxa are
// left on a side.
std::vector<int> RestrictedSplits::MergeSplits() {
  std::vector<int> numbers(set_.splits.entryCount(), -1);
  std::unordered_map<std::uint64_t, int> known;  // by the lower hash of the two sides
  for (int original = 0; original < set_.splits.entryCount(); ++original) {
    Split split = {.original = original};
    for (const int taxon : set_.splits.Taxa(original)) {
      if (dropped_[taxon]) continue;
      ++split.taxonCount;
      split.hash ^= HashTaxon(taxon);
    }
    if (split.taxonCount < 2 || taxonCount_ - split.taxonCount < 2) continue;
    const std::uint64_t key = std::min(split.hash, split.hash ^ hashOfAll_);
    const auto [entry, isNew] = known.emplace(key, Size());
    numbers[original] = entry->second;
    if (isNew) splits_.push_back(split);
  }
  return numbers;
}

std::vector<std::uint8_t> RestrictedSplits::MarkTaxa(int split) const {
  std::vector<std::uint8_t> marked(dropped_.size());
  for (const int taxon : set_.splits.Taxa(splits_[split].original))
    marked[taxon] = !dropped_[taxon];
  return marked;
}

std::vector<std::uint8_t> RestrictedSplits::MarkTrees(int split) const {
  std::vector<std::uint8_t> marked(set_.trees.size());
  for (const SplitPlaces::Place& place : places_.Of(split)) marked[place.tree] = true;
  return marked;
}

int RestrictedSplits::CountTaxa(int split, std::span<const std::uint8_t> marked) const {
  int count = 0;
  for (const int taxon : set_.splits.Taxa(splits_[split].original)) count += marked[taxon];
  return count;
}

int RestrictedSplits::CountTrees(int split, std::span<const std::uint8_t> marked) const {
  int count = 0;
  for (const SplitPlaces::Place& place : places_.Of(split)) count += marked[place.tree];
  return count;
}

std::vector<Dropset> FindDropsets(JobRunner& threads, const RestrictedSplits& splits,
                                  int threshold) {
  std::vector<int> order(splits.Size());
  std::iota(order.begin(), order.end(), 0);
  std::erase_if(order, [&](int split) { return splits.Support(split) > threshold; });
  std::ranges::stable_sort(order, std::greater(), [&](int split) { return splits.Support(split); });
  const auto count = static_cast<int>(std::ranges::count_if(
      order, [&](int split) { return 2 * splits.Support(split) > threshold; }));

  constexpr int kSplitsAtOnce = 256;
  std::vector<Dropset> dropsets;
  std::unordered_map<std::uint64_t, std::size_t> known;
  for (int first = 0; first < count; first += kSplitsAtOnce) {
    std::vector<std::vector<Candidate>> found(std::min(kSplitsAtOnce, count - first));
    threads.RunItems(static_cast<int>(found.size()), [&](int /*thread*/, int i) {
      found[i] = PairWithLater(splits, order, first + i, threshold);
    });
    for (const std::vector<Candidate>& candidates : found) {
      for (const auto& [hash, dropset] : candidates) {
        const auto [entry, isNew] = known.emplace(hash, dropsets.size());
        if (isNew) {
          dropsets.push_back(dropset);
        } else {
          ++dropsets[entry->second].pairCount;
        }
      }
    }
  }
  return dropsets;
}

std::vector<int> ListTaxa(const RestrictedSplits& splits, const Dropset& dropset,
                          std::span<const std::uint8_t> dropped) {
  const std::vector<std::uint8_t> a = splits.MarkTaxa(dropset.splitA);
  const std::vector<std::uint8_t> b = splits.MarkTaxa(dropset.splitB);
  std::vector<int> taxa;
  for (int taxon = 1; taxon < static_cast<int>(dropped.size()); ++taxon) {
    const bool isDifferent = a[taxon] != b[taxon];
    if (!dropped[taxon] && isDifferent != dropset.isOtherSide) taxa.push_back(taxon);
  }
  return taxa;
}

}  // namespace tarpan
