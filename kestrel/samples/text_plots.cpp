/*
 * Draws samples as plots of characters, 60 columns by 15 rows. Samples fall into columns by their
 * x value, the y values of a column are averaged, and the mean decides the row of its mark; a
 * column without samples stays blank. PrintPlot draws one series, PrintOverlayPlot several runs on
 * common axes. Both build the whole plot as one string before they print it, and go through the
 * rows from the highest number down, as row 0 is the lowest.
 */
#include "kestrel/samples/text_plots.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <string>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;

constexpr int kColumns = 60;
constexpr int kRows = 15;

struct Range {
  // An empty range is the wrong way round, so the first value becomes both bounds.
  KesFlt least = std::numeric_limits<KesFlt>::infinity();
  KesFlt most = -std::numeric_limits<KesFlt>::infinity();

  void Widen(KesFlt value) {
    least = std::min(least, value);
    most = std::max(most, value);
  }
  // In which of `steps` equal steps the value lies.
  int Step(KesFlt value, int steps) const {
    // Equal bounds, or none yet, would mean a division by zero below.
    if (!(most > least)) return 0;
    const KesFlt step = (value - least) * steps * (1.0 / (most - least));
    // The greatest value would fall behind the last step. With bounds 0 and 120 and 60 steps, 61
    // gives 30.5 and so step 30, while 120 gives 60 and is put into step 59.
    return std::clamp(static_cast<int>(step), 0, steps - 1);
  }
};

Range RangeOf(const RunValues& runs) {
  Range range;
  for (const std::span<const KesFlt> run : runs) {
    for (const KesFlt value : run) range.Widen(value);
  }
  return range;
}

// Mean of the samples in each column of a plot.
struct ColumnMeans {
  std::array<int, kColumns> count{};
  std::array<KesFlt, kColumns> mean{};
};

// There must be a y for each x. Until the second loop `mean` holds sums. A column without samples
// keeps a mean of 0, which is no real value: callers have to look at the count first.
ColumnMeans MeansOf(std::span<const KesFlt> x, std::span<const KesFlt> y, const Range& xRange) {
  ColumnMeans means;
  for (std::size_t i = 0; i < x.size(); ++i) {
    const int column = xRange.Step(x[i], kColumns);
    ++means.count[column];
    means.mean[column] += y[i];
  }
  for (int i = 0; i < kColumns; ++i) {
    if (means.count[i] > 0) means.mean[i] /= means.count[i];
  }
  return means;
}

std::string Axis() {
  std::string axis(kColumns, '-');
  // A tick at every sixth column, from 6 to 54; the corners are added by the callers.
  for (int i = 6; i < kColumns; i += 6) axis[i] = '+';
  return axis;
}

// A negative count would turn into a huge size, so it becomes 0. This happens when a label is
// wider than its place.
std::string Blanks(int count) { return std::string(std::max(count, 0), ' '); }

// Digits beyond the first that a generation takes in print.
int FurtherDigits(KesFlt value) { return static_cast<int>(std::log10(value)); }

}  // namespace

void PrintPlot(std::span<const KesFlt> x, std::span<const KesFlt> y) {
  const Range xRange = RangeOf({x});
  const ColumnMeans columns = MeansOf(x, y, xRange);
  Range yRange;
  yRange.Widen(columns.mean[0]);
  for (int i = 0; i < kColumns; ++i) {
    // Means of empty columns are 0 and would stretch the axis, far from log likelihoods such as
    // -5000.
    if (columns.count[i] > 0) yRange.Widen(columns.mean[i]);
  }
  const KesFlt height = (yRange.most - yRange.least) * (1.0 / kRows);

  std::string plot = "\n   +" + std::string(kColumns, '-') + Format("+ %1.3lf\n", yRange.most);
  for (int row = kRows - 1; row >= 0; --row) {
    // A row takes means above its floor and up to its ceiling. With means from 0 to 15 each row is
    // 1 high, and a mean of 3 belongs to row 2. The least mean lies above no floor, so row 0 takes
    // it separately; this also gives a flat line its row when all means are equal.
    const KesFlt floor = row * height + yRange.least;
    const KesFlt ceiling = (row + 1) * height + yRange.least;
    plot += "   |";
    for (int i = 0; i < kColumns; ++i) {
      const KesFlt mean = columns.mean[i];
      // The highest mean stays in the top row, whatever the last digit of its bound.
      const bool isInRow = (mean > floor && (mean <= ceiling || row == kRows - 1)) ||
                           (row == 0 && mean <= yRange.least);
      plot += columns.count[i] > 0 && isInRow ? '*' : ' ';
    }
    plot += "|\n";
  }
  plot += "   +" + Axis() + Format("+ %1.3lf\n", yRange.least);
  plot += "   ^" + Blanks(kColumns) + "^\n";
  // Label and blanks fill 60 characters together, so the right label starts at the same place:
  // 1000 takes 4 and leaves 60 - 1 - 3 = 56 blanks.
  const int digits = xRange.least > 0.0 ? FurtherDigits(xRange.least) : 0;
  plot += Format("   %1.0lf", xRange.least) + Blanks(kColumns - 1 - digits);
  plot += Format("%1.0lf\n\n", xRange.most);
  KestrelPrint("%s", plot.c_str());
}

void PrintOverlayPlot(const RunValues& x, const RunValues& y) {
  // The bounds cover all runs, so a column stands for the same generations in each of them. `x`
  // and `y` must have the same runs in the same order.
  const Range xRange = RangeOf(x);
  std::vector<ColumnMeans> runs;
  Range yRange;
  for (std::size_t run = 0; run < x.size(); ++run) {
    runs.push_back(MeansOf(x[run], y[run], xRange));
    for (int i = 0; i < kColumns; ++i) {
      if (runs[run].count[i] > 0) yRange.Widen(runs[run].mean[i]);
    }
  }
  std::vector<std::string> grid(kRows, std::string(kColumns, ' '));
  for (std::size_t run = 0; run < runs.size(); ++run) {
    for (int i = 0; i < kColumns; ++i) {
      if (runs[run].count[i] == 0) continue;
      // Unlike in PrintPlot, a mean on the border of two rows goes to the upper one, since Step
      // rounds down.
      char& cell = grid[yRange.Step(runs[run].mean[i], kRows)][i];
      const char mark = run < 9 ? static_cast<char>('1' + run) : 'x';
      // A run has one mean in a column and so marks a cell once at most. A cell that is taken
      // therefore means another run, and gets the star for several.
      cell = cell == ' ' ? mark : '*';
    }
  }

  const std::string margin = settings.spacer + std::string("   ");
  std::string plot = "\n" + margin;
  if (x.size() == 2) {
    plot += "Overlay plot for both runs:\n" + margin;
  } else {
    plot += Format("Overlay plot for all %d runs:\n", static_cast<int>(x.size())) + margin;
  }
  if (x.size() > 9) {
    plot +=
        "(1 = Run number 1; 2 = Run number 2 etc.; x = Run number 10 or above; * = Several runs)\n";
  } else if (x.size() < 3) {
    plot += "(1 = Run number 1; 2 = Run number 2; * = Both runs)\n";
  } else {
    plot += "(1 = Run number 1; 2 = Run number 2 etc.; * = Several runs)\n";
  }
  plot += "\n" + margin + "+" + std::string(kColumns, '-') + Format("+ %1.2lf\n", yRange.most);
  for (int row = kRows - 1; row >= 0; --row) plot += margin + "|" + grid[row] + "|\n";
  plot += margin + "+" + Axis() + Format("+ %1.2lf\n", yRange.least);
  plot += margin + "^" + Blanks(kColumns) + "^\n";
  // The whole part decides the case, so that the logarithm never gets zero or a negative number. A
  // minus sign takes one more place: 1000 counts as 3 and is followed by 57 blanks, -1000 counts
  // as 4 and is followed by 56.
  const int whole = static_cast<int>(xRange.least);
  const int digits = whole > 0   ? FurtherDigits(xRange.least)
                     : whole < 0 ? FurtherDigits(-xRange.least) + 1
                                 : 1;
  plot += margin + Format("%1.0lf", xRange.least) + Blanks(kColumns - digits);
  plot += Format("%1.0lf\n\n", xRange.most);
  KestrelPrint("%s", plot.c_str());
}

// The advice depends on the number of runs: with a single one it suggests running several, with
// more it points to the convergence diagnostics.
void PrintPlotHeader() {
  static constexpr auto kSeveralRuns = std::to_array<const char*>({
      "Below are rough plots of the generation (x-axis) versus the log   ",
      "probability of observing the data (y-axis). You can use these     ",
      "graphs to determine what the burn in for your analysis should be. ",
      "When the log probability starts to plateau you may be at station- ",
      "arity. Sample trees and parameters after the log probability      ",
      "plateaus. Of course, this is not a guarantee that you are at sta- ",
      "tionarity. Also examine the convergence diagnostics provided by   ",
      "the 'sump' and 'sumt' commands for all the parameters in your     ",
      "model. Remember that the burn in is the number of samples to dis- ",
      "card. There are a total of ngen / samplefreq samples taken during ",
      "a MCMC analysis.                                                  ",
  });
  static constexpr auto kOneRun = std::to_array<const char*>({
      "Below is a rough plot of the generation (x-axis) versus the log   ",
      "probability of observing the data (y-axis). You can use this      ",
      "graph to determine what the burn in for your analysis should be.  ",
      "When the log probability starts to plateau you may be at station- ",
      "arity. Sample trees and parameters after the log probability      ",
      "plateaus. Of course, this is not a guarantee that you are at sta- ",
      "tionarity. When possible, run multiple analyses starting from dif-",
      "ferent random trees; if the inferences you make for independent   ",
      "analyses are the same, this is reasonable evidence that the chains",
      "have converged. You can use Kestrel to run several independent    ",
      "analyses simultaneously. During such a run, Kestrel will monitor  ",
      "the convergence of topologies. After the run has been completed,  ",
      "the 'sumt' and 'sump' functions will provide additional conver-   ",
      "gence diagnostics for all the parameters in your model. Remember  ",
      "that the burn in is the number of samples to discard. There are   ",
      "a total of ngen / samplefreq samples taken during a MCMC analysis.",
  });
  KestrelPrint("\n");
  const bool several = sumpParams.numRuns > 1;
  // The two texts differ in their number of lines and so in type. Spans give both sides of the
  // choice the same type.
  const std::span<const char* const> lines =
      several ? std::span<const char* const>(kSeveralRuns) : std::span<const char* const>(kOneRun);
  for (const char* line : lines) PrintMessage("%s\n", line);
}

}  // namespace kestrel
