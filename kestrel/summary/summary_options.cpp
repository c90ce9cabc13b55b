/*
 * Reads and stores options that several summary commands share, and words their messages. A
 * command passes its own list to TakeSummaryOption, which finds the option and calls its store
 * function once the value is there. The store functions parse first and return ERROR before they
 * touch a setting, so a bad value leaves the old one in place.
 */
#include "kestrel/summary/summary_options.hpp"

#include <array>

#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/mcmc/run_options.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/output_files.hpp"

namespace kestrel {
namespace {

Status SetBurnin(const std::string& text, const char* name) {
  const std::optional<int> number = WholeNumber(text);
  if (!number) return ERROR;
  chainParams.burnin = *number;
  PrintMessage("Setting %s to %d\n", name, *number);
  return NO_ERROR;
}
Status StoreBurnin(const std::string& text) { return SetBurnin(text, "burn-in"); }

constexpr auto kBurninOptions = std::to_array<ValueOption>({
    {"Relburnin", kWordValue, StoreRelburnin},
    {"Burninfrac", kNumberValue, StoreBurninfrac},
    {"Burnin", kNumberValue, StoreBurnin},
});

}  // namespace

Status StorePlainBurnin(const std::string& text) { return SetBurnin(text, "burnin"); }

Status StoreMinPartFreq(KesFlt& minPartFreq, const std::string& text) {
  const std::optional<KesFlt> number = RealNumber(text);
  if (!number) return ERROR;
  minPartFreq = *number;
  PrintMessage(
      "Including partitions with probability greater than or equal to %lf in summary statistics\n",
      *number);
  return NO_ERROR;
}

Status TakeSummaryOption(std::span<const ValueOption> options, std::string_view parmName,
                         const std::string& tkn) {
  // The command's own list goes first, so an entry such as kPlainBurnin takes the place of the
  // shared Burnin.
  const ValueOption* option = FindOption(options, parmName);
  if (option == nullptr) option = FindOption(kBurninOptions, parmName);
  if (option == nullptr) return ERROR;
  // While StepToValue says that the token isn't the value yet, nothing is stored and the call
  // succeeds.
  return StepToValue(option->valueTypes) ? option->store(tkn) : NO_ERROR;
}

void PrintBurnin(const char* of) {
  if (chainParams.relBurnin) {
    PrintMessage("Using relative burnin ('relburnin=yes'), discarding the first %.0f %% of %s\n",
                 100.0 * chainParams.burninFrac, of);
  } else {
    PrintMessage("Using absolute burnin ('relburnin=no'), discarding the first %d %s\n",
                 chainParams.burnin, of);
  }
}

Status StoreSumpFileName(const std::string& text) {
  if (CheckNameLength(text) != NO_ERROR) return ERROR;
  sumpParams.fileName = text;
  // The output name follows the file name, so an Outputname given before Filename in a command is
  // lost.
  sumpParams.outputName = text;
  PrintMessage("Setting sump filename and output file name to %s\n", text.c_str());
  return NO_ERROR;
}

// The caller passes the field, as sump and sumss keep separate numbers of runs.
Status StoreNumRuns(int& numRuns, const std::string& text, const char* command) {
  const std::optional<int> number = WholeNumber(text);
  if (!number) return ERROR;
  if (*number < 1) return Refuse("Nruns must be at least 1\n");
  numRuns = *number;
  PrintMessage("Setting %s nruns to %d\n", command, *number);
  return NO_ERROR;
}

Status StoreAllRuns(bool& allRuns, const std::string& text) {
  return StoreFlag(allRuns, text,
                   {"allruns (valid arguments are 'yes' and 'no')",
                    "Setting sump to print information for each run",
                    "Setting sump to print only summary information for all runs"});
}

// Tests the files in order of the runs and stops at a gap.
std::vector<std::string> ParameterFileNames(const std::string& baseName, int numRuns) {
  std::vector<std::string> names;
  for (int run = 0; run < numRuns; ++run) {
    names.push_back(ParameterFileName(baseName, run, numRuns));
    // The name is already in the list at this point, so the last one returned may be that of the
    // missing file: with run 2 of 3 missing the result holds two names.
    if (TestOpenTextFileR(names.back()) == nullptr) break;
  }
  return names;
}

}  // namespace kestrel
