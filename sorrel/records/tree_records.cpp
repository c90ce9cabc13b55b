/*
 * Finds directions between nodes from stored ranges of positions, and hands out stamps.
 */
#include "sorrel/records/tree_records.hpp"

namespace sorrel {

int DirTable::Slot(int from, int to) const {
  int rest = 0;  // the slot that everything else lies behind
  // Counting down makes slot 0 the answer when all three ranges are empty.
  for (int slot = 2; slot >= 0; --slot) {
    const Range& range = behind_[from][slot];
    if (range.last < range.first) {
      rest = slot;
    } else if (position_[to] >= range.first && position_[to] <= range.last) {
      return slot;
    }
  }
  return rest;
}

std::uint64_t NextStamp() {
  static std::uint64_t last = 0;
  // The first value is 1, since 0 marks a side never computed.
  return ++last;
}

}  // namespace sorrel
