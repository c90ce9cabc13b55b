/*
 * Turns the log likelihoods sampled in a stepping-stone analysis into a marginal likelihood and
 * into plots. CutIntoSteps comes first: it divides the rows into an initial burn-in and equal
 * steps, and the report indexes the samples by that cut without testing it again. Contribution
 * hands the rows of a step behind its burn-in to StepContribution, and PrintTable adds the results
 * up for each run. The report holds samples and steps by reference, so both must outlive it, and a
 * burn-in changed in the Steps shows in the next table or joined plot.
 */
#include "kestrel/summary/stepping_stone_report.hpp"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/mcmc/step_powers.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;

}  // namespace

// Row 0 is generation 0 and belongs to no step, hence the 1 taken off numRows. A negative burninSS
// gives the initial burn-in in step lengths: with 51 rows, 4 steps and -1 it is 50 / (4 + 1) = 10
// rows, which leaves 40 rows or 10 for each step, and steps.initial becomes 11.
Status CutIntoSteps(int numRows, Steps& steps) {
  steps.count = chainParams.numStepsSS;
  if (steps.count < 1) return Refuse("There must be at least one step\n");
  const std::int64_t burnin = chainParams.burninSS;  // its negative form may be the smallest int
  const std::int64_t initial = burnin >= 0 ? burnin : (numRows - 1) / (steps.count - burnin);
  const int inSteps = static_cast<int>(numRows - 1 - initial);
  if (inSteps <= 0 || inSteps % steps.count != 0) {
    return Refuse(
        "Error:  Number of samples could not be evenly devided among steps (%d samples among %d "
        "steps). \n",
        inSteps, steps.count);
  }
  steps.initial = numRows - inSteps;
  steps.length = inSteps / steps.count;
  // The fraction is rounded down: a quarter of 10 rows leaves out 2.
  steps.burnin = chainParams.relBurnin ? static_cast<int>(steps.length * chainParams.burninFrac)
                                       : chainParams.burnin;
  // At least one row must remain in a step, as StepContribution reads the first value and divides
  // by their number.
  if (steps.burnin < steps.length) return NO_ERROR;
  return Refuse("Error:  Burnin in each step(%d) is longer then the step itself(%d). \n",
                steps.burnin, steps.length);
}

// Exponentials of such log likelihoods would underflow to zero, so the sum is kept relative to a
// reference that is added back as a logarithm at the end. Needs at least one value.
KesFlt StepContribution(std::span<const KesFlt> lnL, KesFlt power) {
  KesFlt reference = power * lnL[0];
  KesFlt sum = 0.0;
  for (const KesFlt value : lnL) {
    const KesFlt weighted = power * value;
    // The reference moves up when a value lies far above it, which keeps the exponent below at 200
    // or less. With values -1000 and -200 and power 1 the reference goes from -1000 to -300, and
    // the new term is exp(100).
    if (weighted > reference + 200.0) {
      // Restates the old sum relative to the coming reference, weighted - 100. This has to happen
      // before the old reference is overwritten.
      sum *= std::exp(reference + 100.0 - weighted);
      reference = weighted - 100.0;
    }
    sum += std::exp(weighted - reference);
  }
  return reference + std::log(sum / static_cast<KesFlt>(lnL.size()));
}

// Runs count from 0 here, steps from 1.
KesFlt SteppingStoneReport::Contribution(int run, int step) const {
  const std::span<const KesFlt> lnL = runs_.samples.Column(runs_.lnL, run);
  return StepContribution(
      lnL.subspan(steps_.Start(step) + steps_.burnin, steps_.length - steps_.burnin),
      PowerOfStep(step).difference);
}

void SteppingStoneReport::PrintIntroduction() const {
  PrintMessage("In total %d sampls are red from .p files.\n", runs_.samples.numRows);
  KestrelPrint("\n");
  PrintMessage(
      "Marginal likelihood (in natural log units) is estimated using stepping-stone "
      "sampling\n");
  PrintMessage("based on %d steps with %d samples within each step. \n", steps_.count,
               steps_.length);
  PrintMessage("First %d samples (including generation 0) are discarded as initial burn-in.\n",
               steps_.initial);
  PrintMessage("Sampling is assumed have being done from %s.\n",
               chainParams.startFromPriorSS ? "prior to posterior" : "posterior to prior");
}

// The percentage holds just as long as the burn-in comes from Burninfrac; a caller that has set
// the number of rows directly passes NO.
void SteppingStoneReport::PrintTable(bool withPercentage) const {
  const int numRuns = runs_.samples.numRuns;
  KestrelPrint("\n\n");
  PrintMessage("Step contribution table.\n\n");
  KestrelPrint("   Columns in the table: \n");
  KestrelPrint("   Step -- Index of the step \n");
  KestrelPrint("   runX -- Contribution to the marginal log likelihood of run X, i.e. marginal \n");
  KestrelPrint(
      "           log likelihood for run X is the sum across all steps in column runX.\n\n");
  PrintMessage("The table entrances are based on samples excluding burn-in %d samples  %s    \n",
               steps_.burnin,
               withPercentage
                   ? Format("(%d%%)", static_cast<int>(100.0 * chainParams.burninFrac)).c_str()
                   : "");
  PrintMessage("discarded at the begining of each step.  \n\n");

  std::string heading = "   Step";
  std::string rule = "         ";
  for (int run = 1; run <= numRuns; ++run) {
    // A column takes 11 characters, as in the rows below, so the heading has one space less from
    // run 10 on.
    heading += Format(run < 10 ? "       run%d" : "      run%d", run);
    rule += run < 10 ? "-----------" : "----------";
  }
  KestrelPrint("%s\n", heading.c_str());
  std::vector<KesFlt> sums(numRuns);
  for (int step = 1; step <= steps_.count; ++step) {
    std::string row = Format("   %3d   ", step);
    for (int run = 0; run < numRuns; ++run) {
      const KesFlt contribution = Contribution(run, step);
      sums[run] += contribution;
      row += Format(" %10.3lf", contribution);
    }
    KestrelPrint("%s\n", row.c_str());
  }
  std::string total = "   Sum:  ";
  for (const KesFlt sum : sums) total += Format(" %10.3lf", sum);
  KestrelPrint("%s\n%s\n", rule.c_str(), total.c_str());
}

// Step 0 stands for the initial burn-in. The step's own burn-in plays no part here: Discardfrac
// decides what is left out. A negative step isn't tested, but neither the Steptoplot option nor
// the menu stores one.
Status SteppingStoneReport::PlotStep() const {
  const int step = sumssParams.stepToPlot;
  KestrelPrint("\n\n");
  PrintMessage("Step plot(s).\n");
  KestrelPrint("\n");
  if (step > steps_.count) {
    return Refuse("Chosen index of step to print %d is out of range of step indices[0,...,%d].\n",
                  step, steps_.count);
  }
  const int length = step == 0 ? steps_.initial : steps_.length;
  const int discarded = static_cast<int>(length * sumssParams.discardFrac);
  if (step == 0) {
    PrintMessage("Ploting step 0, i.e initial burn-in phase consisting of %d samples.\n", length);
  } else {
    PrintMessage("Ploting step %d consisting of %d samples.\n", step, length);
  }
  PrintMessage("According to 'Discardfrac=%.2f', first %d samples are not ploted.\n",
               sumssParams.discardFrac, discarded);
  // A Discardfrac of 1 leaves nothing to plot, which is no error.
  if (discarded == length) return NO_ERROR;
  const int start = step == 0 ? 0 : steps_.Start(step);
  PlotLnL(runs_, sumssParams.allRuns, start + discarded, length - discarded);
  return NO_ERROR;
}

// Adds up the values at the same place of all steps, then replaces each sum by the mean over its
// neighbours within 'smoothing' places on both sides. The result has one value for each row of a
// step behind the burn-in.
std::vector<KesFlt> SteppingStoneReport::JoinedSteps(int run) const {
  const std::span<const KesFlt> lnL = runs_.samples.Column(runs_.lnL, run);
  const int length = steps_.length - steps_.burnin;
  std::vector<KesFlt> sums(length);
  for (int step = 1; step <= steps_.count; ++step) {
    for (int i = 0; i < length; ++i) sums[i] += lnL[steps_.Start(step) + steps_.burnin + i];
  }
  // A second vector, so that the means are taken from sums not yet smoothed.
  std::vector<KesFlt> joined(length);
  for (int i = 0; i < length; ++i) {
    const int first = std::max(i - sumssParams.smoothing, 0);
    // The window is cut off at the ends: with 8 places and smoothing 2, place 0 averages 0 to 2
    // and place 7 averages 5 to 7. Comparing before adding avoids an overflow when smoothing is
    // near the largest int.
    const int end = sumssParams.smoothing < length - i ? i + sumssParams.smoothing + 1 : length;
    joined[i] = std::accumulate(sums.begin() + first, sums.begin() + end, 0.0) / (end - first);
  }
  return joined;
}

void SteppingStoneReport::PlotJoined() const {
  KestrelPrint("\n\n");
  PrintMessage("Joined plot(s).\n");
  KestrelPrint("\n");
  PrintMessage("Joined plot of %d samples of all steps together. 'smoothing' is set to:%d\n",
               steps_.length, sumssParams.smoothing);
  PrintMessage("According to step burn-in, first %d samples are not ploted.\n", steps_.burnin);
  std::vector<KesFlt> places(steps_.length - steps_.burnin);
  // Places count from 1 within the step: a burn-in of 2 in steps of 10 gives 3 to 10.
  std::iota(places.begin(), places.end(), steps_.burnin + 1.0);
  std::vector<std::vector<KesFlt>> joined;
  for (int run = 0; run < runs_.samples.numRuns; ++run) joined.push_back(JoinedSteps(run));
  PlotRuns(RunValues(joined.size(), places), RunValues(joined.begin(), joined.end()),
           sumssParams.allRuns);
}

}  // namespace kestrel
