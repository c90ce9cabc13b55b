#pragma once

#include <cstdio>
#include <span>
#include <vector>

#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/types.hpp"

namespace kestrel {

// A split of the taxa that some sampled tree contains.
struct SplitCount {
  BitSet partition;
  std::vector<int> count;  // trees, for each run
  int totCount = 0;
};

// Counts splits by run. They are numbered in order of first appearance; whoever keeps more about a
// split (sampled lengths, ages) does so under its number.
class SplitTable {
 public:
  explicit SplitTable(int numRuns) : numRuns_(numRuns) {}

  int Add(std::span<const BitsLong> split, int run);        // gives its number
  Status Remove(std::span<const BitsLong> split, int run);  // ERROR when it isn't counted there
  void DropEmpty();  // forgets splits that no tree has any more; the others close ranks
  const std::vector<SplitCount>& Splits() const { return splits_; }

 private:
  std::size_t SlotOf(std::span<const BitsLong> split) const;
  void SpreadOver(std::size_t slots);

  int numRuns_;
  std::vector<SplitCount> splits_;
  std::vector<int> slots_;  // numbers by hash, -1 where free; at least half of them are
};

// Numbers of the splits in an order that is neither that of appearance nor of the taxa. Equal
// counts end up in an order that depends on it, and that numbers the splits in every table: neither
// this order nor the way of sorting may ever change.
std::vector<int> PartCtrUppass(const std::vector<SplitCount>& splits);
void SortPartCtr(std::span<int> numbers, const std::vector<SplitCount>& splits);
// All splits by decreasing count.
std::vector<int> SortPartCtr(const std::vector<SplitCount>& splits);

// The set as '*' for members and '.' for the others: into the file, or on the screen where it is
// null.
void ShowParts(std::FILE* file, std::span<const BitsLong> partition, int numTaxa);

}  // namespace kestrel
