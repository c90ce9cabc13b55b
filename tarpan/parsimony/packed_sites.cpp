#include "tarpan/parsimony/packed_sites.hpp"

#include <algorithm>
#include <bitset>
#include <functional>
#include <map>
#include <utility>

#include "tarpan/base/run_end.hpp"

namespace tarpan {
namespace {

inline constexpr int kSlice = 1024;  // patterns that a thread looks at together

// Codes that occur at a pattern: at all, and in several taxa.
struct CodesSeen {
  std::bitset<256> once, again;
};

void JudgeSlice(const treeInstance& tr, int first, int last, std::vector<std::uint8_t>& result) {
  std::vector<CodesSeen> seen(last - first);
  for (int tip = 1; tip <= tr.mxtips; ++tip) {
    const std::uint8_t* codes = &tr.cdta.tipPatterns[tip][first];
    for (CodesSeen& codesSeen : seen) {
      const std::uint8_t code = *codes++;
      codesSeen.again[code] = codesSeen.once[code];
      codesSeen.once[code] = true;
    }
  }
  for (int pattern = first; pattern < last; ++pattern) {
    CodesSeen& codesSeen = seen[pattern - first];
    const partitionInfo& partition = tr.partitionData[tr.cdta.patternPartition[pattern]];
    const int undetermined = getUndetermined(partition.dataType);
    codesSeen.once[undetermined] = codesSeen.again[undetermined] = false;
    result[pattern] = codesSeen.once.count() > 1 && codesSeen.again.any();
  }
}

using Columns = std::vector<int>;  // their patterns

// By weight, the largest first, then by the number of states.
using ColumnGroups = std::map<std::pair<int, int>, Columns, std::greater<>>;

ColumnGroups GroupColumns(const treeInstance& tr, const std::vector<std::uint8_t>& informative) {
  ColumnGroups groups;
  for (const partitionInfo& partition : tr.partitionData) {
    if (partition.states > 32) Refuse("Parsimony can't handle more than 32 states\n");
    for (int pattern = partition.lower; pattern < partition.upper; ++pattern) {
      if (!informative[pattern]) continue;
      for (int bit = 0; tr.cdta.patternWeight[pattern] >> bit != 0; ++bit) {
        if ((tr.cdta.patternWeight[pattern] >> bit & 1) == 0) continue;
        groups[{1 << bit, partition.states}].push_back(pattern);
      }
    }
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
    for (int state = 0; state < states; ++state, word += kBlockWords) {
      *word |= static_cast<std::uint64_t>(allowed >> state & 1) << column % 64;
    }
  }
}

}  // namespace

std::vector<std::uint8_t> determineUninformativeSites(const treeInstance& tr) {
  std::vector<std::uint8_t> informative(tr.cdta.endsite);
  const int slices = (tr.cdta.endsite + kSlice - 1) / kSlice;
  tr.threads.RunItems(slices, [&](int /*thread*/, int slice) {
    const int first = slice * kSlice;
    JudgeSlice(tr, first, std::min(first + kSlice, tr.cdta.endsite), informative);
  });
  return informative;
}

std::vector<PackedBlock> compressDNA(const treeInstance& tr,
                                     const std::vector<std::uint8_t>& informative) {
  std::vector<PackedBlock> blocks;
  std::vector<BlockColumns> columnsOfBlocks;
  for (const auto& [kind, columns] : GroupColumns(tr, informative)) {
    const std::size_t count = (columns.size() + kBlockColumns - 1) / kBlockColumns;
    for (std::size_t first = 0; first < count; ++first) {
      // Neighbouring patterns are alike. Dealt out, they make all blocks equally telling.
      BlockColumns& dealt = columnsOfBlocks.emplace_back();
      for (std::size_t i = first; i < columns.size(); i += count) {
        const int partition = tr.cdta.patternPartition[columns[i]];
        dealt.patterns.push_back(columns[i]);
        dealt.statesOfCodes.push_back(getBitVector(tr.partitionData[partition].dataType).data());
      }
      blocks.emplace_back(tr, kind.second, kind.first);
    }
  }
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
