/*
 * Estimates the marginal likelihood of each run by sampling at a series of powers of the
 * likelihood. PlanSteps cuts the generations into equal steps and returns a service that sets the
 * power of the present step, gathers the likelihoods of the cold chains after its burn-in and
 * moves on at its end. Each process gathers for the chains it holds; the sums are joined in
 * process 0, which alone writes the table and adds up the estimates. The diagnostics are told of
 * each burn-in, so that both leave out the same generations.
 */
#include "kestrel/mcmc/stepping_stone.hpp"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <span>
#include <string>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/summary_statistics.hpp"
#include "kestrel/mcmc/step_powers.hpp"
#include "kestrel/mcmc/step_schedule.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/text_plots.hpp"

namespace kestrel {
namespace {

using common::Format;

// Adds up numbers that are given by their logarithms and may be too large or too small themselves.
class LnSum {
 public:
  // For -1000 and then -998, sum_ becomes 1 * exp(-2) + 1 = 1.135 and largest_ -998, so Ln() gives
  // about -997.87, though exp(-998) itself would be zero.
  void Add(KesFlt lnValue) {
    // In an empty sum, -infinity minus -infinity would give NaN.
    if (lnValue == kNothing) return;
    if (lnValue > largest_) {
      sum_ = sum_ * std::exp(largest_ - lnValue) + 1.0;
      largest_ = lnValue;
    } else {
      sum_ += std::exp(lnValue - largest_);
    }
  }
  KesFlt Ln() const { return largest_ + std::log(sum_); }  // -infinity for an empty sum

 private:
  static constexpr KesFlt kNothing = -std::numeric_limits<KesFlt>::infinity();

  KesFlt largest_ = kNothing;
  KesFlt sum_ = 0.0;  // in units of the largest number
};

// Expects numGen to be lowered to whole steps already; `requested` is what the user asked for.
void PrintSchedule(const StepSchedule& schedule, int requested) {
  const int sampleFreq = chainParams.sampleFreq;
  KestrelPrint("\n");
  PrintMessage("Starting stepping-stone sampling to estimate marginal likelihood.         \n");
  PrintMessage("%d steps will be used with %d generations (%d samples) within each step.  \n",
               chainParams.numStepsSS, schedule.length, schedule.length / sampleFreq);
  PrintMessage("Total of %d generations (%d samples) will be collected while first        \n",
               chainParams.numGen, chainParams.numGen / sampleFreq);
  PrintMessage("%d generations (%d samples) will be discarded as initial burnin.          \n",
               schedule.initial, chainParams.burninSS);
  PrintMessage("Additionally at the begining of each step %d generations (%d samples)     \n",
               schedule.burnin, schedule.burnin / sampleFreq);
  PrintMessage("will be discarded as burnin.  \n");
  if (chainParams.startFromPriorSS) {
    PrintMessage("Sampling from prior to posterior, i.e. first step samples from prior. \n");
  } else {
    PrintMessage("Sampling from posterior to prior, i.e. first step samples from close to\n");
    PrintMessage("posterior.                                                             \n");
  }
  if (chainParams.numGen != requested) {
    PrintMessage("NOTE: Number of generation of each step is reduced to the closest multiple\n");
    PrintMessage("of sampling frequency. That is why, in total it will be taken %d gene-    \n",
                 chainParams.numGen);
    PrintMessage("rations instead of requested %d.                                          \n",
                 requested);
  }
  KestrelPrint("\n");
}

// The columns have to keep the order in which WriteStep fills them. Runs are numbered from 1,
// trees from 0.
std::string Header() {
  const bool isMax = chainParams.diagnStat == MAXSTDDEV;
  std::string text =
      "[LEGEND: The file contains statistics on the Steppingstone Sampling. ]\n[ID: " + stamp +
      "]\n"
      "[   Step                --  Index of the step ]\n"
      "[   Power               --  At each step we sample from the distribution with density "
      "(Likelihood^Power)*Prior ]\n"
      "[   runX                --  Contribution to the marginal log likelihood of run X, i.e. "
      "marginal log likelihood for run X is the sum across all steps in column runX.   ]\n";
  text += isMax ? "[   mSplitX             --  Maximal" : "[   aSplitX             --  Average";
  text +=
      " standard deviation of split frequencies of tree X. -2.0 is printed if no diagnostics was "
      "requested. -1.0 is printed if there were no splits with frequency above minimum.]\n"
      "Step\tPower";
  for (int run = 1; run <= chainParams.numRuns; ++run) text += Format("\trun%d", run);
  for (int tree = 0; tree < analysis.numTopologies; ++tree) {
    text += Format(isMax ? "\tmSplit%d" : "\taSplit%d", tree);
  }
  return text + "\n";
}

// SetStep keeps step_, difference_ and the run's power and end in agreement, while sums_ and
// numSummed_ belong to the present step and are emptied together at its end. The run, diagnostics
// and files are held by reference and must outlive the object.
class Stones : public SteppingStones {
 public:
  Stones(ActiveRun& run, DiagnosticStep& diagnostics, RunFiles& files, const StepSchedule& schedule)
      : run_(run),
        diagnostics_(diagnostics),
        files_(files),
        schedule_(schedule),
        sums_(chainParams.numRuns) {
    results_.marginalLnL.assign(chainParams.numRuns, 0.0);
    results_.splitFrequencies.assign(analysis.numTopologies * chainParams.numStepsSS, 0.0);
    // The initial burn-in counts as burn-in for the diagnostics too, and the run spends it at the
    // power of step 1.
    diagnostics_.BeginBurnin();
    SetStep(1);
  }

  // An earlier run stopped after the present generation.
  void Continue(const std::vector<KesFlt>& stepSums) {
    if (run_.generation < schedule_.initial) return;
    // With 50 initial generations and steps of 260, generation 900 is in step 850 / 260 + 1 = 4. A
    // stop at 830, where step 3 ends, goes on with step 4 as well.
    SetStep((run_.generation - schedule_.initial) / schedule_.length + 1);
    PrintMessage("Continue sampling step %d out of %d steps...\n", step_, chainParams.numStepsSS);
    numSummed_ = std::max(0, run_.generation - BurninEnd());
    // StepSums adds up the processes, so only one of them may hold the earlier sums.
    if (numSummed_ == 0 || !IsRoot()) return;
    for (int run = 0; run < chainParams.numRuns; ++run) sums_[run].Add(stepSums[run]);
  }

  int NumFinishedSteps() const override { return step_ - 1; }

  // Needs the step that Continue has set. If its burn-in is over, the diagnostics learn how many
  // samples came since: 20 generations at a frequency of 10 are 2 samples.
  Status TakeOver(const EarlierResults& results) override {
    results_ = results;
    const int numSince = run_.generation - BurninEnd();
    return numSince < 0 ? NO_ERROR : diagnostics_.EndBurnin(numSince / chainParams.sampleFreq);
  }

  Status Begin() override {
    if (schedule_.initial == 0 && StartStep() != NO_ERROR) return ERROR;
    return IsRoot() ? files_.fpSS.Write(Header()) : NO_ERROR;
  }

  // Likelihoods are gathered in each generation, not just in the sampled ones.
  bool IsDue(int generation) const override { return generation >= schedule_.initial; }

  // The generation that ends a step still belongs to it, so it is added first. EndStep must come
  // before SetStep, because the row it writes uses the old step and power.
  Status Run(int generation) override {
    if (generation == schedule_.initial) return StartStep();
    if (generation > BurninEnd()) AddLikelihoods();
    if (generation == BurninEnd()) return diagnostics_.EndBurnin(0);
    if (generation < run_.stepEnd) return NO_ERROR;
    if (EndStep() != NO_ERROR) return ERROR;
    if (step_ == chainParams.numStepsSS) return NO_ERROR;
    SetStep(step_ + 1);
    return StartStep();
  }

  // All processes have to take part, and process 0 gets the result. Each fills only its own row
  // and leaves the others zero, so the sum over the processes gathers all rows.
  std::vector<KesFlt> StepSums() const override {
    const int numRuns = chainParams.numRuns;
    std::vector<KesFlt> parts(processes.num_procs * numRuns);  // [process][run]
    for (int run = 0; run < numRuns; ++run) {
      parts[processes.proc_id * numRuns + run] = sums_[run].Ln();
    }
    SumToRoot(parts);
    std::vector<KesFlt> sums;
    for (int run = 0; run < numRuns; ++run) {
      LnSum sum;
      for (int i = 0; i < processes.num_procs; ++i) sum.Add(parts[i * numRuns + run]);
      // Before the first summed generation the logarithm would be -infinity; 0 takes its place,
      // and Continue doesn't add it.
      sums.push_back(numSummed_ == 0 ? 0.0 : sum.Ln());
    }
    return sums;
  }

  void PrintMarginalLikelihoods() override {
    if (!IsRoot()) return;
    const std::vector<KesFlt>& marginalLnL = results_.marginalLnL;
    PrintMessage(
        "Marginal likelihood (in natural log units) estimated using stepping-stone sampling based "
        "on\n");
    PrintMessage("%d steps with %d generations (%d samples) within each step. \n\n",
                 chainParams.numStepsSS, schedule_.length,
                 schedule_.length / chainParams.sampleFreq);
    PrintMessage("    Run   Marginal likelihood (ln)\n");
    PrintMessage("    ------------------------------\n");
    for (int run = 0; run < chainParams.numRuns; ++run) {
      PrintMessage("    %3d    %9.2f   \n", run + 1, marginalLnL[run]);
    }
    PrintMessage("    ------------------------------\n");
    if (chainParams.numRuns > 1) {
      KesFlt mean = 0.0;
      MeanVarianceLog(marginalLnL, mean, nullptr);
      PrintMessage("    Mean:  %9.2f\n\n", mean);
    }
    PrintMessage("More statistics on stepping-stone sampling is dumped to %s.ss file.\n",
                 chainParams.chainFileName.c_str());
    if (HasDeviations()) PlotDeviations();
  }

 private:
  // EndOf(0) is the end of the initial burn-in, so step 1 needs no special case. For step 2, with
  // 50 initial generations, 260 per step and 60 of burn-in, this is 370.
  int BurninEnd() const { return schedule_.EndOf(step_ - 1) + schedule_.burnin; }
  static bool HasDeviations() { return chainParams.mcmcDiagn && chainParams.numRuns > 1; }

  void SetStep(int step) {
    step_ = step;
    run_.stepEnd = schedule_.EndOf(step);
    const StepPower power = PowerOfStep(step);
    run_.powerSS = power.power;
    difference_ = power.difference;
  }

  Status StartStep() {
    if (run_.generation > 0 && step_ == 1) KestrelPrint("\n");
    PrintMessage("Sampling step %d out of %d steps...\n\n", step_, chainParams.numStepsSS);
    diagnostics_.BeginBurnin();
    // A burn-in of no length ends in the present generation, which Run has already passed, so the
    // diagnostics are told here.
    return schedule_.burnin == 0 ? diagnostics_.EndBurnin(0) : NO_ERROR;
  }

  void AddLikelihoods() {
    // Counted on each process, even one that holds no cold chain now, since the mean is over
    // generations.
    ++numSummed_;
    for (std::size_t slot = 0; slot < run_.chains.size(); ++slot) {
      const int id = chainStates.chainId[slot];
      // The ids go through one run after the other: with 4 chains, id 4 is the cold chain of the
      // second run and id 5 is skipped.
      if (id % chainParams.numChains != 0) continue;
      sums_[id / chainParams.numChains].Add(difference_ * run_.chains[slot].curLnL);
    }
  }

  Status EndStep() {
    std::vector<KesFlt> contributions = StepSums();
    // Turns the sum into a mean: a logarithm of -200 over 200 generations gives -200 - 5.30 =
    // -205.30.
    for (KesFlt& contribution : contributions) contribution -= std::log(numSummed_);
    sums_.assign(chainParams.numRuns, {});
    numSummed_ = 0;
    return IsRoot() ? WriteStep(contributions) : NO_ERROR;
  }

  Status WriteStep(const std::vector<KesFlt>& contributions) {
    std::string text = Format("%3d\t%.4f", step_, run_.powerSS);
    for (std::size_t run = 0; run < contributions.size(); ++run) {
      text += Format("\t%.6f", contributions[run]);
      // Each step's mean estimates one factor of the marginal likelihood, so the logarithms add
      // up.
      results_.marginalLnL[run] += contributions[run];
    }
    for (int topology = 0; topology < analysis.numTopologies; ++topology) {
      if (!HasDeviations()) {
        text += "\t-2.0";
        continue;
      }
      const KesFlt deviation = diagnostics_.LastDeviations()[topology];
      text += Format("\t%.6f", deviation);
      // Each topology has a stretch of numStepsSS values: with 50 steps, step 3 of the second
      // topology is at 50 + 3 - 1 = 52.
      results_.splitFrequencies[topology * chainParams.numStepsSS + step_ - 1] = deviation;
    }
    return files_.fpSS.Write(text + "\n");
  }

  void PlotDeviations() const {
    const char* statistic = chainParams.diagnStat == MAXSTDDEV ? "max" : "average";
    const int numTopologies = analysis.numTopologies;
    const bool isOne = numTopologies == 1;
    KestrelPrint("\n   %s of %s standard deviation of split frequencies across steps%s.\n",
                 isOne ? "Plot" : "Plots", statistic, isOne ? "" : " for different topology");
    KestrelPrint("   Points at -1.0 (y-axis) indicate that there were no splits\n");
    KestrelPrint("   above minimum frequency for corresponding step.");
    const int count = chainParams.numStepsSS;
    std::vector<KesFlt> steps(count);
    std::iota(steps.begin(), steps.end(), 1.0);
    for (int topology = 0; topology < numTopologies; ++topology) {
      if (!isOne) PrintMessage("Topology %d.\n", topology + 1);
      PrintPlot(steps, std::span(results_.splitFrequencies).subspan(topology * count, count));
    }
  }

  ActiveRun& run_;
  DiagnosticStep& diagnostics_;
  RunFiles& files_;
  StepSchedule schedule_;
  int step_ = 0;
  KesFlt difference_ = 0.0;  // of the powers, which the step bridges
  std::vector<LnSum> sums_;  // [run] of likelihood ^ difference, while the cold chain was here
  int numSummed_ = 0;        // generations
  EarlierResults results_;
};

void RefuseShortSteps() {
  PrintMessage("There is less then one sample in each step of stepping-stone sampling.  \n");
  PrintMessage("Please adjust burnin, nuber of generations, sampling frequency or       \n");
  PrintMessage("numnber of step in order to allow at least one sample per step.         \n");
}

}  // namespace

// Lowers numGen to the end of the last step, for instance to 50 + 4 * 260 = 1090 from 1100.
// Returns null after a message if the steps have no room for samples or are all finished.
std::unique_ptr<SteppingStones> PlanSteps(ActiveRun& run, DiagnosticStep& diagnostics,
                                          RunFiles& files, const std::vector<KesFlt>& stepSums) {
  const int requested = chainParams.numGen;
  const StepSchedule schedule = MakeSchedule();
  chainParams.numGen = schedule.EndOf(chainParams.numStepsSS);
  PrintSchedule(schedule, requested);
  // The burn-in takes up the whole step, which includes a step of length 0.
  if (schedule.length == schedule.burnin) {
    RefuseShortSteps();
    chainParams.numGen = requested;
    return nullptr;
  }
  if (run.generation >= chainParams.numGen) {
    PrintMessage(
        "All steps were already finished in the previous run you are trying to append to.\n");
    return nullptr;
  }
  auto stones = std::make_unique<Stones>(run, diagnostics, files, schedule);
  if (run.generation > 0) stones->Continue(stepSums);
  return stones;
}

}  // namespace kestrel
