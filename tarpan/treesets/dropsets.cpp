/*
 * Looks for small sets of taxa whose removal makes two splits of a set of trees equal, so that
 * their trees add up to more than a threshold. RestrictedSplits renumbers the splits as they are
 * without the taxa already dropped, merging those that became the same. FindDropsets then pairs
 * splits in threads, and CountPairs joins the pairs with the same taxa. Until ListTaxa is called,
 * a dropset is known only by its hash and its two splits.
 */
#include "tarpan/treesets/dropsets.hpp"

#include <algorithm>
#include <bit>
#include <functional>
#include <numeric>
#include <unordered_map>

#include "common/simd/pack.hpp"

namespace tarpan {
namespace {

// Well mixed bits for each taxon; sets of taxa combine them by exclusive or.
std::uint64_t HashTaxon(int taxon) {
  // Each step can be undone in 64 bits, since the factors are odd, so two taxa never get the same
  // hash. Only combined hashes could coincide.
  std::uint64_t x = static_cast<std::uint64_t>(taxon) * 0x9e3779b97f4a7c15U;
  x = (x ^ (x >> 30)) * 0xbf58476d1ce4e5b9U;
  x = (x ^ (x >> 27)) * 0x94d049bb133111ebU;
  return x ^ (x >> 31);
}

constexpr int kWordBits = 64;

SIMD_CLONES int CountCommonBits(const std::uint64_t* row, std::span<const std::uint64_t> marked) {
  int count = 0;
  for (std::size_t i = 0; i < marked.size(); ++i) count += std::popcount(row[i] & marked[i]);
  return count;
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
  const std::vector<std::uint64_t> trees = splits.MarkTrees(a);
  std::vector<Candidate> found;
  for (const int b : order.subspan(place + 1)) {
    const int supports = splits.Support(a) + splits.Support(b);
    // Support falls along `order`, so no later split can get above the threshold either.
    if (supports <= threshold) break;
    // Trees that have both splits count once: 30 and 25 trees with 10 in common make 45, too few
    // for a threshold of 50 although the sum is 55.
    if (supports - splits.CountTrees(b, trees) <= threshold) continue;

    // Without the taxa that only one of them has, both are equal; without all others, each is the
    // other side of the other.
    const int common = splits.CountTaxa(b, taxa);
    // Splits of 5 and 4 taxa with 3 in common differ in 5 + 4 - 6 = 3; of 10 taxa that leaves 7
    // others.
    const int different = splits.TaxonCount(a) + splits.TaxonCount(b) - 2 * common;
    const int others = splits.TaxonCount() - different;
    // The taxa in both splits cancel out, which leaves the hash of those that differ.
    const std::uint64_t hash = splits.Hash(a) ^ splits.Hash(b);
    if (different <= others) found.push_back({hash, {different, 1, a, b, false}});
    if (others <= different) found.push_back({hash ^ splits.HashOfAll(), {others, 1, a, b, true}});
  }
  return found;
}

// Puts equal dropsets together and keeps those that are worth it.
std::vector<Dropset> CountPairs(const std::vector<std::vector<Candidate>>& found) {
  // Nearly all of them come up too seldom. That shows already when they are counted together with
  // others in a few buckets, which is much faster.
  constexpr std::size_t kBuckets = std::size_t{1} << 20;
  std::vector<int> counts(kBuckets);
  for (const std::vector<Candidate>& candidates : found) {
    for (const Candidate& candidate : candidates) ++counts[candidate.hash % kBuckets];
  }
  std::vector<Dropset> dropsets;
  std::unordered_map<std::uint64_t, std::size_t> known;
  for (const std::vector<Candidate>& candidates : found) {
    for (const auto& [hash, dropset] : candidates) {
      // A bucket counts at least as many pairs as each dropset in it has, so one of 3 taxa in a
      // bucket of 3 has at most 3 pairs and can be left out early.
      if (counts[hash % kBuckets] <= dropset.taxonCount) continue;
      const auto [entry, isNew] = known.emplace(hash, dropsets.size());
      if (isNew) dropsets.push_back(dropset);
      if (!isNew) ++dropsets[entry->second].pairCount;
    }
  }
  std::erase_if(dropsets, [](const Dropset& dropset) { return dropset.Impact() <= 0; });
  return dropsets;
}

}  // namespace

RestrictedSplits::RestrictedSplits(const TreeSet& set, std::span<const std::uint8_t> dropped)
    : set_(set), dropped_(dropped) {
  for (int taxon = 1; taxon < static_cast<int>(dropped.size()); ++taxon) {
    if (dropped[taxon]) continue;
    ++taxonCount_;
    hashOfAll_ ^= HashTaxon(taxon);
  }
  // The taxon count and the hash of all taxa have to be complete here, and the places and rows
  // below rely on the splits that this call stores.
  const std::vector<int> numbers = MergeSplits();
  std::vector<std::vector<int>> trees = set.trees;
  for (std::vector<int>& tree : trees) {
    for (int& split : tree) split = numbers[split];
    // Splits of one tree can merge or vanish: 4, -1, 2, 4, -1 is cut to 2, 4, so that no tree
    // counts twice for a split.
    std::ranges::sort(tree);
    tree.erase(std::unique(tree.begin(), tree.end()), tree.end());
    if (!tree.empty() && tree.front() < 0) tree.erase(tree.begin());
  }
  places_ = SplitPlaces(trees, Size());
  FillRows();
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
    // Either side may be the listed one: without taxon 1 of five, {2, 3} and {4, 5} are the same
    // split, and the lower hash is the same for both.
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

std::vector<std::uint64_t> RestrictedSplits::MarkTrees(int split) const {
  std::vector<std::uint64_t> marked(words_);
  for (const SplitPlaces::Place& place : places_.Of(split)) {
    marked[place.tree / kWordBits] |= std::uint64_t{1} << (place.tree % kWordBits);
  }
  return marked;
}

void RestrictedSplits::FillRows() {
  words_ = (set_.trees.size() + kWordBits - 1) / kWordBits;
  rows_.assign(Size(), -1);
  for (int split = 0, row = 0; split < Size(); ++split) {
    // A row costs `words_` steps to compare, a list one step per tree, so only splits in more
    // trees than that get a row. With 100 trees a row has 2 words.
    if (Support(split) <= static_cast<int>(words_)) continue;
    rows_[split] = row++;
    const std::vector<std::uint64_t> marked = MarkTrees(split);
    bits_.insert(bits_.end(), marked.begin(), marked.end());
  }
}

int RestrictedSplits::CountTaxa(int split, std::span<const std::uint8_t> marked) const {
  int count = 0;
  for (const int taxon : set_.splits.Taxa(splits_[split].original)) count += marked[taxon];
  return count;
}

int RestrictedSplits::CountTrees(int split, std::span<const std::uint64_t> marked) const {
  if (rows_[split] >= 0) return CountCommonBits(&bits_[rows_[split] * words_], marked);
  int count = 0;
  for (const SplitPlaces::Place& place : places_.Of(split)) {
    count += static_cast<int>(marked[place.tree / kWordBits] >> (place.tree % kWordBits) & 1);
  }
  return count;
}

std::vector<Dropset> FindDropsets(JobRunner& threads, const RestrictedSplits& splits,
                                  int threshold) {
  std::vector<int> order(splits.Size());
  std::iota(order.begin(), order.end(), 0);
  std::erase_if(order, [&](int split) { return splits.Support(split) > threshold; });
  std::ranges::stable_sort(order, std::greater(), [&](int split) { return splits.Support(split); });
  // The first split of a pair has at least the support of the second, so it needs more than half
  // of the threshold; the others can only come second. `order` is sorted, so these are its first
  // `count` entries.
  const auto count = static_cast<int>(std::ranges::count_if(
      order, [&](int split) { return 2 * splits.Support(split) > threshold; }));

  std::vector<std::vector<Candidate>> found(count);
  threads.RunItems(count, [&](int /*thread*/, int place) {
    found[place] = PairWithLater(splits, order, place, threshold);
  });
  return CountPairs(found);
}

std::vector<int> ListTaxa(const RestrictedSplits& splits, const Dropset& dropset,
                          std::span<const std::uint8_t> dropped) {
  const std::vector<std::uint8_t> a = splits.MarkTaxa(dropset.splitA);
  const std::vector<std::uint8_t> b = splits.MarkTaxa(dropset.splitB);
  std::vector<int> taxa;
  for (int taxon = 1; taxon < static_cast<int>(dropped.size()); ++taxon) {
    // Dropped taxa are unmarked in both and so look equal; without the test below they would come
    // in when `isOtherSide` is set.
    const bool isDifferent = a[taxon] != b[taxon];
    if (!dropped[taxon] && isDifferent != dropset.isOtherSide) taxa.push_back(taxon);
  }
  return taxa;
}

}  // namespace tarpan
