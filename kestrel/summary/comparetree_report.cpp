/*
 * Compares the trees sampled from two files by their splits and reports how far the files agree.
 * Add turns each tree into a list of split numbers and branch lengths, sorted by number, and
 * counts its splits in a table that both files share. The split list and the bivariate plot are
 * made from the counts in that table. The distances walk two sorted lists side by side, which
 * works only because equal splits have equal numbers in both files. All trees have to be added
 * before a report is printed, since frequencies are divided by the number of trees held at that
 * moment.
 */
#include "kestrel/summary/comparetree_report.hpp"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <limits>

#include "common/format.hpp"
#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;

// The element type is spelled out because string literals of different lengths and nullptr have no
// common type to deduce.
constexpr auto kExplanation = std::to_array<const char*>({
    "General explanation:",
    nullptr,
    "In an unrooted tree, a taxon bipartition (split) is specified by removing a",
    "branch, thereby dividing the species into those to the left and those to the",
    "right of the branch. Here, taxa to one side of the removed branch are denoted",
    "'.' and those to the other side are denoted '*'. Specifically, the '.' symbol",
    "is used for the taxa on the same side as the outgroup.",
    nullptr,
    "In a rooted or clock tree, the '*' symbol is simply used to denote the taxa",
    "that are included in a particular group (clade), that is, all the descendants",
    "of a particular branch in the tree.  Taxa that are not included are denoted",
    "using the '.' symbol.",
    nullptr,
    "The output includes the ID of the encountered clades or splits (sorted from",
    "highest to lowest probability), the bipartition or clade in '.*' format,",
    "number of times the bipartition or clade was observed in the first tree file",
    "served in the first tree file, the number of times the bipartition was,",
    "observed in the second tree file, the proportion of the time the bipartition",
    "was found in the first tree file, and the proportion of the time the bi-",
    "partition was found in the second tree file.",
    nullptr,
    "List of taxa in bipartitions:",
    nullptr,
});

// One less than the number of decimal digits: 7 gives 0 and 1000 gives 3. The number has to be at
// least 1, as zero has no logarithm.
int Digits(int number) { return static_cast<int>(std::log10(number)); }

KesFlt Frequency(const ComparedTrees& compared, const SplitCount& split, int file) {
  // The cast keeps this from being an integer division, which would give 0 for every split that
  // some trees lack. The file needs at least one sampled tree.
  return split.count[file] / static_cast<KesFlt>(compared.NumSampled(file));
}

// In an unrooted tree the side of the outgroup is shown by dots.
std::string ShownSplit(const ComparedTrees& compared, const SplitCount& split) {
  // If the outgroup's bit is set, the symbols are swapped. With taxon 0 as outgroup, the set
  // {0,3,4} of five taxa is shown as ".**..", the same as the set {1,2}. Rooted trees are shown as
  // stored, because there the set itself is the clade.
  const bool isTurned =
      !compared.trees.isRooted && IsBitSet(compared.trees.localOutGroup, split.partition);
  std::string text;
  for (int i = 0; i < compared.trees.numTaxa(); ++i) {
    text += IsBitSet(i, split.partition) != isTurned ? '*' : '.';
  }
  return text;
}

KesFlt Length(const TreeBranches& tree) {
  KesFlt sum = 0.0;
  for (const TreeBranch& branch : tree) sum += branch.length;
  return sum;
}

// In which of `steps` cells a frequency lies; a cell holds its upper bound.
int Cell(KesFlt frequency, int steps) {
  // With 40 steps, 0.5 gives 20 and so cell 19, while 0.51 gives 20.4 and so cell 20. The small
  // subtraction keeps a product that rounding has pushed just above a whole number in the lower
  // cell. A frequency of 0 would give -1 and is clamped to cell 0.
  const int cell = static_cast<int>(std::ceil(frequency * steps - 1e-9)) - 1;
  return std::clamp(cell, 0, steps - 1);
}

std::vector<TreeDistances> DistancesOfPairs(const ComparedTrees& compared) {
  const auto& [first, second] = compared.samples;
  std::vector<TreeDistances> distances;
  // The first tree of one file goes with the first of the other, and so on. Samples of 4 and 3
  // trees give 3 pairs, and the surplus tree is ignored.
  for (std::size_t i = 0; i < std::min(first.size(), second.size()); ++i) {
    distances.push_back(CalculateTreeToTreeDistance(first[i], second[i]));
  }
  return distances;
}

// One of the distances against the number of the pair.
void PlotDistances(const char* title, const std::vector<TreeDistances>& distances,
                   KesFlt TreeDistances::*kind, int burnin) {
  constexpr int kColumns = 60;
  constexpr int kRows = 15;
  const int n = static_cast<int>(distances.size());
  std::array<KesFlt, kColumns> sum{};
  std::array<int, kColumns> count{};
  KesFlt least = std::numeric_limits<KesFlt>::infinity();
  KesFlt most = -least;
  for (int i = 0; i < n; ++i) {
    const KesFlt distance = distances[i].*kind;
    // Spreads the pairs evenly over the columns. With 101 pairs, number 50 falls in column 30, and
    // number 100 would fall in column 60, which is one too far and is cut to 59. A single pair is
    // handled apart because n - 1 would be zero.
    const int column = n == 1 ? 0 : std::min(kColumns - 1, static_cast<int>(60.0 * i / (n - 1)));
    sum[column] += distance;
    ++count[column];
    least = std::min(least, distance);
    most = std::max(most, distance);
  }
  // When all distances are equal this is 0 and no row can hold a mark; the marks then appear on
  // the bottom line.
  const KesFlt height = (most - least) * (1.0 / kRows);
  const std::string margin = settings.spacer + std::string("   ");
  const auto isAt = [&](int column, KesFlt above, KesFlt upTo) {
    // Pairs that share a column are shown by their mean. An empty column divides zero by zero, and
    // the test of its count keeps that result from being drawn.
    const KesFlt mean = sum[column] / count[column];
    return count[column] > 0 && mean > above && mean <= upTo;
  };
  constexpr KesFlt kLowest = -std::numeric_limits<KesFlt>::infinity();
  std::string plot = "\n" + margin + "+" + std::string(kColumns, '-') + Format("+ %1.2lf\n", most);
  for (int row = kRows - 1; row >= 0; --row) {
    plot += margin + '|';
    // The top row ends at the maximum itself, since 15 * height + least may be rounded to slightly
    // less and would then lose the highest mark.
    const KesFlt ceiling = row == kRows - 1 ? most : (row + 1) * height + least;
    for (int i = 0; i < kColumns; ++i) plot += isAt(i, row * height + least, ceiling) ? '*' : ' ';
    plot += "|\n";
  }
  plot += margin + '+';
  for (int i = 0; i < kColumns; ++i) {
    // The rows leave out their lower bound, so means equal to the minimum belong to no row and are
    // drawn on the axis instead of its ticks.
    plot += isAt(i, kLowest, least) ? '*' : i % 6 == 0 && i > 0 ? '+' : '-';
  }
  plot += Format("+ %1.2lf\n", least) + margin + '^' + std::string(kColumns, ' ') + "^\n";
  plot +=
      margin + Format("%d", burnin) + std::string(kColumns, ' ') + Format("%d\n\n", burnin + n - 1);
  KestrelPrint("\n");
  PrintMessage("Distance(%s):\n", title);
  KestrelPrint("\n%s", plot.c_str());
}

}  // namespace

void ComparedTrees::Add(const PolyTree& tree, int file) {
  // The entry is made before the nodes are visited, so the tree counts in NumSampled from here on.
  TreeBranches& branches = samples[file].emplace_back();
  for (const PolyNode* node : tree.allDownPass) {
    // No branch of an unrooted tree splits off all taxa.
    if (node == tree.root && !tree.isRooted) continue;
    // The root of a rooted tree stands for the split with all taxa. It is counted, but its length
    // is set to 0 so that it adds nothing to tree lengths or distances.
    branches.push_back({table.Add(node->split, file), node == tree.root ? 0.0 : node->length});
  }
  // CalculateTreeToTreeDistance depends on this order.
  std::ranges::sort(branches, {}, &TreeBranch::split);
}

// Merges the two lists in one pass. For splits {0,1,3} and {0,2,3} it meets 0 in both, 1 only in
// the first, 2 only in the second and 3 in both, so rf is 2. A list that is unsorted or repeats a
// number would make shared splits count as unshared.
TreeDistances CalculateTreeToTreeDistance(const TreeBranches& tree1, const TreeBranches& tree2) {
  const KesFlt length1 = Length(tree1);
  const KesFlt length2 = Length(tree2);
  // Trees without length differ in nothing that scaled lengths could show.
  const KesFlt scale1 = length1 > 0.0 ? 1.0 / length1 : 0.0;
  const KesFlt scale2 = length2 > 0.0 ? 1.0 / length2 : 0.0;
  TreeDistances distances;
  // A branch that one tree lacks is given length 0 there, so its full length in the other tree
  // counts as the difference.
  const auto add = [&](bool isShared, KesFlt branch1, KesFlt branch2) {
    distances.rf += isShared ? 0.0 : 1.0;
    distances.rfBrlens += std::abs(branch1 - branch2);
    distances.rfScaled += std::abs(branch1 * scale1 - branch2 * scale2);
  };
  auto i = tree1.begin();
  auto j = tree2.begin();
  while (i != tree1.end() || j != tree2.end()) {
    // The end of a list is tested before its iterator is read. Once one list is used up, the rest
    // of the other is taken as unshared.
    if (j == tree2.end() || (i != tree1.end() && i->split < j->split)) {
      add(false, (i++)->length, 0.0);
    } else if (i == tree1.end() || j->split < i->split) {
      add(false, 0.0, (j++)->length);
    } else {
      add(true, (i++)->length, (j++)->length);
    }
  }
  return distances;
}

std::string PrintSplitPairs(const ComparedTrees& compared) {
  PrintExplanation(nullptr);
  for (const char* line : kExplanation) PrintExplanation(line);
  const int numTaxa = compared.trees.numTaxa();
  for (int i = 0; i < numTaxa; ++i) {
    PrintMessage("%4d -- %s\n", i + 1, compared.trees.taxaNames[i].c_str());
  }
  PrintExplanation(nullptr);

  const int numSampled = compared.NumSampled(0) + compared.NumSampled(1);
  const int countBlanks = std::max(Digits(numSampled) - 1, 1);
  PrintMessage(
      "List of taxon bipartitions found in tree files:                               \n\n");
  PrintMessage("  ID -- Partition%*c  No1%*c  No2%*c  Freq1   Freq2\n", std::max(numTaxa - 8, 1),
               ' ', countBlanks, ' ', countBlanks, ' ');
  // Seven trees in all give the minimum width of 3, and 1000 trees give 4, enough for a split
  // found in all of them.
  const int width = std::max(Digits(numSampled) + 1, 3);
  const std::vector<SplitCount>& splits = compared.table.Splits();
  std::string screen;
  std::string file;
  int id = 0;
  for (const int number : SortPartCtr(splits)) {
    const SplitCount& split = splits[number];
    // Counted before the test below, so the ID is the place in the full sorted list, whatever is
    // left out.
    ++id;
    // The limit applies to both files together. With a minimum of 0.1 and 7 trees a split seen
    // once stays, since 1 is not below 0.7, even if the other file lacks it.
    if (split.totCount < comptreeParams.minPartFreq * numSampled) continue;
    const KesFlt frequency1 = Frequency(compared, split, 0);
    const KesFlt frequency2 = Frequency(compared, split, 1);
    screen += settings.spacer;
    screen += Format("   %4d -- %s   %*d   %*d   %1.3lf   %1.3lf\n", id,
                     ShownSplit(compared, split).c_str(), width, split.count[0], width,
                     split.count[1], frequency1, frequency2);
    file += Format("%d\t%d\t%d\t%1.3lf\t%1.3lf\n", id, split.count[0], split.count[1], frequency1,
                   frequency2);
  }
  KestrelPrint("%s", screen.c_str());
  return file;
}

void PrintBivariatePlot(const ComparedTrees& compared) {
  constexpr int kColumns = 80;
  constexpr int kRows = 40;
  std::vector<std::string> grid(kRows, '|' + std::string(kColumns - 2, ' ') + '|');
  grid.front() = grid.back() = '+' + std::string(kColumns - 2, '-') + '+';
  for (const SplitCount& split : compared.table.Splits()) {
    // The second file gives the height and the first the column. Frequencies 0.75 and 1/3 give
    // column 59 and row 13. Splits that fall in the same cell share one mark, and a frequency of 0
    // overwrites the frame.
    const int row = Cell(Frequency(compared, split, 1), kRows);
    grid[row][Cell(Frequency(compared, split, 0), kColumns)] = '*';
  }
  PrintExplanation(nullptr);
  PrintExplanation("Bivariate plot of clade probabilities:");
  PrintExplanation(nullptr);
  PrintExplanation("This graph plots the probabilities of clades found in file 1 (the x-axis)");
  PrintExplanation("against the probabilities of the same clades found in file 2 (the y-axis).");
  PrintExplanation(nullptr);
  // Row 0 holds the lowest frequencies, so the grid is printed from its last row down.
  for (int row = kRows - 1; row >= 0; --row) {
    const char* const label = row == kRows - 1 ? " 1.00" : row == 0 ? " 0.00" : "";
    PrintMessage("%s%s\n", grid[row].c_str(), label);
  }
  PrintMessage("^%s^\n", std::string(kColumns - 2, ' ').c_str());
  KestrelPrint("%s  0.00%s1.00\n", settings.spacer, std::string(kColumns - 6, ' ').c_str());
}

std::string PrintTreeDistances(const ComparedTrees& compared) {
  const std::vector<TreeDistances> distances = DistancesOfPairs(compared);
  std::string file;
  for (std::size_t i = 0; i < distances.size(); ++i) {
    file += Format("%d\t%lf", static_cast<int>(i) + 1, distances[i].rf);
    // Without lengths in both files the row holds only the pair number and the first distance, and
    // the two plots for lengths are skipped below too.
    if (compared.trees.brlensDef) {
      file += Format("\t%lf\t%lf", distances[i].rfBrlens, distances[i].rfScaled);
    }
    file += '\n';
  }
  KestrelPrint("\n");
  PrintMessage("Rough plots of generation (x-axis) versus the measures of tree-   \n");
  PrintMessage("to-tree distances (y-axis).                                       \n");
  PlotDistances("Robinson-Foulds", distances, &TreeDistances::rf, compared.burnin);
  if (compared.trees.brlensDef) {
    PlotDistances("Robinson-Foulds with branch lengths", distances, &TreeDistances::rfBrlens,
                  compared.burnin);
    PlotDistances("Robinson-Foulds with scaled branch lengths", distances, &TreeDistances::rfScaled,
                  compared.burnin);
  }
  return file;
}

void PrintMeanDistances(const ComparedTrees& compared) {
  constexpr int kPairs = 1000;
  const auto& [first, second] = compared.samples;
  // Both indices are drawn below the smaller sample size, so surplus trees of the longer sample
  // are not used. Both samples need at least one tree.
  const int n = static_cast<int>(std::min(first.size(), second.size()));
  // The seed comes from the clock, so the means differ a little from one run to the next.
  Seed seed = ToSeed(std::time(nullptr));
  TreeDistances sum;
  for (int i = 0; i < kPairs; ++i) {
    const int tree1 = RandomIndex(n, seed);
    const int tree2 = RandomIndex(n, seed);
    const TreeDistances distances = CalculateTreeToTreeDistance(first[tree1], second[tree2]);
    sum.rf += distances.rf;
    sum.rfBrlens += distances.rfBrlens;
    sum.rfScaled += distances.rfScaled;
  }
  PrintMessage(
      "Mean tree-to-tree distances, based on %d trees randomly sampled from both files:\n\n",
      kPairs);
  // The factor is 1 / kPairs written out, so the two have to be changed together.
  PrintMessage("                              Mean(Robinson-Foulds) = %1.3lf\n", sum.rf * 0.001);
  if (compared.trees.brlensDef) {
    PrintMessage("          Mean(Robinson-Foulds with branch lengths) = %1.3lf\n",
                 sum.rfBrlens * 0.001);
    PrintMessage("   Mean(Robinson-Foulds with scaled branch lengths) = %1.3lf\n",
                 sum.rfScaled * 0.001);
  }
  KestrelPrint("\n");
}

}  // namespace kestrel
