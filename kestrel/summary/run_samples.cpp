/*
 * Reads the parameter files of one or more runs and plots their values over the generations.
 * ReadRunSamples has to succeed first: it finds the two column numbers that PlotLnL needs, which
 * are -1 until then. PlotLnL cuts the same rows out of both columns and leaves the choice of plot
 * to PlotRuns.
 */
#include "kestrel/summary/run_samples.hpp"

#include "kestrel/base/printing.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/text_plots.hpp"
#include "kestrel/summary/summary_options.hpp"

namespace kestrel {
namespace {

// Narrows the view of each run without copying values. The subspan isn't checked, so start +
// numRows must not exceed the number of rows.
RunValues Rows(const ParameterSamples& samples, int column, int start, int numRows) {
  RunValues runs = samples.Runs(column);
  for (std::span<const KesFlt>& run : runs) run = run.subspan(start, numRows);
  return runs;
}

}  // namespace

// After an ERROR `runs` may be partly filled and shouldn't be used.
Status ReadRunSamples(int numRuns, Burnin burnin, RunSamples& runs) {
  if (ReadParamSamples(ParameterFileNames(sumpParams.fileName, numRuns), burnin, runs.samples) !=
      NO_ERROR) {
    return ERROR;
  }
  if (FindHeader("Gen", runs.samples.headers, runs.generation) != NO_ERROR) {
    return Refuse("Could not find the 'Gen' column\n");
  }
  if (FindHeader("LnL", runs.samples.headers, runs.lnL) != NO_ERROR) {
    return Refuse("Could not find the 'LnL' column\n");
  }
  return NO_ERROR;
}

void PrintSummarizedFiles(int numRuns) {
  const char* const name = sumpParams.fileName.c_str();
  if (numRuns == 1) {
    PrintMessage("Summarizing parameters in file %s.p\n", name);
  } else if (numRuns == 2) {
    PrintMessage("Summarizing parameters in files %s.run1.p and %s.run2.p\n", name, name);
  } else {
    PrintMessage("Summarizing parameters in %d files (%s.run1.p,\n", numRuns, name);
    PrintMessage("   %s.run2.p, etc)\n", name);
  }
}

// Both lists need the same runs in the same order. A single run is plotted without a title,
// whatever `allRuns` says.
void PlotRuns(const RunValues& x, const RunValues& y, bool allRuns) {
  if (x.size() == 1) {
    PrintPlot(x[0], y[0]);
  } else if (allRuns) {
    for (std::size_t run = 0; run < x.size(); ++run) {
      KestrelPrint("\n");
      PrintMessage("Samples from run %d:\n", static_cast<int>(run) + 1);
      PrintPlot(x[run], y[run]);
    }
  } else {
    PrintOverlayPlot(x, y);
  }
}

void PlotLnL(const RunSamples& runs, bool allRuns, int start, int numRows) {
  PlotRuns(Rows(runs.samples, runs.generation, start, numRows),
           Rows(runs.samples, runs.lnL, start, numRows), allRuns);
}

}  // namespace kestrel
