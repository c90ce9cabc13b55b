/*
 * Finds the patterns that can tell trees apart and packs them into bit sets for counting changes.
 * determineUninformativeSites judges slices of patterns in threads and gives each pattern its
 * variation. compressDNA takes that vector, drops the patterns with 0, splits the weights into
 * powers of two and sorts the columns by weight, number of states and variation. All blocks are
 * laid out before the threads fill in the tips, since adding a block could move the others.
 */
#include "tarpan/parsimony/packed_sites.hpp"

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <numeric>
#include <span>
#include <utility>

#include "tarpan/base/run_end.hpp"

namespace tarpan {
namespace {

inline constexpr int kSlice = 64;  // patterns that a thread looks at together

// Slices don't overlap, so the threads can write to the same vector without a lock.
void JudgeSlice(const treeInstance& tr, int first, int last, std::vector<int>& variation) {
  std::vector<std::array<int, 256>> taxaOfCodes(last - first);
  for (int tip = 1; tip <= tr.mxtips; ++tip) {
    const std::uint8_t* code = &tr.cdta.tipPatterns[tip][first];
    for (std::array<int, 256>& taxa : taxaOfCodes) ++taxa[*code++];
  }
  for (int pattern = first; pattern < last; ++pattern) {
    const partitionInfo& partition = tr.partitionData[tr.cdta.patternPartition[pattern]];
    // Codes from the undetermined one on are left out, so gaps count neither as agreement nor as
    // variation.
    const std::span determined =
        std::span(taxaOfCodes[pattern - first]).first(getUndetermined(partition.dataType));
    const int commonest = std::ranges::max(determined);
    if (commonest < 2) continue;
    // Starting at -commonest leaves the tips with another code: 3 A, 2 C and a gap give -3 + 5 =
    // 2. A pattern with a single code gets 0, like those skipped above.
    variation[pattern] = std::accumulate(determined.begin(), determined.end(), -commonest);
  }
}

using Columns = std::vector<int>;  // their patterns

// By weight, the largest first, then by the number of states.
using ColumnGroups = std::map<std::pair<int, int>, Columns, std::greater<>>;

ColumnGroups GroupColumns(const treeInstance& tr, const std::vector<int>& variation) {
  ColumnGroups groups;
  for (const partitionInfo& partition : tr.partitionData) {
    if (partition.states > 32) Refuse("Parsimony can't handle more than 32 states\n");
    for (int pattern = partition.lower; pattern < partition.upper; ++pattern) {
      if (variation[pattern] == 0) continue;
      // A weight of 5 puts the pattern into the groups of 4 and of 1, a weight of 0 into none.
      for (int bit = 0; tr.cdta.patternWeight[pattern] >> bit != 0; ++bit) {
        if ((tr.cdta.patternWeight[pattern] >> bit & 1) == 0) continue;
        groups[{1 << bit, partition.states}].push_back(pattern);
      }
    }
  }
  for (auto& [kind, columns] : groups) {
    std::ranges::stable_sort(columns, std::greater<>(),
                             [&](int pattern) { return variation[pattern]; });
  }
  return groups;
}

struct BlockColumns {
  Columns patterns;
  std::vector<const std::uint32_t*> statesOfCodes;  // for each column
};

// Sets the bits of a tip. Those without a column allow every state, so they cost nothing.
void FillTip(const std::vector<std::uint8_t>& codes, const BlockColumns& columns, int states,
             std::uint64_t* set) {
  const int count = static_cast<int>(columns.patterns.size());
  for (int column = 0; column < kBlockColumns; ++column) {
    const std::uint32_t allowed =
        column < count ? columns.statesOfCodes[column][codes[columns.patterns[column]]] : ~0U;
    std::uint64_t* word = set + column / 64;
    // Each state has kBlockWords words in a row, so column 5 of state 2 is bit 5 of word 2 *
    // kBlockWords. Bits are only added, so the set has to be zero before.
    for (int state = 0; state < states; ++state, word += kBlockWords) {
      *word |= static_cast<std::uint64_t>(allowed >> state & 1) << column % 64;
    }
  }
}

}  // namespace

std::vector<int> determineUninformativeSites(const treeInstance& tr) {
  std::vector<int> variation(tr.cdta.endsite);
  // Rounded up: 130 patterns make 3 slices, the last one with 2.
  const int slices = (tr.cdta.endsite + kSlice - 1) / kSlice;
  tr.threads.RunItems(slices, [&](int /*thread*/, int slice) {
    const int first = slice * kSlice;
    JudgeSlice(tr, first, std::min(first + kSlice, tr.cdta.endsite), variation);
  });
  return variation;
}

std::vector<PackedBlock> compressDNA(const treeInstance& tr, const std::vector<int>& variation) {
  std::vector<PackedBlock> blocks;
  std::vector<BlockColumns> columnsOfBlocks;
  for (const auto& [kind, columns] : GroupColumns(tr, variation)) {
    for (std::size_t i = 0; i < columns.size(); ++i) {
      // Each group opens a block of its own, even if the last one has room, since a block has one
      // weight and one number of states.
      if (i % kBlockColumns == 0) {
        blocks.emplace_back(tr, kind.second, kind.first);
        columnsOfBlocks.emplace_back();
      }
      const int partition = tr.cdta.patternPartition[columns[i]];
      columnsOfBlocks.back().patterns.push_back(columns[i]);
      columnsOfBlocks.back().statesOfCodes.push_back(
          getBitVector(tr.partitionData[partition].dataType).data());
    }
  }
  // A tip writes to its own sets alone, so tips can be filled in parallel.
  tr.threads.RunItems(tr.mxtips, [&](int /*thread*/, int i) {
    const nodeptr tip = tr.nodep[i + 1];
    for (std::size_t block = 0; block < blocks.size(); ++block) {
      FillTip(tr.cdta.tipPatterns[tip->number], columnsOfBlocks[block], blocks[block].states,
              blocks[block].Set(tip));
    }
  });
  return blocks;
}

}  // namespace tarpan
