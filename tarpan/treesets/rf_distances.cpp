/*
 * Computes the distance of every pair of trees in a file and writes one line for each, with the
 * averages on the console. All trees are read first, as numbers of splits that they share, along
 * with their supports. A row of pairs then starts from all splits of both trees and takes off the
 * common ones, found through the list of trees that hold each split. Rows are computed in
 * parallel, but their texts are joined in order, so the output doesn't depend on the threads.
 */
#include "tarpan/treesets/rf_distances.hpp"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "common/format.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/newick_reader.hpp"
#include "tarpan/trees/taxa_of_trees.hpp"
#include "tarpan/treesets/tree_set.hpp"

namespace tarpan {
namespace {

struct LabelledTrees {
  TreeSet set;
  std::vector<std::vector<int>> supports;  // of each tree's splits; none when they aren't labelled
};

// Whether the labels of a tree serve as supports. If some are missing the run ends with a message.
bool AreSupports(const treeInstance& tr, const NodeLabels& labels) {
  // This comes before the count, so one label of another kind turns the weighting off even if
  // further branches have no label at all.
  if (labels.others > 0) {
    printBothOpen(
        "\nWARNING: the trees have support values that aren't whole numbers, so distances that are "
        "weighted by them will not be computed\n\n");
    return false;
  }
  // An unrooted tree of n taxa with two-way forks has n - 3 inner branches, so 2 for 5 taxa.
  const int wanted = tr.mxtips - 3;
  if (labels.numbers != wanted) {
    Refuse(
        "Error: a tree has support values on %d of its %d inner branches. Either all trees must "
        "have them on all inner branches or the first tree must have none, exiting ...\n",
        labels.numbers, wanted);
  }
  return true;
}

LabelledTrees ReadLabelledTrees(treeInstance& tr, const std::string& path,
                                const analysisDef& adef) {
  const File file = getNumberOfTrees(tr, path, adef);
  LabelledTrees trees;
  bool isWeighted = false;
  for (int i = 0; i < tr.treeCount; ++i) {
    const NodeLabels labels = ReadTree(file.get(), tr, false, true);
    RequireAllTaxa(tr);
    // The first tree decides. If it has no labels, those of later trees are ignored, and once the
    // weighting is off no further tree is checked.
    if (i == 0) isWeighted = labels.numbers + labels.others > 0;
    if (isWeighted) isWeighted = AreSupports(tr, labels);
    trees.set.Add(tr);
    if (!isWeighted) continue;
    std::vector<int>& supports = trees.supports.emplace_back();
    // MeasureRow uses one index for a tree's splits and its supports, so the branches must come in
    // the order in which the set lists the splits.
    for (const nodeptr p : InnerBranches(tr)) supports.push_back(p->support);
  }
  // Trees before the one that turned the weighting off have left their supports here. The
  // functions below take an empty list as the sign of an unweighted set.
  if (!isWeighted) trees.supports.clear();
  return trees;
}

struct Distances {
  std::int64_t rf = 0;
  std::int64_t weighted = 0;        // supports of the splits that one tree lacks
  std::int64_t weightedShared = 0;  // and the differences in the others, once for each tree
};

// The distances between a tree and all later ones.
std::vector<Distances> MeasureRow(const LabelledTrees& trees, const SplitPlaces& places,
                                  std::span<const std::int64_t> totals, int row) {
  std::vector<Distances> distances(trees.set.Size());
  for (int j = row + 1; j < trees.set.Size(); ++j) {
    // The start is the distance of two trees that share nothing. Until the last step
    // weightedShared holds only the differences between supports.
    const std::size_t splits = trees.set.trees[row].size() + trees.set.trees[j].size();
    distances[j] = {static_cast<std::int64_t>(splits), totals[row] + totals[j], 0};
  }
  for (std::size_t i = 0; i < trees.set.trees[row].size(); ++i) {
    const std::int64_t support = trees.supports.empty() ? 0 : trees.supports[row][i];
    const std::span<const SplitPlaces::Place> others = places.Of(trees.set.trees[row][i]);
    // This needs places in increasing order of trees: it goes back from the last one and stops at
    // the row's own tree. That tree holds the split too, so the loop can't run past the front of
    // the list.
    for (auto other = others.rbegin(); other->tree > row; ++other) {
      Distances& distance = distances[other->tree];
      distance.rf -= 2;
      if (trees.supports.empty()) continue;
      const std::int64_t otherSupport = trees.supports[other->tree][other->index];
      // With totals of 140 and 90 and one common split of support 90 and 70, weighted becomes 230
      // - 160 = 70. The difference of 20 counts twice, so weightedShared ends as 40 + 70 = 110.
      distance.weighted -= std::abs(support) + std::abs(otherSupport);
      distance.weightedShared += 2 * std::abs(support - otherSupport);
    }
  }
  for (Distances& distance : distances) distance.weightedShared += distance.weighted;
  return distances;
}

struct RowText {
  std::string text;
  Distances sum;
};

// Works on its own row only and returns the row's sums with the text, so threads needn't share a
// counter.
RowText DescribeRow(const LabelledTrees& trees, std::span<const Distances> distances, int row,
                    double largest) {
  RowText result;
  for (int j = row + 1; j < trees.set.Size(); ++j) {
    const Distances& distance = distances[j];
    result.sum.rf += distance.rf;
    result.sum.weighted += distance.weighted;
    result.sum.weightedShared += distance.weightedShared;
    result.text += common::Format("%d %d: %d %f", row, j, static_cast<int>(distance.rf),
                                  static_cast<double>(distance.rf) / largest);
    if (!trees.supports.empty()) {
      const double weighted = static_cast<double>(distance.weighted) / 100.0;
      const double weightedShared = static_cast<double>(distance.weightedShared) / 100.0;
      result.text += common::Format(", %f %f, %f %f", weighted, weighted / largest, weightedShared,
                                    weightedShared / largest);
    }
    result.text += '\n';
  }
  return result;
}

// Writes all rows, some of them at a time, and returns the sums.
Distances WriteRows(JobRunner& threads, const LabelledTrees& trees, double largest,
                    const std::string& path) {
  constexpr int kRowsAtOnce = 64;
  const SplitPlaces places(trees.set.trees, trees.set.splits.entryCount());
  std::vector<std::int64_t> totals(trees.set.Size());
  for (std::size_t i = 0; i < trees.supports.size(); ++i) {
    for (const std::int64_t support : trees.supports[i]) totals[i] += std::abs(support);
  }
  Distances sum;
  // The last tree has no later ones to be compared with. A block that would consist of it alone is
  // skipped: with 65 trees, one block of 64 rows does it all.
  for (int first = 0; first + 1 < trees.set.Size(); first += kRowsAtOnce) {
    std::vector<RowText> rows(std::min(kRowsAtOnce, trees.set.Size() - first));
    // Each item writes to its own entry of rows, which has its full size already, so no lock is
    // needed.
    threads.RunItems(static_cast<int>(rows.size()), [&](int /*thread*/, int i) {
      const std::vector<Distances> distances = MeasureRow(trees, places, totals, first + i);
      rows[i] = DescribeRow(trees, distances, first + i, largest);
    });
    std::string text;
    for (const RowText& row : rows) {
      text += row.text;
      sum.rf += row.sum.rf;
      sum.weighted += row.sum.weighted;
      sum.weightedShared += row.sum.weightedShared;
    }
    AppendResult(path, text);
  }
  return sum;
}

}  // namespace

void computeRF(treeInstance& tr, const std::string& treeSetFileName, const analysisDef& adef) {
  const LabelledTrees trees = ReadLabelledTrees(tr, treeSetFileName, adef);
  const int count = trees.set.Size();
  // A single tree has no pairs, and the averages below would divide by zero.
  if (count < 2) Refuse("Error: distances need at least two trees, exiting ...\n");
  const std::string path = ResultPath("RF-Distances");
  // Two trees differ most when none of their n - 3 inner splits is common, which makes 4 for 5
  // taxa.
  const double largest = 2 * tr.mxtips - 6;
  const Distances sum = WriteRows(tr.threads, trees, largest, path);

  const double pairs = 0.5 * count * (count - 1.0);
  const bool isWeighted = !trees.supports.empty();
  printBothOpen("\n\nAverage relative RF in this set: %f\n",
                static_cast<double>(sum.rf) / largest / pairs);
  if (isWeighted) {
    printBothOpen("\n\nAverage relative WRF in this set: %f\n",
                  static_cast<double>(sum.weighted) / 100.0 / largest / pairs);
    printBothOpen("\n\nAverage relative WRF2 in this set: %f\n",
                  static_cast<double>(sum.weightedShared) / 100.0 / largest / pairs);
  }
  printBothOpen("\nFile containing all %d pair-wise %s distances written to file %s\n\n",
                static_cast<int>(pairs), isWeighted ? "RF, WRF and WRF2" : "RF", path.c_str());
}

}  // namespace tarpan
