/*
 * Compresses the alignment into weighted patterns and prepares the partitions for them.
 * ColumnOrder sorts column numbers by partition and then taxon by taxon, so that equal columns
 * become neighbours, and sitecombcrunch turns each group with weight into a pattern. The later
 * steps renumber partitions, find their pattern ranges, replace the rows by patterns and count
 * states. They share tr and depend on their order, which makeweights fixes. Two lookups at the end
 * translate patterns back to columns.
 */
#include "tarpan/alignment/site_patterns.hpp"

#include <algorithm>
#include <array>
#include <numeric>
#include <utility>

#include "tarpan/alignment/secondary_structure.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/analyses.hpp"

namespace tarpan {
namespace {

// Columns in sorted order, in groups of equal ones.
class ColumnOrder {
 public:
  // One group for each partition, its columns in the order of the alignment.
  ColumnOrder(std::span<const int> partitionOfColumn, int partitionCount)
      : columns_(partitionOfColumn.size() - 1), scratch_(columns_.size()) {
    // Entry 0 of partitionOfColumn is unused, so there is one column fewer than entries. Columns
    // count from 1, but places in the sorted order count from 0.
    starts_.assign(columns_.size() + 1, 0);
    std::vector<int> next(static_cast<std::size_t>(partitionCount) + 1);
    for (std::size_t column = 1; column < partitionOfColumn.size(); ++column) {
      // Counting one entry further makes the running sum give the start of each partition. With
      // columns 1 to 3 in partitions 0, 1, 0 the counts 0, 2, 1 become 0, 2, 3, so the groups are
      // [0, 2) and [2, 3), and the order is 1, 3, 2.
      ++next[partitionOfColumn[column] + 1];
    }
    std::partial_sum(next.begin(), next.end(), next.begin());
    for (int partition = 0; partition < partitionCount; ++partition) {
      // The groups must be taken before the loop below, which uses the starts as write positions
      // and moves them.
      AddGroup(next[partition], next[partition + 1], mixed_);
    }
    for (std::size_t column = 1; column < partitionOfColumn.size(); ++column) {
      columns_[next[partitionOfColumn[column]]++] = static_cast<int>(column);
    }
  }

  // Divides the groups by the codes that one more taxon has. A column that is alone isn't looked at
  // any more, so this is fast where columns differ early.
  void Refine(const std::vector<std::uint8_t>& codes) {
    // Taxa have to come in ascending order to sort columns by their codes from taxon 1 on. Groups
    // that can still be divided are collected anew, and single columns drop out.
    std::vector<Group> left;
    for (const Group& group : mixed_) Divide(codes, group, left);
    mixed_.swap(left);
  }

  // The order by partition stays, but now no column is joined with its neighbour.
  void Separate() { std::fill(starts_.begin(), starts_.end(), 1); }

  int Column(std::size_t place) const { return columns_[place]; }
  bool StartsGroup(std::size_t place) const { return starts_[place] != 0; }
  std::size_t Size() const { return columns_.size(); }

 private:
  struct Group {
    int first, end;
  };

  void AddGroup(int first, int end, std::vector<Group>& groups) {
    // Codes between the lowest and the highest that don't occur give empty ranges. Marking a start
    // for them would be wrong, as the place belongs to the next group or lies behind the last one.
    if (first == end) return;
    starts_[first] = 1;
    if (end - first > 1) groups.push_back({first, end});
  }

  void Divide(const std::vector<std::uint8_t>& codes, const Group& group,
              std::vector<Group>& groups) {
    const auto first = columns_.begin() + group.first, end = columns_.begin() + group.end;
    std::uint8_t lowest = codes[*first], highest = lowest;
    for (auto column = first; column != end; ++column) {
      lowest = std::min(lowest, codes[*column]);
      highest = std::max(highest, codes[*column]);
    }
    // A taxon that doesn't tell the columns apart leaves the group as it is, without sorting.
    if (lowest == highest) {
      groups.push_back(group);
      return;
    }
    // Most groups are small, so only the codes that they can have are looked at.
    const auto next = places_.begin();
    // Only entries lowest to highest + 1 are cleared and used; others may hold values of earlier
    // groups. Code 255 needs entry 256, hence the 257 places.
    std::fill(next + lowest, next + highest + 2, 0);
    for (auto column = first; column != end; ++column) ++next[codes[*column] + 1];
    std::partial_sum(next + lowest, next + highest + 2, next + lowest);
    for (int code = lowest; code <= highest; ++code) {
      // Columns 3, 5, 7 with codes 8, 1, 8 give the ranges [0, 1) for code 1 and [1, 3) for code
      // 8, and the order 5, 3, 7. Equal codes keep their order, so a group begins with its lowest
      // column.
      AddGroup(group.first + next[code], group.first + next[code + 1], groups);
    }
    for (auto column = first; column != end; ++column) scratch_[next[codes[*column]]++] = *column;
    std::copy_n(scratch_.begin(), group.end - group.first, first);
  }

  std::vector<int> columns_, scratch_;
  std::array<int, 257> places_{};  // within a group: where the columns of each code go
  std::vector<std::uint8_t> starts_;
  std::vector<Group> mixed_;  // groups that further taxa can divide
};

ColumnOrder sitesort(const analysisDef& adef, const treeInstance& tr) {
  ColumnOrder order(tr.columnPartition, tr.NumberOfModels());
  if (!adef.compressPatterns) {
    order.Separate();
    return order;
  }
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) order.Refine(tr.rdta.y[taxon]);
  return order;
}

// Makes a pattern of each group that has any weight.
void sitecombcrunch(const ColumnOrder& order, bool listColumns, treeInstance& tr) {
  compressedAlignment& cdta = tr.cdta;
  cdta = {};
  for (std::size_t place = 0; place < order.Size();) {
    const std::size_t first = place;
    int weight = 0;
    // The first column is taken without a test, since it starts the group itself. The loop stops
    // at the next start.
    do {
      weight += tr.rdta.columnWeight[order.Column(place++)];
    } while (place < order.Size() && !order.StartsGroup(place));
    if (weight == 0) continue;
    for (std::size_t member = first; listColumns && member < place; ++member) {
      // A column without weight can share a group with others that have some. It is left out of
      // the lists, though it may still supply the codes as patternColumn.
      if (tr.rdta.columnWeight[order.Column(member)] == 0) continue;
      cdta.columnPattern.push_back(cdta.endsite);
      cdta.sortedColumn.push_back(order.Column(member));
    }
    cdta.patternColumn.push_back(order.Column(first));
    cdta.patternWeight.push_back(weight);
    cdta.patternPartition.push_back(tr.columnPartition[order.Column(first)]);
    ++cdta.endsite;
  }
  cdta.originalWeight = cdta.patternWeight;
  const std::size_t patterns = cdta.patternWeight.size();
  cdta.rateCategory.assign(patterns, 0);
  cdta.patternRate.assign(patterns, 1.0);
  cdta.storedPatternRate.assign(patterns, 1.0);
  tr.fullSites = std::accumulate(cdta.patternWeight.begin(), cdta.patternWeight.end(), 0);
}

// Partitions without patterns go, and the others close up.
void DropEmptyPartitions(treeInstance& tr) {
  std::vector<int> newNumber(tr.partitionData.size(), -1);
  for (const int partition : tr.cdta.patternPartition) newNumber[partition] = 0;
  int count = 0;
  for (std::size_t old = 0; old < newNumber.size(); ++old) {
    if (newNumber[old] < 0) continue;
    newNumber[old] = count;
    // count is at most old, so a move never hits a partition that is still to be read. Equal
    // numbers are skipped to avoid moving an object onto itself.
    if (static_cast<std::size_t>(count) != old) {
      tr.partitionData[count] = std::move(tr.partitionData[old]);
    }
    ++count;
  }
  tr.partitionData.resize(static_cast<std::size_t>(count));
  for (int& partition : tr.cdta.patternPartition) partition = newNumber[partition];
  for (std::size_t column = 1; column < tr.columnPartition.size(); ++column) {
    // Columns of a dropped partition get -1 here. If the middle one of three goes, the new numbers
    // are 0, -1, 1.
    tr.columnPartition[column] = newNumber[tr.columnPartition[column]];
  }
}

void SetPatternRanges(treeInstance& tr) {
  const std::vector<int>& partitions = tr.cdta.patternPartition;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    // The binary search needs patternPartition in ascending order. Sorting gave that, and the
    // renumbering kept it. The range is half open: upper is one past the last pattern.
    const auto [first, end] = std::equal_range(partitions.begin(), partitions.end(), model);
    tr.partitionData[model].lower = static_cast<int>(first - partitions.begin());
    tr.partitionData[model].upper = static_cast<int>(end - partitions.begin());
  }
}

// Each row of columns makes room for its row of patterns.
void LayOutPatterns(treeInstance& tr) {
  const std::vector<int>& columns = tr.cdta.patternColumn;
  std::vector<std::uint8_t> patterns(columns.size());
  tr.cdta.tipPatterns.resize(tr.rdta.y.size());
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    // The row is taken out of tr and freed at the end of the round, so rows and patterns of all
    // taxa are never held together.
    const std::vector<std::uint8_t> row = std::exchange(tr.rdta.y[taxon], {});
    std::transform(columns.begin(), columns.end(), patterns.begin(),
                   [codes = row.data()](int column) { return codes[column]; });
    tr.cdta.tipPatterns[taxon] = patterns;
  }
  tr.rdta.y.clear();
}

// Multi-state data have as many states as they use: the first ones, without a gap.
int CountStates(const treeInstance& tr, const partitionInfo& partition) {
  const int undetermined = getUndetermined(GENERIC_32);
  std::array<bool, 256> used{};
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    const std::vector<std::uint8_t>& codes = tr.cdta.tipPatterns[taxon];
    for (int pattern = partition.lower; pattern < partition.upper; ++pattern) {
      used[codes[pattern]] = true;
    }
  }
  // The undetermined code lies outside the searched range, so gaps don't count as a state. Codes
  // 0, 1 and 3 give a count of 2, and finding 3 behind it ends the run.
  const auto end = used.begin() + undetermined;
  const auto count = static_cast<int>(std::find(used.begin(), end, false) - used.begin());
  if (std::find(used.begin() + count, end, true) != end) {
    std::string characters;
    for (int code = 0; code < undetermined; ++code) {
      if (used[code]) characters += {pLengths[GENERIC_32].inverseMeaningTable[code], ' '};
    }
    Refuse(
        "Multi State Error, characters must be used in the order they are available, i.e.\n"
        "0, 1, 2, 3, 4, 5, 6, 7, 8, 9, A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, "
        "U, V\nYou are using the following characters: \n%s\n",
        characters.c_str());
  }
  return count;
}

void SetStates(const treeInstance& tr, partitionInfo& partition) {
  // Codes run from 0 to the undetermined one, hence the + 1. For multi-state data this stays the
  // full range even if fewer states are in use.
  partition.maxTipStates = getUndetermined(partition.dataType) + 1;
  partition.states = getStates(partition.dataType);
  if (partition.dataType != GENERIC_32) return;
  partition.states = CountStates(tr, partition);
  // Rates between states exist from two states on.
  const int fewest = tr.multiStateModel == GTR_MULTI_STATE ? 2 : 1;
  if (partition.states < fewest) {
    Refuse("Multi State Error, partition %s uses %d states, its model needs at least %d\n",
           partition.partitionName.c_str(), partition.states, fewest);
  }
}

void SizeByPartitions(treeInstance& tr) {
  const std::size_t count = tr.partitionData.size();
  tr.executeModel.assign(count, 1);
  tr.fracchanges.assign(count, -1.0);
  tr.partitionContributions.assign(count, -1.0);
  tr.perPartitionLH.assign(count, 0.0);
}

}  // namespace

void makeweights(const analysisDef& adef, treeInstance& tr) {
  // Pairs must be merged before sorting, as this changes columns, codes and partitions. Ranges
  // need the final partition numbers, and SetStates reads both the ranges and the tip patterns.
  adaptRdataToSecondary(tr);
  sitecombcrunch(sitesort(adef, tr), TraitsOf(adef).listsColumns, tr);
  DropEmptyPartitions(tr);
  SetPatternRanges(tr);
  LayOutPatterns(tr);
  for (partitionInfo& partition : tr.partitionData) SetStates(tr, partition);
  SizeByPartitions(tr);
}

std::vector<int> PatternsOfColumns(const compressedAlignment& cdta) {
  std::vector<std::pair<int, int>> columns;
  for (std::size_t i = 0; i < cdta.sortedColumn.size(); ++i) {
    columns.emplace_back(cdta.sortedColumn[i], cdta.columnPattern[i]);
  }
  // The lists are in pattern order. Columns 2, 4, 1 with patterns 0, 0, 1 become 1, 0, 0 for
  // columns 1, 2, 4. Columns without weight aren't listed, so the result may be shorter than the
  // alignment.
  std::ranges::sort(columns);
  std::vector<int> patterns;
  for (const auto& [column, pattern] : columns) patterns.push_back(pattern);
  return patterns;
}

std::vector<int> PatternsInFile(const treeInstance& tr) {
  std::vector<int> patterns(tr.rdta.sites, -1);
  // patternColumn names one column for a pattern, which is enough only when no columns were joined
  // by compression.
  for (int i = 0; i < tr.cdta.endsite; ++i) patterns[tr.cdta.patternColumn[i] - 1] = i;
  if (tr.secondaryStructurePairs.empty()) return patterns;

  // Columns that pair were made one.
  std::vector<int> unpaired(tr.secondaryStructurePairs.size());
  auto next = patterns.begin();
  for (std::size_t column = 1; column < unpaired.size(); ++column) {
    const std::size_t partner = tr.secondaryStructurePairs[column];
    // For "([.).]" columns 1, 2, 3 and 5 take the next merged column, while 4 and 6 copy from 1
    // and 2. The partner on the left is already filled in when its right half is reached.
    unpaired[column] = partner == 0 || partner > column ? *next++ : unpaired[partner];
  }
  unpaired.erase(unpaired.begin());
  return unpaired;
}

}  // namespace tarpan
