/*
 * Draws rough plots of the columns of one parameter file against its generations. The parser hands
 * each option to DoPlotParm, which stores it in plotParams through the table of options; DoPlot
 * then reads the file and plots the columns that fit these settings. The settings outlast the
 * command, so a later plot can leave out the file name.
 */
#include "kestrel/summary/plot_command.hpp"

#include <array>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/parameter_files.hpp"
#include "kestrel/samples/text_plots.hpp"
#include "kestrel/summary/summary_options.hpp"

namespace kestrel {
namespace {

constexpr auto kOptions = std::to_array<ValueOption>({
    {"Filename", kWholeWord,
     [](const std::string& text) {
       plotParams.fileName = text;
       PrintMessage("Setting plot filename to %s\n", text.c_str());
       return NO_ERROR;
     }},
    {"Parameter", kWholeWord,
     [](const std::string& text) {
       plotParams.parameter = text;
       return NO_ERROR;
     }},
    {"Match", kWordValue,
     [](const std::string& text) {
       std::string value;
       // Completes an abbreviation such as "cons". IsWanted compares with the full words, so the
       // completed value must be stored, not the text as typed.
       if (IsArgValid(text, value) != NO_ERROR) return ERROR;
       plotParams.match = value;
       PrintMessage("Setting plot matching to %s\n", value.c_str());
       return NO_ERROR;
     }},
    kPlainBurnin,
});

// With the parameter "p", the column pinvar passes for Consistentwith but not for Perfect. With
// another match setting the parameter is ignored and all columns pass.
bool IsWanted(const std::string& header) {
  const SameResult same = IsSame(header, plotParams.parameter);
  if (plotParams.match == "Perfect") return same == kEqual;
  if (plotParams.match == "Consistentwith") return same == kPrefix;
  return YES;
}

void PrintRowCounts(const ParameterSamples& samples) {
  // The samples hold the kept rows alone, so the burnin is added back to get the lines found: 1 +
  // 9 = 10.
  const int numLines = samples.burnin + samples.numRows;
  const int start = samples.headerLine + samples.burnin;
  PrintMessage("Found %d parameter lines in file \"%s\"\n", numLines, plotParams.fileName.c_str());
  if (samples.burnin > 0) {
    PrintMessage("Of the %d lines, %d of them will be summarized (starting at line %d)\n", numLines,
                 samples.numRows, start);
  } else {
    PrintMessage("All %d lines will be summarized (starting at line %d)\n", numLines, start);
  }
  PrintMessage("(Only the last set of lines will be read, in case multiple\n");
  PrintMessage("parameter blocks are present in the same file.)\n");
}

}  // namespace

Status DoPlotParm(std::string_view parmName, const std::string& tkn) {
  // Checked for each option before its value is looked at, so a refused option leaves the settings
  // as they were.
  if (!characters.defMatrix) return Refuse("A character matrix must be defined first\n");
  return TakeSummaryOption(kOptions, parmName, tkn);
}

Status DoPlot() {
  // Other processes report success at once, as reading and plotting are left to the root.
  if (!IsRoot()) return NO_ERROR;
  PrintMessage("Plotting parameters in file %s ...\n", plotParams.fileName.c_str());
  ParameterSamples samples;
  // A single file is read, which is why run 0 is the one used below.
  if (ReadParamSamples({plotParams.fileName}, Burnin::kAsSet, samples) != NO_ERROR) return ERROR;
  PrintRowCounts(samples);

  int generation = -1;
  const int numColumns = static_cast<int>(samples.headers.size());
  for (int i = 0; i < numColumns; ++i) {
    if (IsSame(samples.headers[i], "Gen") == kEqual) generation = i;
  }
  if (generation < 0) return Refuse("Could not find a column labelled \"Gen\" \n");

  bool found = NO;
  for (int i = 0; i < numColumns; ++i) {
    // The generation is the horizontal axis, so it isn't plotted against itself even when all
    // columns are wanted.
    if (i == generation || !IsWanted(samples.headers[i])) continue;
    found = YES;
    KestrelPrint("\n");
    PrintMessage("Rough trace plot of parameter %s:\n", samples.headers[i].c_str());
    PrintPlot(samples.Column(generation, 0), samples.Column(i, 0));
  }
  if (!found) {
    PrintMessage("Did not find any parameters matching \"%s\" to plot\n",
                 plotParams.parameter.c_str());
  }
  return NO_ERROR;
}

}  // namespace kestrel
