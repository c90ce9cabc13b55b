/*
 * Prints one table of chain swaps for each run, then a legend and the heats of the chains. Each
 * table comes straight from the run's swap matrix, which holds attempts in one triangle and
 * accepted swaps in the other; only the accepted ones are turned into shares. The heats are read
 * from the chain settings and are printed once, since they hold for all runs.
 */
#include "kestrel/mcmc/swap_report.hpp"

#include <algorithm>
#include <string>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/likelihood/site_weights.hpp"
#include "kestrel/mcmc/heat_swaps.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;

// Attempts stand below the diagonal, the accepted share above it.
std::string Cell(const IntegerMatrix& info, int row, int column) {
  if (row == column) return "";
  if (row > column) return std::to_string(info[row][column]);
  // The attempts for a pair stand in the mirrored cell. With 40 in [1][0] and 12 in [0][1], row 0
  // shows 0.30 in column 1. A pair that was never tried gets NA instead of a division by zero.
  const int attempts = info[column][row];
  return attempts == 0 ? "NA " : Format("%1.2f", static_cast<KesFlt>(info[row][column]) / attempts);
}

void PrintTable(const IntegerMatrix& info) {
  const int numChains = chainParams.numChains;
  const int most = std::ranges::max(info.Elements());
  // At least 4 characters, enough for a share such as 0.30, and one more as a gap. A largest count
  // of 12345 gives 6.
  const int width = std::max(4, static_cast<int>(std::to_string(most).size())) + 1;
  std::string header = "       ";
  for (int i = 0; i < numChains; ++i) header += Format("%*d ", width, i + 1);
  PrintMessage("%s\n", header.c_str());
  // Each cell takes its width and a blank. The two dashes lie under the bar of the row labels,
  // which are 7 characters wide like the start of the header.
  PrintMessage("     --%s\n", std::string(numChains * (width + 1), '-').c_str());
  for (int i = 0; i < numChains; ++i) {
    std::string line = Format("%4d | ", i + 1);
    for (int j = 0; j < numChains; ++j) line += Format("%*s ", width, Cell(info, i, j).c_str());
    PrintMessage("%s\n", line.c_str());
  }
}

void PrintHeats() {
  const auto& [down, up, increment] = chainParams.weightScheme;
  const bool isReweighted = IsReweighted();
  KestrelPrint("\n");
  PrintMessage("Chain information:\n\n");
  PrintMessage("  ID -- Heat %s\n", isReweighted ? "% Dn % Up" : "");
  PrintMessage(" -----------%s\n", isReweighted ? "----------" : "");
  for (int i = 0; i < chainParams.numChains; ++i) {
    std::string text = Format("%4d -- %1.2f ", i + 1, Temperature(i));
    if (isReweighted) {
      // The cold chain is not reweighted, whatever the scheme says. For the others the percentages
      // lose their fractions.
      text += i == 0 ? "  0%   0% (cold chain)"
                     : Format("%3d%% %3d%% ", static_cast<int>(down), static_cast<int>(up));
    } else if (i == 0) {
      text += " (cold chain)";
    }
    PrintMessage("%s\n", text.c_str());
  }
  // The formula doesn't apply to temperatures given by the user. Since ID starts at 1, the cold
  // chain has heat 1; with T = 0.1 the third chain has 1 / 1.2 = 0.83.
  if (!chainParams.userDefinedTemps) {
    KestrelPrint("\n");
    PrintMessage("Heat = 1 / (1 + T * (ID - 1))\n");
    PrintMessage("   (where T = %1.2f is the temperature and ID is the chain number)\n",
                 chainParams.chainTemp);
  }
  if (isReweighted) PrintMessage("Reweighting increment = %1.2f\n", increment);
  KestrelPrint("\n");
}

}  // namespace

void PrintSwapInfo(const ActiveRun& run) {
  if (chainParams.numChains == 1) return;
  for (int i = 0; i < chainParams.numRuns; ++i) {
    KestrelPrint("\n");
    const std::string which = chainParams.numRuns > 1 ? Format(" for run %d", i + 1) : "";
    PrintMessage("Chain swap information%s:\n\n", which.c_str());
    PrintTable(run.swapInfo[i]);
  }
  KestrelPrint("\n");
  PrintMessage("Upper diagonal: Proportion of successful state exchanges between chains\n");
  PrintMessage("Lower diagonal: Number of attempted state exchanges between chains\n");
  PrintHeats();
}

}  // namespace kestrel
