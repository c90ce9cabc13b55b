/*
 * Numbers the splits of trees so that equal splits get equal numbers in all of them. LayOut walks
 * a tree and describes each subtree as a stretch of its tip order, with a hash. Number looks each
 * stretch up in chained buckets and, when inserting, adds the unknown ones. Entries point into
 * stored tip orders, so an order has to stay as long as a split refers to it.
 */
#include "tarpan/trees/bipartitions.hpp"

#include <algorithm>
#include <bit>
#include <numeric>

#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {

std::vector<nodeptr> InnerBranches(const treeInstance& tr) {
  std::vector<nodeptr> branches = PostOrder(tr.nodep[1]->back);
  branches.pop_back();  // the branch of taxon 1
  std::erase_if(branches, [&](nodeptr p) { return isTip(p->number, tr.mxtips); });
  return branches;
}

std::vector<int> bipartitionHashTable::Insert(const treeInstance& tr) { return Number(tr, true); }
std::vector<int> bipartitionHashTable::Find(const treeInstance& tr) { return Number(tr, false); }

std::span<const int> bipartitionHashTable::Taxa(int split) const {
  const Entry& entry = entries_[split];
  return std::span(orders_[entry.order]).subspan(entry.first, entry.size);
}

// Finds the stretch of tips that lies behind each inner branch.
void bipartitionHashTable::LayOut(const treeInstance& tr) {
  tips_.clear();
  places_.resize(tr.mxtips + 1);
  stretches_.clear();
  std::vector<Stretch> byNode(tr.nodep.size());
  std::vector<nodeptr> order = PostOrder(tr.nodep[1]->back);
  order.pop_back();
  // Children come before their parent, so both of their stretches are ready when it is reached.
  for (const nodeptr p : order) {
    Stretch& stretch = byNode[p->number];
    if (isTip(p->number, tr.mxtips)) {
      const int place = static_cast<int>(tips_.size());
      stretch = {static_cast<std::uint32_t>(p->tipHash), place, 1};
      places_[p->number] = place;
      tips_.push_back(p->number);
    } else {
      const Stretch& left = byNode[p->next->back->number];
      const Stretch& right = byNode[p->next->next->back->number];
      // The right subtree's tips follow directly on the left's: first 2, size 2 and first 4, size
      // 1 make first 2, size 3.
      stretch = {left.hash ^ right.hash, left.first, left.size + right.size};
      stretches_.push_back(stretch);
    }
  }
}

int bipartitionHashTable::Lookup(const Stretch& stretch) const {
  int split = buckets_[stretch.hash & (buckets_.size() - 1)];
  for (; split >= 0; split = entries_[split].next) {
    const Entry& entry = entries_[split];
    if (entry.hash != stretch.hash || entry.size != stretch.size) continue;
    const bool isEqual = std::ranges::all_of(Taxa(split), [&](int taxon) {
      // One comparison checks both ends. For first 3 and size 2, place 4 gives 1 and passes, while
      // place 2 gives -1, which wraps to a huge number and fails. As the sizes are equal, all taxa
      // inside means the same set.
      return static_cast<unsigned>(places_[taxon] - stretch.first) <
             static_cast<unsigned>(stretch.size);
    });
    if (isEqual) break;
  }
  return split;
}

// Gives every split room in the table again, with at least one bucket for each.
void bipartitionHashTable::Grow() {
  // A power of two, because the lookup masks the hash. Five new splits in an empty table give 11,
  // rounded up to 16; the 1 leaves a bucket even when there are no splits.
  buckets_.assign(std::bit_ceil(2 * (entries_.size() + stretches_.size()) + 1), -1);
  for (int split = 0; split < entryCount(); ++split) {
    Entry& entry = entries_[split];
    int& bucket = buckets_[entry.hash & (buckets_.size() - 1)];
    entry.next = bucket;
    bucket = split;
  }
}

std::vector<int> bipartitionHashTable::Number(const treeInstance& tr, bool add) {
  LayOut(tr);
  if (buckets_.size() < entries_.size() + stretches_.size() + 1) Grow();
  const int known = entryCount();
  const int order = static_cast<int>(orders_.size());
  // Stored before the loop, because a lookup may already compare with a split that this same tree
  // has just added.
  if (add) orders_.push_back(tips_);
  std::vector<int> splits;
  splits.reserve(stretches_.size());
  for (const Stretch& stretch : stretches_) {
    int split = Lookup(stretch);
    if (split < 0 && add) {
      int& bucket = buckets_[stretch.hash & (buckets_.size() - 1)];
      split = entryCount();
      // The old head of the bucket becomes the next of the new entry, so the newest comes first,
      // as in Grow.
      entries_.push_back({stretch.hash, bucket, order, stretch.first, stretch.size});
      bucket = split;
    }
    splits.push_back(split);
  }
  // No new split refers to this order, so it needn't be kept.
  if (add && entryCount() == known) orders_.pop_back();
  return splits;
}

std::vector<int> bipartitionHashTable::BucketOrder(std::size_t capacity) const {
  constexpr std::size_t kSmallestTable = 64;
  const std::size_t mask = std::bit_ceil(std::max(capacity, kSmallestTable)) - 1;
  std::vector<int> splits(entries_.size());
  // Filled from the back, three splits are 2, 1, 0. The stable sort keeps that order within a
  // bucket.
  std::iota(splits.rbegin(), splits.rend(), 0);
  std::ranges::stable_sort(splits, {}, [&](int split) { return entries_[split].hash & mask; });
  return splits;
}

double convergenceCriterion(const treeInstance& tr, bipartitionHashTable& last) {
  const std::vector<int> splits = last.Find(tr);
  const auto shared = std::ranges::count_if(splits, [](int split) { return split >= 0; });
  // Shared splits are in both counts, so they go off twice: with six taxa and one shared, 3 + 3 -
  // 2 = 4, of at most 6.
  const double different = static_cast<double>(splits.size() + last.entryCount() - 2 * shared);
  // Emptied first, or the count of entries would include splits of earlier trees next time.
  last = {};
  last.Insert(tr);
  return different / (2 * tr.mxtips - 6);
}

}  // namespace tarpan
