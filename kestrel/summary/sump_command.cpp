/*
 * Summarizes the parameter samples of one or more runs. DoSumpParm fills sumpParams option by
 * option; DoSump then checks where the samples come from, reads them without their burn-in, plots
 * the log likelihoods and prints marginal likelihoods and parameter tables. The tables can appear
 * for each run and then for all runs together, both through PrintTables, which gets the range of
 * runs to cover. The first step that fails ends the command with ERROR.
 */
#include "kestrel/summary/sump_command.hpp"

#include <array>

#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/samples/text_plots.hpp"
#include "kestrel/summary/parameter_tables.hpp"
#include "kestrel/summary/run_samples.hpp"
#include "kestrel/summary/sample_origin.hpp"
#include "kestrel/summary/summary_options.hpp"

namespace kestrel {
namespace {

// Filename, Nruns, Allruns and the burn-in options have their code in the shared summary options.
// Nruns is bound here to sump's own field.
constexpr auto kOptions = std::to_array<ValueOption>({
    {"Filename", kWholeWord, StoreSumpFileName},
    {"Outputname", kWholeWord,
     [](const std::string& text) {
       // Changes the output name alone, whereas Filename sets both names.
       if (CheckNameLength(text) != NO_ERROR) return ERROR;
       sumpParams.outputName = text;
       PrintMessage("Setting sump output file name to \"%s\"\n", text.c_str());
       return NO_ERROR;
     }},
    {"Minprob", kNumberValue,
     [](const std::string& text) {
       const std::optional<KesFlt> number = RealNumber(text);
       if (!number) return ERROR;
       // The test comes before the assignment, so a refused value leaves the former limit
       // standing. Exactly 0.50 is accepted.
       if (*number > 0.50) return Refuse("Minprob too high (it should be smaller than 0.50)\n");
       sumpParams.minProb = *number;
       PrintMessage("Setting minprob to %1.3f\n", *number);
       return NO_ERROR;
     }},
    {"Nruns", kNumberValue,
     [](const std::string& text) { return StoreNumRuns(sumpParams.numRuns, text, "sump"); }},
    {"Hpd", kWordValue,
     [](const std::string& text) {
       return StoreFlag(sumpParams.hpd, text,
                        {"Hpd", "Reporting 95 % region of Highest Posterior Density (HPD).",
                         "Reporting median interval containing 95 % of values."});
     }},
    {"Allruns", kWordValue,
     [](const std::string& text) { return StoreAllRuns(sumpParams.allRuns, text); }},
});

// The model table is left out when the parameter table fails.
Status PrintTables(const SummarizedRuns& runs) {
  if (PrintParamStats(sumpParams.outputName, runs) != NO_ERROR) return ERROR;
  return PrintModelStats(sumpParams.outputName, runs);
}

// DoSump calls this for several runs only, which is why the names in the message carry a run
// number.
Status SummarizeEachRun(const ParameterSamples& samples) {
  for (int run = 0; run < samples.numRuns; ++run) {
    KestrelPrint("\n");
    PrintMessage("Model parameter summaries for run sampled in file \"%s.run%d.p\":\n",
                 sumpParams.fileName.c_str(), run + 1);
    PrintMessage("   (Based on %d samples out of a total of %d samples from this analysis)\n\n",
                 samples.numRows, samples.numRows + samples.burnin);
    // The braces give the samples, the first run and the number of runs, here a single one. Runs
    // count from 0 inside and from 1 in file names.
    if (PrintTables({samples, run, 1}) != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

// Both numbers of samples are for one run: 75 rows kept and 25 of burn-in make 100 produced, and
// two runs then give a total of 150 used.
void PrintHeading(const ParameterSamples& samples) {
  const char* const name = sumpParams.fileName.c_str();
  const int numRows = samples.numRows;
  const int numRuns = samples.numRuns;
  const int numAll = numRows + samples.burnin;
  KestrelPrint("\n");
  if (numRuns == 1) {
    PrintMessage("Model parameter summaries for run sampled in file \"%s\":\n", name);
    PrintMessage("   Based on a total of %d samples out of a total of %d samples\n", numRows,
                 numAll);
    PrintMessage("      from this analysis.\n");
  } else {
    if (numRuns == 2) {
      PrintMessage("Model parameter summaries over the runs sampled in files\n");
      PrintMessage("   \"%s.run1.p\" and \"%s.run2.p\":\n", name, name);
    } else {
      PrintMessage("Model parameter summaries over all %d runs sampled in files\n", numRuns);
      PrintMessage("   \"%s.run1.p\", \"%s.run2.p\" etc:\n", name, name);
    }
    PrintMessage("   Summaries are based on a total of %d samples from %d runs.\n",
                 numRows * numRuns, numRuns);
    PrintMessage("   Each run produced %d samples of which %d samples were included.\n", numAll,
                 numRows);
  }
  PrintMessage("   Parameter summaries saved to file \"%s.pstat\".\n",
               sumpParams.outputName.c_str());
}

}  // namespace

Status DoSumpParm(std::string_view parmName, const std::string& tkn) {
  return TakeSummaryOption(kOptions, parmName, tkn);
}

Status DoSump() {
  // Other processes have nothing to do and report success, so that output appears once.
  if (!IsRoot()) return NO_ERROR;
  PrintSummarizedFiles(sumpParams.numRuns);
  PrintMessage("Writing summary statistics to file %s.pstat\n", sumpParams.outputName.c_str());
  PrintBurnin("samples");
  // The name of the first file depends on the number of runs too, so Nruns must be settled by now.
  const std::string firstFile = ParameterFileName(sumpParams.fileName, 0, sumpParams.numRuns);
  // Both looks at the origin of the samples come before reading; the first can end the command,
  // the second can't.
  if (RefuseStepSamples(sumpParams.fileName, firstFile) != NO_ERROR) return ERROR;
  TellOfNewerSamples(sumpParams.fileName, firstFile);
  RunSamples runs;
  // The burn-in is taken off here, so numRows below counts the remaining rows and plots start at
  // row 0.
  if (ReadRunSamples(sumpParams.numRuns, Burnin::kAsSet, runs) != NO_ERROR) return ERROR;
  const ParameterSamples& samples = runs.samples;

  PrintPlotHeader();
  PlotLnL(runs, sumpParams.allRuns, 0, samples.numRows);
  if (PrintMarginalLikelihoods(sumpParams.outputName, samples.Runs(runs.lnL)) != NO_ERROR) {
    return ERROR;
  }
  // With a single run these tables would repeat the ones at the end, so they are skipped.
  if (samples.numRuns > 1 && sumpParams.allRuns && SummarizeEachRun(samples) != NO_ERROR) {
    return ERROR;
  }
  PrintHeading(samples);
  // All runs from the first on, pooled in one set of tables.
  return PrintTables({samples, 0, samples.numRuns});
}

}  // namespace kestrel
