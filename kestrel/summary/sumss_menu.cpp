/*
 * Lets the user repeat the table and plots of sumss with other settings. AskForMore shows the menu
 * and calls the function for the choice; each of these reads numbers through Ask, stores them in
 * the Steps or in sumssParams, and has the report print again. The report refers to the same
 * Steps, so a new burn-in reaches it without further calls. The end of the input is passed up as
 * an empty answer and ends the menu without an error.
 */
#include "kestrel/summary/sumss_menu.hpp"

#include <cstdlib>
#include <limits>
#include <optional>
#include <string>

#include "common/parse_number.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

// Asks until the answer is a number in the range. Nothing at the end of the input.
template <class Number>
std::optional<Number> Ask(const std::string& question, Number least, Number most) {
  std::string line;
  while (true) {
    KestrelPrint("%s", question.c_str());
    if (!ReadLine(stdin, line)) return std::nullopt;
    const std::size_t start = line.find_first_not_of(" \t");
    // An empty or blank line puts the question again.
    if (start == std::string::npos) continue;
    const std::size_t end = line.find_last_not_of(" \t") + 1;
    const std::optional<Number> number =
        common::ParseNumber<Number>(line.substr(start, end - start));
    // Text that isn't a number falls through to the next question just as a number out of range
    // does.
    if (number && *number >= least && *number <= most) return number;
  }
}

// One above the smallest int, whose absolute value doesn't fit in an int; PlotJoinedSteps takes
// the absolute value of an answer.
constexpr int kLeast = std::numeric_limits<int>::min() + 1;
constexpr int kMost = std::numeric_limits<int>::max();

// Each of the three answers NO when the input has ended.
bool RenewTable(const SteppingStoneReport& report, Steps& steps) {
  KestrelPrint(" Allowed range of step burn-in values are from 0 to %d\n", steps.length - 1);
  KestrelPrint(" Current step burn-in value is:%d\n", steps.burnin);
  // The upper limit keeps at least one row in each step.
  const std::optional<int> burnin = Ask(" Enter new step burn-in:", 0, steps.length - 1);
  if (!burnin) return NO;
  steps.burnin = *burnin;
  // Without the percentage, as the burn-in no longer comes from Burninfrac.
  report.PrintTable(NO);
  return YES;
}

// Plots first and asks afterwards, so each accepted answer shows at once in the next round.
bool PlotSteps(const SteppingStoneReport& report, const Steps& steps) {
  while (true) {
    if (report.PlotStep() != NO_ERROR) sumssParams.stepToPlot = 0;
    KestrelPrint(
        " You can choose to print new step plots for different steps or discard fractions.\n");
    KestrelPrint(" Allowed range of 'Steptoplot' are from 0 to %d.\n", steps.count);
    KestrelPrint(
        " If the next entered value is negative, 'sumss' will stop printing step plots.\n");
    KestrelPrint(" If the next entered value is positive, but out of range, you will be offered\n");
    KestrelPrint(" to change paramiter 'Discardfrac' of 'sumss'.\n");
    const std::optional<int> step = Ask(" Enter new step number 'Steptoplot':", kLeast, kMost);
    if (!step) return NO;
    if (*step < 0) return YES;
    // With 4 steps, an answer of 2 plots step 2, whereas 9 keeps the current step and asks for the
    // fraction to plot it with.
    if (*step <= steps.count) {
      sumssParams.stepToPlot = *step;
      continue;
    }
    const std::optional<KesFlt> fraction =
        Ask(" Enter new value for 'Discardfrac', should be in range 0.0 to 1.0:", 0.0, 1.0);
    if (!fraction) return NO;
    sumssParams.discardFrac = *fraction;
  }
}

// Works like PlotSteps, with the step burn-in as the first question and smoothing as the second.
bool PlotJoinedSteps(const SteppingStoneReport& report, Steps& steps) {
  while (true) {
    report.PlotJoined();
    KestrelPrint(
        " You can choose to print new joined plots with different step burn-in or smoothing.\n");
    KestrelPrint(" Allowed range of step burn-in values are from 0 to %d.\n", steps.length - 1);
    KestrelPrint(
        " If the next entered value is negative, 'sumss' will stop printing joined plots.\n");
    KestrelPrint(" If the next entered value is positive, but out of range, you will be offered\n");
    KestrelPrint(" to change 'Smoothimg'.\n");
    const std::optional<int> burnin = Ask(" Enter new step burn-in:", kLeast, kMost);
    if (!burnin) return NO;
    if (*burnin < 0) return YES;
    // In steps of 10 rows, 0 to 9 is taken as burn-in and 10 or more leads to the question about
    // smoothing.
    if (*burnin < steps.length) {
      steps.burnin = *burnin;
      continue;
    }
    const std::optional<int> smoothing = Ask(" Enter new value for 'Smoothing':", kLeast, kMost);
    if (!smoothing) return NO;
    // The sign is dropped, so -3 smooths like 3; JoinedSteps needs a value of at least 0.
    sumssParams.smoothing = std::abs(*smoothing);
  }
}

}  // namespace

Status AskForMore(const RunSamples& runs, Steps& steps) {
  const SteppingStoneReport report(runs, steps);
  while (true) {
    KestrelPrint("\n Sumss is interactive, because of paramiter 'Askmore=YES' setting. \n");
    KestrelPrint(" What would you like to do next?\n");
    KestrelPrint("   1) Print updated table according to new step burn-in.\n");
    KestrelPrint("   2) Print Step plot(s).\n");
    KestrelPrint("   3) Print Joined plot(s).\n");
    KestrelPrint("   4) Exit 'sumss'.\n");
    const std::optional<int> choice =
        Ask(" Enter a number that corresponds to one of the options:", 1, 4);
    // Ending the input counts as choosing to exit.
    if (!choice || *choice == 4) return NO_ERROR;
    const bool goesOn = *choice == 1   ? RenewTable(report, steps)
                        : *choice == 2 ? PlotSteps(report, steps)
                                       : PlotJoinedSteps(report, steps);
    if (!goesOn) return NO_ERROR;
  }
}

}  // namespace kestrel
