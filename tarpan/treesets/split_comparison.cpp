/*
 * Compares two sets of trees by how often each split occurs in them. The trees of both files go
 * through one table of splits, so a split has the same index in both sets of counts. Both sets are
 * then turned into frequencies in one shared order, which makes the pairs written to the result
 * file and the correlation printed to the console line up.
 */
#include "tarpan/treesets/split_comparison.hpp"

#include <array>
#include <numeric>
#include <vector>

#include "common/format.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/bipartitions.hpp"
#include "tarpan/trees/newick_reader.hpp"
#include "tarpan/trees/taxa_of_trees.hpp"
#include "tarpan/treesets/bootstopping.hpp"

namespace tarpan {
namespace {

struct SplitCounts {
  std::vector<int> counts;  // by split, as far as they were known
  int trees = 0;
};

SplitCounts CountSplits(treeInstance& tr, const std::string& path, const analysisDef& adef,
                        bipartitionHashTable& splits) {
  const File file = getNumberOfTrees(tr, path, adef);
  SplitCounts result;
  // Kept here because the next file read through the same tr brings its own treeCount.
  result.trees = tr.treeCount;
  for (int i = 0; i < tr.treeCount; ++i) {
    ReadTree(file.get(), tr, false, false);
    RequireAllTaxa(tr);
    const std::vector<int> tree = splits.Insert(tr);
    // A tree may have added splits to the table. The new counts start at zero, and those made so
    // far stay.
    result.counts.resize(splits.entryCount());
    for (const int split : tree) ++result.counts[split];
  }
  return result;
}

struct Frequencies {
  std::vector<double> values;
  long occurrences = 0;
  int splits = 0;  // that occur
  double average = 0.0;
};

Frequencies Describe(const SplitCounts& set, std::span<const int> order) {
  Frequencies result;
  for (const int split : order) {
    // The first set is counted before the second file adds its splits, so its counts can be
    // shorter than the table. A split beyond their end has not occurred in that set.
    const int count = split < static_cast<int>(set.counts.size()) ? set.counts[split] : 0;
    result.values.push_back(count * (1.0 / set.trees));
    result.occurrences += count;
    result.splits += count > 0;
  }
  // Splits that occur in the other set alone count as 0.0 here: values of 0.25, 1, 0.75 and 0
  // average 0.5.
  result.average = std::accumulate(result.values.begin(), result.values.end(), 0.0) /
                   static_cast<double>(result.values.size());
  return result;
}

}  // namespace

void compareBips(treeInstance& tr, const std::string& treeSetFileName, const analysisDef& adef) {
  const std::array<std::string, 2> paths = {treeSetFileName, runFiles.tree_file};
  bipartitionHashTable splits;
  const SplitCounts first = CountSplits(tr, paths[0], adef, splits);
  const SplitCounts second = CountSplits(tr, paths[1], adef, splits);
  // Taken after both files are in the table, so that it covers the splits of either one.
  const std::vector<int> order = splits.BucketOrder(static_cast<std::size_t>(tr.mxtips) * 100);
  const std::array<Frequencies, 2> sets = {Describe(first, order), Describe(second, order)};

  std::string text;
  for (std::size_t i = 0; i < order.size(); ++i) {
    text += common::Format("%f %f\n", sets[0].values[i], sets[1].values[i]);
  }
  const std::string path = ResultPath("bipartitionFrequencies");
  WriteWhole(path, text);

  printBothOpen("%ld %ld\n", sets[0].occurrences, sets[1].occurrences);
  printBothOpen("Average [%s]: %1.40f [%s]: %1.40f\n", paths[0].c_str(), sets[0].average,
                paths[1].c_str(), sets[1].average);
  printBothOpen(
      "Pearson: %f Bipartitions in [%s]: %d Bipartitions in [%s]: %d Total Bipartitions: %d\n",
      testFreq(sets[0].values, sets[1].values), paths[0].c_str(), sets[0].splits, paths[1].c_str(),
      sets[1].splits, splits.entryCount());
  printBothOpen("\nFile containing pair-wise bipartition frequencies written to %s\n\n",
                path.c_str());
}

}  // namespace tarpan
