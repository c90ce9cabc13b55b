/*
 * Builds a small tree instance from rows of characters, without reading an alignment file.
 * MakeSmallData names the taxa, has AddPartition append the columns of each partition to the tips,
 * and then sizes the node records and deals out the patterns. The order matters: the last two
 * steps work from the counts and patterns set before them.
 */
#include "tarpan/records/testing/small_data.hpp"

#include <cassert>
#include <cstdint>
#include <string_view>

namespace tarpan {
namespace {

// The code is the position of the character in the table of its type, so a character that isn't in
// the table fails the assertion.
std::uint8_t CodeOf(char character, int dataType) {
  const std::string_view characters = pLengths[dataType].inverseMeaningTable;
  if (characters.empty()) return static_cast<std::uint8_t>(character);
  const std::size_t code = characters.find(character);
  assert(code != std::string_view::npos);
  return static_cast<std::uint8_t>(code);
}

void AddPartition(treeInstance& tr, const SmallPartition& source) {
  partitionInfo partition;
  partition.partitionName = "p" + std::to_string(tr.partitionData.size() + 1);
  partition.dataType = source.dataType;
  partition.states = source.states;
  partition.maxTipStates = getUndetermined(source.dataType) + 1;
  // Partitions lie end to end: with 4 columns before it, one of 3 columns gets lower 4 and upper
  // 7, which is exclusive.
  partition.lower = tr.cdta.endsite;
  partition.upper = partition.lower + static_cast<int>(source.rows.front().size());
  for (int tip = 1; tip <= tr.mxtips; ++tip) {
    for (const char character : source.rows[tip - 1]) {
      tr.cdta.tipPatterns[tip].push_back(CodeOf(character, source.dataType));
    }
  }
  tr.cdta.endsite = partition.upper;
  // Only the new entries get this value, and it is the partition's index only as long as the
  // partition hasn't been appended.
  tr.cdta.patternPartition.resize(partition.upper, static_cast<int>(tr.partitionData.size()));
  tr.partitionData.push_back(std::move(partition));
}

}  // namespace

treeInstance MakeSmallData(JobRunner& threads, const std::vector<SmallPartition>& partitions,
                           bool multiBranch) {
  treeInstance tr(threads);
  tr.mxtips = static_cast<int>(partitions.front().rows.size());
  // Tips count from 1, so entry 0 is an empty name, and tipPatterns gets an unused row 0 likewise.
  tr.taxonNames.emplace_back();
  for (int tip = 1; tip <= tr.mxtips; ++tip) {
    tr.taxonNames.push_back("t" + std::to_string(tip));
    tr.taxonNameTable[tr.taxonNames.back()] = tip;
  }
  tr.cdta.tipPatterns.resize(tr.taxonNames.size());
  for (const SmallPartition& partition : partitions) AddPartition(tr, partition);
  tr.rdta.numsp = tr.mxtips;
  tr.rdta.sites = tr.fullSites = tr.cdta.endsite;
  tr.cdta.patternWeight.assign(tr.cdta.endsite, 1);
  tr.cdta.originalWeight = tr.cdta.patternWeight;
  tr.executeModel.assign(partitions.size(), 1);
  tr.perPartitionLH.assign(partitions.size(), 0.0);
  tr.multiBranch = multiBranch;
  tr.numBranches = multiBranch ? tr.NumberOfModels() : 1;
  tr.innerVectorCount = tr.mxtips;
  buildNodeRecords(tr);
  threadFixModelIndices(tr);
  return tr;
}

}  // namespace tarpan
