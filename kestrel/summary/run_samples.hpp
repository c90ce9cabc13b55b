#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/samples/parameter_files.hpp"

namespace kestrel {

// The samples of all runs with the two columns that every summary needs.
struct RunSamples {
  ParameterSamples samples;
  int generation = -1;  // column of "Gen"
  int lnL = -1;         // column of "LnL"
};
// Reads the files of sump. ERROR after a message.
Status ReadRunSamples(int numRuns, Burnin burnin, RunSamples& runs);

// "Summarizing parameters in files ...".
void PrintSummarizedFiles(int numRuns);

// The log likelihoods against the generation, from row `start` on: a plot for each run, or all runs
// in one.
void PlotLnL(const RunSamples& runs, bool allRuns, int start, int numRows);
// A plot for each run, or all runs in one, of any values.
void PlotRuns(const RunValues& x, const RunValues& y, bool allRuns);

}  // namespace kestrel
