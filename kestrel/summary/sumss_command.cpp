/*
 * Estimates the marginal likelihood from stepping-stone samples. DoSumSsParm stores the options;
 * DoSumSs compares the settings with the origin of the samples, reads all rows, cuts them into
 * steps and lets a SteppingStoneReport print the table and the plots. With Askmore the same
 * samples and steps then go to the menu, which may change them. The file name is the one of sump,
 * while runs, plots and smoothing have fields of their own.
 */
#include "kestrel/summary/sumss_command.hpp"

#include <array>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/summary/run_samples.hpp"
#include "kestrel/summary/sample_origin.hpp"
#include "kestrel/summary/stepping_stone_report.hpp"
#include "kestrel/summary/summary_options.hpp"
#include "kestrel/summary/sumss_menu.hpp"

namespace kestrel {
namespace {

// The name is used in small letters for the confirmation and with a capital for the refusal, as in
// "Steptoplot must be at least 0". Replacing the first letter by S works because both names passed
// here begin with s.
Status StoreAtLeastZero(int& field, const char* name, const std::string& text) {
  const std::optional<int> number = WholeNumber(text);
  if (!number) return ERROR;
  std::string title = name;
  title[0] = 'S';
  if (*number < 0) return Refuse("%s must be at least 0\n", title.c_str());
  field = *number;
  PrintMessage("Setting sumss %s to %d\n", name, *number);
  return NO_ERROR;
}

// Both ends are allowed: 0 plots all samples of a step, 1 plots none.
Status StoreDiscardfrac(const std::string& text) {
  const std::optional<KesFlt> number = RealNumber(text);
  if (!number) return ERROR;
  if (*number < 0.0) return Refuse("Discard fraction too low (< 0.00)\n");
  if (*number > 1.0) return Refuse("Discard fraction too high (> 1.00)\n");
  sumssParams.discardFrac = *number;
  PrintMessage("Setting discard fraction to %.2f\n", *number);
  return NO_ERROR;
}

constexpr auto kOptions = std::to_array<ValueOption>({
    {"Filename", kWholeWord, StoreSumpFileName},
    {"Nruns", kNumberValue,
     [](const std::string& text) { return StoreNumRuns(sumssParams.numRuns, text, "sumss"); }},
    {"Allruns", kWordValue,
     [](const std::string& text) { return StoreAllRuns(sumssParams.allRuns, text); }},
    {"Steptoplot", kNumberValue,
     [](const std::string& text) {
       return StoreAtLeastZero(sumssParams.stepToPlot, "steptoplot", text);
     }},
    {"Smoothing", kNumberValue,
     [](const std::string& text) {
       return StoreAtLeastZero(sumssParams.smoothing, "smoothing", text);
     }},
    {"Askmore", kWordValue,
     [](const std::string& text) {
       return StoreFlag(
           sumssParams.askMore, text,
           {"askmore (valid arguments are 'yes' and 'no')",
            "Setting sumss to be interactiva by asking for more plots of burn-in or individual "
            "steps.",
            "Setting sumss not to be interactive. It will not ask to print more plots."});
     }},
    {"Discardfrac", kNumberValue, StoreDiscardfrac},
});

}  // namespace

Status DoSumSsParm(std::string_view parmName, const std::string& tkn) {
  return TakeSummaryOption(kOptions, parmName, tkn);
}

Status DoSumSs() {
  if (!IsRoot()) return NO_ERROR;
  PrintSummarizedFiles(sumssParams.numRuns);
  PrintBurnin("samples within each step.");
  const std::string firstFile = ParameterFileName(sumpParams.fileName, 0, sumssParams.numRuns);
  if (CompareWithSteps(sumpParams.fileName, firstFile) != NO_ERROR) return ERROR;
  TellOfNewerSamples(sumpParams.fileName, firstFile);
  RunSamples runs;
  // No burn-in is removed while reading, since it applies within each step and CutIntoSteps needs
  // the full number of rows.
  if (ReadRunSamples(sumssParams.numRuns, Burnin::kNone, runs) != NO_ERROR) return ERROR;
  Steps steps;
  if (CutIntoSteps(runs.samples.numRows, steps) != NO_ERROR) return ERROR;
  // The last row of the initial burn-in. The index is valid because steps.initial includes
  // generation 0 and so is at least 1: a burninSS of 2 gives 3 rows, and row 2 is looked up. Must
  // follow CutIntoSteps.
  const KesFlt lastDiscarded = runs.samples.Column(runs.generation, 0)[steps.initial - 1];
  if (CompareWithBurnin(sumpParams.fileName, static_cast<int>(lastDiscarded)) != NO_ERROR) {
    return ERROR;
  }

  const SteppingStoneReport report(runs, steps);
  report.PrintIntroduction();
  report.PrintTable(chainParams.relBurnin);
  // A Steptoplot beyond the last step ends the command here, after the table but before the joined
  // plot and the menu.
  if (report.PlotStep() != NO_ERROR) return ERROR;
  report.PlotJoined();
  return sumssParams.askMore ? AskForMore(runs, steps) : NO_ERROR;
}

}  // namespace kestrel
