/*
 * Counts splits in a hash table with open addressing and puts them in a reproducible order for
 * output. The splits stand in a vector in order of appearance, and the slots hold only their
 * numbers, so growing the table moves no split. For output, PartCtrUppass makes a starting order
 * that depends on the splits and their appearance, and SortPartCtr sorts it by count.
 */
#include "kestrel/samples/split_table.hpp"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <numeric>
#include <string>
#include <utility>

#include "kestrel/base/printing.hpp"

namespace kestrel {
namespace {

// Must be a power of two, which doubling keeps: SlotOf cuts the hash with a mask of size - 1.
constexpr std::size_t kFewestSlots = 64;

std::uint64_t HashOf(std::span<const BitsLong> split) {
  std::uint64_t hash = 0;
  for (const BitsLong word : split) {
    hash = (hash ^ word) * 0x9E3779B97F4A7C15U;
    // A product passes bits upwards only, so splits that differ in high bits would share their low
    // bits without this step.
    hash ^= hash >> 32;  // the slot comes from the low bits
  }
  return hash;
}

// Words count as signed numbers.
bool IsGreater(const BitSet& a, const BitSet& b) {
  const auto toSigned = [](BitsLong word) { return static_cast<std::int32_t>(word); };
  return std::ranges::lexicographical_compare(a, b, std::ranges::greater(), toSigned, toSigned);
}

}  // namespace

// Gives the slot of the split, or the free slot where it belongs. There must be slots, and a free
// one among them, or the search would not end.
std::size_t SplitTable::SlotOf(std::span<const BitsLong> split) const {
  const std::size_t mask = slots_.size() - 1;
  std::size_t slot = HashOf(split) & mask;
  while (slots_[slot] >= 0 && !std::ranges::equal(splits_[slots_[slot]].partition, split)) {
    slot = (slot + 1) & mask;
  }
  return slot;
}

void SplitTable::SpreadOver(std::size_t slots) {
  slots_.assign(slots, -1);
  for (int i = 0; i < static_cast<int>(splits_.size()); ++i) {
    slots_[SlotOf(splits_[i].partition)] = i;
  }
}

int SplitTable::Add(std::span<const BitsLong> split, int run) {
  // Growing comes before the search, since it would make the reference to the slot invalid. With
  // 64 slots, 32 splits fit; the next Add finds 2 * 33 > 64 and doubles the slots.
  if (2 * (splits_.size() + 1) > slots_.size()) {
    SpreadOver(std::max(kFewestSlots, 2 * slots_.size()));
  }
  int& number = slots_[SlotOf(split)];
  if (number < 0) {
    splits_.push_back({BitSet(split.begin(), split.end()), std::vector<int>(numRuns_)});
    number = static_cast<int>(splits_.size()) - 1;
  }
  ++splits_[number].count[run];
  ++splits_[number].totCount;
  return number;
}

Status SplitTable::Remove(std::span<const BitsLong> split, int run) {
  const int number = slots_.empty() ? -1 : slots_[SlotOf(split)];
  if (number < 0 || splits_[number].count[run] == 0) return ERROR;
  // A split without trees keeps its place and number until DropEmpty, so counting it again gives
  // the same number.
  --splits_[number].count[run];
  --splits_[number].totCount;
  return NO_ERROR;
}

void SplitTable::DropEmpty() {
  std::erase_if(splits_, [](const SplitCount& split) { return split.totCount == 0; });
  // The numbers have changed, and a slot freed on its own would cut off splits that were placed
  // behind it. So all slots are filled anew. Numbers kept elsewhere are no longer valid.
  SpreadOver(slots_.size());
}

// The order is that in which one walks down a search tree that the splits entered in order of first
// appearance, greater ones to the left. That tree follows from the sorted splits: the one that
// appeared first among any neighbours is above the others.
std::vector<int> PartCtrUppass(const std::vector<SplitCount>& splits) {
  std::vector<int> sorted(splits.size());
  std::iota(sorted.begin(), sorted.end(), 0);
  std::ranges::sort(sorted, IsGreater, [&](int i) -> const BitSet& { return splits[i].partition; });

  struct Links {
    int left = -1;
    int right = -1;
  };
  std::vector<Links> links(splits.size());
  std::vector<int> path;  // from the top to the right
  for (const int number : sorted) {
    // What appeared later than this split comes below it, and the last one taken off is the top of
    // that part. If the sorted numbers are 2, 0, 1, then 0 takes 2 as its left and later gets 1 as
    // its right; the walk gives 0, 2, 1.
    for (; !path.empty() && path.back() > number; path.pop_back()) {
      links[number].left = path.back();
    }
    if (!path.empty()) links[path.back()].right = number;
    path.push_back(number);
  }

  std::vector<int> order;
  // The bottom of the path is the split that appeared first, the top of the tree.
  if (!path.empty()) path.resize(1);
  while (!path.empty()) {
    const int number = path.back();
    path.pop_back();
    order.push_back(number);
    // The right side goes on the stack first, so that the left one is taken first.
    if (links[number].right >= 0) path.push_back(links[number].right);
    if (links[number].left >= 0) path.push_back(links[number].left);
  }
  return order;
}

// A quicksort around the middle element.
void SortPartCtr(std::span<int> numbers, const std::vector<SplitCount>& splits) {
  std::vector<std::span<int>> ranges = {numbers};
  while (!ranges.empty()) {
    const std::span<int> range = ranges.back();
    ranges.pop_back();
    if (range.size() < 2) continue;
    const auto count = [&](std::ptrdiff_t i) { return splits[range[i]].totCount; };
    const std::ptrdiff_t last = std::ssize(range) - 1;
    const int pivot = count(last / 2);
    std::ptrdiff_t i = 0;
    std::ptrdiff_t j = last;
    while (i <= j) {
      while (count(i) > pivot) ++i;
      while (count(j) < pivot) --j;
      // Equal counts are swapped too, so their order isn't kept: splits a, b, c with counts 1, 2,
      // 2 end up as c, b, a.
      if (i <= j) std::swap(range[i++], range[j--]);
    }
    ranges.push_back(range.first(j + 1));
    ranges.push_back(range.subspan(i));
  }
}

std::vector<int> SortPartCtr(const std::vector<SplitCount>& splits) {
  std::vector<int> numbers = PartCtrUppass(splits);
  SortPartCtr(numbers, splits);
  return numbers;
}

void ShowParts(std::FILE* file, std::span<const BitsLong> partition, int numTaxa) {
  std::string text;
  for (int i = 0; i < numTaxa; ++i) text += IsBitSet(i, partition) ? '*' : '.';
  if (file == nullptr) {
    KestrelPrint("%s", text.c_str());
  } else {
    KestrelPrintf(file, "%s", text.c_str());
  }
}

}  // namespace kestrel
