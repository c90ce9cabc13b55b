/*
 * Turns split counts and node values into the printed key, frequency table and value table, and
 * the files that go with them. ListSplits picks and orders the splits; the place in that list is
 * the ID in all tables: 0 for all taxa, then one per taxon, then the informative ones. SplitTables
 * builds each table twice, aligned for the screen and with tabs for the file, and gathers
 * convergence figures on the way. So Frequencies must run before Values, and both before
 * PrintConvergence. PrintBrlensToFile writes the raw branch lengths of the same list.
 */
#include "kestrel/summary/split_statistics.hpp"

#include <algorithm>
#include <cmath>

#include "common/format.hpp"
#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/output_files.hpp"

namespace kestrel {
namespace {

using common::Format;

// Characters of a pattern per block; with a two-digit ID and ' -- ' a row takes 77. 100 taxa make
// two blocks, characters 0 to 70 and 71 to 99.
constexpr int kKeyColumns = 71;

int Digits(std::size_t number) { return static_cast<int>(std::to_string(number).size()); }

// Every tree has the split of all taxa and those of single taxa, so they are among the first.
void PutTerminalsFirst(const std::vector<SplitCount>& splits, int numTaxa, std::span<int> order) {
  // The list must not be empty. Terminals are looked for only among splits with this total, which
  // relies on SortPartCtr having put the largest totals first.
  const int most = splits[order[0]].totCount;
  const auto bring = [&](std::size_t place, const auto& isWanted) {
    for (std::size_t i = place; i < order.size() && splits[order[i]].totCount == most; ++i) {
      if (!isWanted(splits[order[i]].partition)) continue;
      // Both have the same total, so the swap keeps the list sorted by it.
      std::swap(order[place], order[i]);
      return;
    }
  };
  bring(0, [&](const BitSet& split) { return NumBits(split) == numTaxa; });
  for (int taxon = 0; taxon < numTaxa; ++taxon) {
    bring(taxon + 1,
          [&](const BitSet& split) { return IsBitSet(taxon, split) && NumBits(split) == 1; });
  }
}

// How much the runs differ, over all rows of the tables.
struct Convergence {
  KesFlt sumStdDev = 0.0;
  KesFlt maxStdDev = 0.0;
  bool notInAllRuns = NO;  // some split is missing from some run
  KesFlt sumPSRF = 0.0;
  int numPSRF = 0;
  // 10.0 marks that some value was above 10; the maximum is then shown as NA.
  KesFlt maxPSRF = 0.0;
};

// A table for the screen and one for the file.
struct Table {
  std::string shown;
  std::string filed;

  void Line(const std::string& text) { shown += settings.spacer + ("   " + text) + '\n'; }
  void Print(std::FILE* file) const {
    // The text goes through '%s' because it can contain percent signs itself, as in '95% HPD
    // Interval'.
    KestrelPrint("%s", shown.c_str());
    KestrelPrintf(file, "%s", filed.c_str());
  }
};

// Keeps references to the summary and the list, which must outlive it. Rows add to convergence_ as
// they are built, so building a table twice would count them twice.
class SplitTables {
 public:
  SplitTables(const TreeSummary& summary, const std::vector<int>& listed)
      : summary_(summary),
        listed_(listed),
        several_(summary.numRuns > 1),
        idWidth_(std::max(2, Digits(listed.size()))) {}

  Table Key() const;
  Table Frequencies(const std::string& outputName);
  Table Values(const std::string& outputName);
  void PrintConvergence() const;

 private:
  // As '*' and '.', the latter for the outgroup's side.
  std::string Pattern(int split) const;
  void AddFrequency(int id, int countWidth, Table& table);
  std::string NameOf(const NodeValues& kind) const;
  void AddValueHeading(int width, Table& table) const;
  void AddValue(int split, const NodeValues& kind, Table& table);

  const TreeSummary& summary_;
  const std::vector<int>& listed_;
  bool several_;
  int idWidth_;
  Convergence convergence_;
};

std::string SplitTables::Pattern(int split) const {
  const BitSet& partition = summary_.Splits()[split].partition;
  const SampledTrees& trees = summary_.trees;
  // Either side describes the same split of an unrooted tree, so the marks are turned if needed to
  // give the outgroup '.'. With 5 taxa and outgroup 0, {0, 1} and {2, 3, 4} both give '..***'. In
  // rooted trees the split is a clade and stays as it is.
  const bool isTurned = !trees.isRooted && IsBitSet(trees.localOutGroup, partition);
  std::string pattern;
  for (int i = 0; i < trees.numTaxa(); ++i) {
    pattern += IsBitSet(i, partition) != isTurned ? '*' : '.';
  }
  return pattern;
}

Table SplitTables::Key() const {
  const int numTaxa = summary_.trees.numTaxa();
  const std::string rule(std::min(80, numTaxa + idWidth_ + 4), '-');
  Table table;
  table.filed = "ID\tPartition\n";
  for (int from = 0; from < numTaxa; from += kKeyColumns) {
    table.Line(Format("%*s -- Partition%s", idWidth_, "ID", from == 0 ? "" : " (continued)"));
    table.Line(rule);
    for (int id = 0; id < std::ssize(listed_); ++id) {
      // Row 0 has values only as heights and ages, so without a clock the key leaves it out.
      if (id == 0 && !summary_.trees.isClock) continue;  // all taxa
      const std::string pattern = Pattern(listed_[id]);
      table.Line(Format("%*d -- ", idWidth_, id) + pattern.substr(from, kKeyColumns));
      if (from == 0) table.filed += Format("%d\t", id) + pattern + '\n';
    }
    if (sumtParams.table) {
      table.Line(rule);
      table.shown += '\n';
    }
  }
  return table;
}

void SplitTables::AddFrequency(int id, int countWidth, Table& table) {
  const int split = listed_[id];
  const SplitCount& counts = summary_.Splits()[split];
  const KesFlt frequency = summary_.Frequency(split);
  std::string row =
      Format("%*d  %*d    %1.6lf", idWidth_, id, countWidth, counts.totCount, frequency);
  table.filed += Format("%d\t%d\t", id, counts.totCount) + KsPrintNum(frequency);
  if (several_) {
    std::vector<KesFlt> ofRuns;
    for (int run = 0; run < summary_.numRuns; ++run) {
      ofRuns.push_back(summary_.Frequency(split, run));
    }
    KesFlt mean = 0.0;
    KesFlt variance = 0.0;
    MeanVariance(ofRuns, mean, variance);
    const KesFlt stdDev = std::sqrt(variance);
    const auto [least, most] = std::ranges::minmax(ofRuns);
    // Runs that have the split at all: counts 40, 0 and 35 give 2 of 3, and the row is marked with
    // '*'.
    const int numRuns = summary_.numRuns - static_cast<int>(std::ranges::count(counts.count, 0));
    row += Format("    %1.6lf    %1.6lf    %1.6lf  %3d", stdDev, least, most, numRuns);
    for (const KesFlt value : {stdDev, least, most}) table.filed += '\t' + KsPrintNum(value);
    table.filed += Format("\t%d", numRuns);
    if (numRuns < summary_.numRuns) {
      row += " *";
      convergence_.notInAllRuns = YES;
    }
    convergence_.sumStdDev += stdDev;
    convergence_.maxStdDev = std::max(convergence_.maxStdDev, stdDev);
  }
  table.Line(row);
  table.filed += '\n';
}

Table SplitTables::Frequencies(const std::string& outputName) {
  // At least as wide as '#obs'; the heading adds blanks for what goes beyond its 4 letters.
  const int countWidth = std::max(4, Digits(summary_.numTreesSampled()));
  Table table;
  table.Line(std::string("Summary statistics for informative taxon bipartitions") +
             (summary_.trees.isRooted ? " (clades)" : ""));
  table.Line("   (saved to file \"" + outputName + ".tstat\"):\n");
  table.Line(Format("%*s   #obs%*s    Probab.", idWidth_, "ID", countWidth - 4, "") +
             (several_ ? "     Sd(s)+      Min(s)      Max(s)   Nruns " : ""));
  const std::string rule(idWidth_ + countWidth + (several_ ? 58 : 14), '-');
  table.Line(rule);
  table.filed = "ID\t#obs\tProbability(=s)";
  table.filed += several_ ? "\tStddev(s)\tMin(s)\tMax(s)\tNruns\n" : "\n";
  // Rows 0 to numTaxa are in every tree, so they would only lower the average deviation.
  // PrintConvergence divides by the number of rows that are left.
  for (int id = summary_.trees.numTaxa() + 1; id < std::ssize(listed_); ++id) {
    AddFrequency(id, countWidth, table);
  }
  table.Line(rule);
  if (several_) {
    table.Line("+ Convergence diagnostic (standard deviation of split frequencies)");
    table.Line("  should approach 0.0 as runs converge.\n");
  }
  if (convergence_.notInAllRuns) {
    table.Line("* The partition was not found in all runs so the values are unreliable");
  }
  return table;
}

std::string SplitTables::NameOf(const NodeValues& kind) const {
  const SampledTrees& trees = summary_.trees;
  // Drops the first four characters: 'tree{2}' leaves '{2}', for 'length{2}'. A shorter name gives
  // an empty suffix, where substr with a plain 4 would throw.
  const std::string suffix =
      summary_.paramName.substr(std::min<std::size_t>(4, summary_.paramName.size()));
  switch (kind.value) {
    case NodeValue::kLength:
      return "length" + suffix;
    case NodeValue::kHeight:
      return "height" + suffix;
    case NodeValue::kAge:
      return "age" + suffix;
    case NodeValue::kEffectiveLength:
      return trees.bSetName[kind.set] + "_length";
    case NodeValue::kRate:
      return trees.bSetName[kind.set] + "_rate";
    case NodeValue::kEvents:
      return trees.eSetName[kind.set] + "_nEvents";
    case NodeValue::kPopSize:
      return trees.popSizeSetName;
  }
  return "";
}

// The width must be at least 9, the length of 'Parameter', or the number of blanks would wrap
// round to a huge one; Values sees to that.
void SplitTables::AddValueHeading(int width, Table& table) const {
  const std::string blanks(width, ' ');
  table.shown += '\n';
  table.Line(blanks + (sumtParams.HPD ? "                              95% HPD Interval"
                                      : "                             95% Cred. Interval"));
  table.Line(blanks + "                            --------------------");
  table.Line("Parameter" + std::string(width - 9, ' ') +
             "     Mean       Variance     Lower       Upper       Median" +
             (several_ ? "     PSRF+  Nruns" : ""));
  table.Line(std::string(width + (several_ ? 76 : 59), '-'));
  table.filed = "Parameter\tMean\tVariance\t";
  table.filed +=
      sumtParams.HPD ? "HPD_Lower\tHPD_Upper\tMedian" : "CredInt_Lower\tCredInt_Upper\tMedian";
  table.filed += several_ ? "\tPSRF\tNruns\n" : "\n";
}

// Adds the numbers to a row whose name Values has already written. That is why it doesn't use
// Line, which would put the margin in again.
void SplitTables::AddValue(int split, const NodeValues& kind, Table& table) {
  const SummaryStats stats = summary_.splits.Summary(split, kind);
  std::string row = Format("%10.6lf  %10.6lf  %10.6lf  %10.6lf  %10.6lf", stats.mean,
                           stats.variance, stats.lower, stats.upper, stats.median);
  for (const KesFlt value : {stats.mean, stats.variance, stats.lower, stats.upper, stats.median}) {
    table.filed += '\t' + KsPrintNum(value);
  }
  if (several_) {
    const std::vector<int>& counts = summary_.Splits()[split].count;
    const int numRuns = summary_.numRuns - static_cast<int>(std::ranges::count(counts, 0));
    // Written as a negation so that NaN, for which >= is false, lands here along with negative
    // values.
    if (!(stats.PSRF >= 0.0) || stats.PSRF > 10.0) {
      // A PSRF of 12 is shown as '>10.0' but filed as NA; neither sort enters the average.
      row += Format(stats.PSRF > 10.0 ? "    >10.0  %3d" : "     NA    %3d", numRuns);
      table.filed += Format("\tNA\t%d", numRuns);
      if (stats.PSRF > 10.0) convergence_.maxPSRF = 10.0;
    } else {
      row += Format("  %7.3lf  %3d", stats.PSRF, numRuns);
      table.filed += '\t' + KsPrintNum(stats.PSRF) + Format("\t%d", numRuns);
      convergence_.sumPSRF += stats.PSRF;
      ++convergence_.numPSRF;
      convergence_.maxPSRF = std::max(convergence_.maxPSRF, stats.PSRF);
    }
    if (numRuns < summary_.numRuns) row += " *";
  }
  table.shown += row + '\n';
  table.filed += '\n';
}

Table SplitTables::Values(const std::string& outputName) {
  std::size_t width = 0;
  for (const NodeValues& kind : summary_.splits.Kinds()) {
    width = std::max(width, NameOf(kind).size());
  }
  // Room for the brackets and the largest ID: 'height' with 120 splits needs 6 + 3 + 2 = 11, just
  // what 'height[119]' takes.
  width = std::max<std::size_t>(9, width + Digits(listed_.size()) + 2);
  Table table;
  table.shown += '\n';
  table.Line("Summary statistics for branch and node parameters");
  table.Line("   (saved to file \"" + outputName + ".vstat\"):");
  AddValueHeading(static_cast<int>(width), table);
  for (const NodeValues& kind : summary_.splits.Kinds()) {
    // The root has a height and an age, so these kinds begin with the split of all taxa; the other
    // kinds begin with the single taxa.
    const bool isOfNode = kind.value == NodeValue::kHeight || kind.value == NodeValue::kAge;
    for (int id = isOfNode ? 0 : 1; id < std::ssize(listed_); ++id) {
      const std::string name = NameOf(kind) + Format("[%d]", id);
      table.shown += settings.spacer + Format("   %-*s  ", static_cast<int>(width), name.c_str());
      table.filed += name;
      AddValue(listed_[id], kind, table);
    }
  }
  table.Line(std::string(width + (several_ ? 76 : 59), '-'));
  if (several_) {
    table.Line("+ Convergence diagnostic (PSRF = Potential Scale Reduction Factor; Gelman");
    table.Line("  and Rubin, 1992) should approach 1.0 as runs converge. NA is reported when");
    table.Line("  deviation of parameter values within all runs is 0 or when a parameter");
    table.Line("  value (a branch length, for instance) is not sampled in all runs.");
  }
  if (convergence_.notInAllRuns) {
    table.Line("* The partition was not found in all runs so the values are unreliable.");
  }
  table.shown += "\n\n";
  return table;
}

void SplitTables::PrintConvergence() const {
  if (several_ && sumtParams.summary) {
    // The rows that Frequencies summed up: 12 listed splits of 5 taxa leave 12 - 5 - 1 = 6. With
    // terminals alone this is 0, and the divisor below becomes 1.
    const int numInformative = static_cast<int>(listed_.size()) - summary_.trees.numTaxa() - 1;
    PrintMessage(
        "Summary statistics for partitions with frequency >= %1.2lf in at least one run:\n",
        sumtParams.minPartFreq);
    PrintMessage("    Average standard deviation of split frequencies = %1.6lf\n",
                 convergence_.sumStdDev / std::max(1, numInformative));
    PrintMessage("    Maximum standard deviation of split frequencies = %1.6lf\n",
                 convergence_.maxStdDev);
    if (summary_.trees.brlensDef) {
      const auto shown = [](bool isKnown, KesFlt value) {
        return isKnown ? Format("%1.3lf", value) : "NA";
      };
      const int count = convergence_.numPSRF;
      PrintMessage("    Average PSRF for parameter values ( excluding NA and >10.0 ) = %s\n",
                   shown(count > 0, convergence_.sumPSRF / std::max(1, count)).c_str());
      const KesFlt most = convergence_.maxPSRF;
      // Also NA if some PSRF was above 10, since AddValue has then set maxPSRF to exactly 10.0.
      PrintMessage("    Maximum PSRF for parameter values = %s\n",
                   shown(count > 0 && most != 10.0, most).c_str());
    }
  }
  KestrelPrint("\n");
}

}  // namespace

std::vector<int> ListSplits(const TreeSummary& summary) {
  const std::vector<SplitCount>& splits = summary.Splits();
  std::vector<int> order = PartCtrUppass(splits);
  // What all trees have is always listed.
  const KesFlt fewest = summary.numSampled * std::min(1.0, sumtParams.minPartFreq);
  std::size_t numListed = order.size();
  for (std::size_t i = 0; i < numListed;) {
    if (std::ranges::max(splits[order[i]].count) >= fewest) {
      ++i;
    } else {
      // The split fetched from the end hasn't been tested yet, so i stays.
      std::swap(order[i], order[--numListed]);
    }
  }
  order.resize(numListed);
  // The swaps above have disturbed the order, so sorting comes after the cut.
  SortPartCtr(order, splits);
  PutTerminalsFirst(splits, summary.trees.numTaxa(), order);
  return order;
}

void PrintSplitStatistics(const TreeSummary& summary, const std::vector<int>& listed, int treeNo,
                          const SumtFiles& files) {
  const std::string outputName = SumtOutputName(treeNo);
  SplitTables tables(summary, listed);
  if (sumtParams.table) {
    KestrelPrint("\n");
    PrintMessage("Key to taxon bipartitions (saved to file \"%s.parts\"):\n\n", outputName.c_str());
  }
  // The key goes out even if neither tables nor summary is asked for.
  tables.Key().Print(files.fpParts.get());
  if (!sumtParams.table && !sumtParams.summary) return;
  // Both are built even when only the summary is printed, since building them fills the
  // convergence figures. Their order matters: Values needs to know whether a split was missing
  // from a run.
  const Table frequencies = tables.Frequencies(outputName);
  const Table values = tables.Values(outputName);
  if (sumtParams.table) {
    frequencies.Print(files.fpTstat.get());
    values.Print(files.fpVstat.get());
  }
  tables.PrintConvergence();
}

// Writes one column per split, with the lengths of the runs one after another. The trees must have
// branch lengths, or kLength is no kind that Values can find.
Status PrintBrlensToFile(const TreeSummary& summary, const std::vector<int>& listed, int treeNo) {
  const std::string name = SumtOutputName(treeNo) + ".brlens";
  File file = OpenNewKSPrintFile(name);
  if (file == nullptr) return ERROR;
  std::vector<std::vector<KesFlt>> columns;
  std::string text;
  std::size_t numRows = 0;
  for (int id = 1; id < std::ssize(listed); ++id) {
    // Relies on frequencies falling along the list, so that the first one too small ends it.
    if (summary.Frequency(listed[id]) < sumtParams.brlensFreqDisplay) break;
    std::vector<KesFlt>& column = columns.emplace_back();
    for (const std::span<const KesFlt> run :
         summary.splits.Values(listed[id], {NodeValue::kLength})) {
      column.insert(column.end(), run.begin(), run.end());
    }
    numRows = std::max(numRows, column.size());
    text += Format("%sv[%d]", id > 1 ? "\t" : "", id);
  }
  text += '\n';
  for (std::size_t row = 0; row < numRows; ++row) {
    for (std::size_t i = 0; i < columns.size(); ++i) {
      if (i > 0) text += '\t';
      // Splits found in fewer trees have shorter columns; their cells stay empty but keep the tab,
      // so that the others stay aligned.
      if (row < columns[i].size()) text += KsPrintNum(columns[i][row]);
    }
    text += '\n';
  }
  KestrelPrintf(file.get(), "%s", text.c_str());
  return CloseSumtFile(file, name);
}

}  // namespace kestrel
