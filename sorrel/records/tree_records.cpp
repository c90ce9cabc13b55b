#include "sorrel/records/tree_records.hpp"

namespace sorrel {

int Dir_Table::Slot(int from, int to) const {
  int unbounded = 0;
  for (int slot = 0; slot < 3; ++slot) {
    const Range& range = behind_[from][slot];
    if (range.last < range.first) {
      unbounded = slot;
    } else if (position_[to] >= range.first && position_[to] <= range.last) {
      return slot;
    }
  }
  return unbounded;
}

std::uint64_t NextStamp() {
  static std::uint64_t last = 0;
  return ++last;
}

}  // namespace sorrel
