#include "kestrel/samples/split_table.hpp"

#include <algorithm>
#include <cstdint>
#include <string>

#include "kestrel/base/printing.hpp"

namespace kestrel {
namespace {

constexpr std::size_t kFewestSlots = 64;

std::uint64_t HashOf(std::span<const BitsLong> split) {
  std::uint64_t hash = 0;
  for (const BitsLong word : split) {
    hash = (hash ^ word) * 0x9E3779B97F4A7C15U;
    hash ^= hash >> 32;  // the slot comes from the low bits
  }
  return hash;
}

}  // namespace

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
  --splits_[number].count[run];
  --splits_[number].totCount;
  return NO_ERROR;
}

void SplitTable::DropEmpty() {
  std::erase_if(splits_, [](const SplitCount& split) { return split.totCount == 0; });
  SpreadOver(slots_.size());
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
