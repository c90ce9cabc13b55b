/*
 * Compares the splits in the samples of the runs and sets the flag that the stop rule uses.
 * Process 0 drops the burn-in and compares; Run then gives the result to all processes.
 * Stepping-stone runs drop samples when EndBurnin is called, other runs before each comparison,
 * and numRemoved_ keeps track of how far the counts have been cleared.
 */
#include "kestrel/mcmc/diagnostic_step.hpp"

#include <algorithm>
#include <array>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

// Without a value nothing is known about convergence.
bool HaveConverged(const std::vector<std::optional<KesFlt>>& deviations) {
  return std::ranges::all_of(deviations, [](const std::optional<KesFlt>& deviation) {
    return deviation && *deviation <= chainParams.stopVal;
  });
}

void Report(const std::vector<std::optional<KesFlt>>& deviations) {
  const char* statistic = chainParams.diagnStat == MAXSTDDEV ? "Max" : "Average";
  for (std::size_t i = 0; i < deviations.size(); ++i) {
    const std::string topology =
        deviations.size() > 1 ? common::Format(" for topology %zu", i + 1) : "";
    if (deviations[i]) {
      PrintMessage("%s standard deviation of split frequencies%s: %.6f\n", statistic,
                   topology.c_str(), *deviations[i]);
    } else {
      PrintMessage(
          "Average standard deviation of split frequencies%s: NA (no splits above min. "
          "frequency)\n",
          topology.c_str());
    }
  }
}

}  // namespace

bool IsDiagnosticGeneration(const ActiveRun& run, int generation) {
  // With diagnFreq 5000 and numGen 12000 these are the generations 5000, 10000 and 12000.
  // Stepping-stone runs add the end of each step.
  return chainParams.mcmcDiagn &&
         (generation % chainParams.diagnFreq == 0 || generation == chainParams.numGen ||
          (chainParams.isSS && generation == run.stepEnd));
}

bool DiagnosticStep::IsDue(int generation) const {
  return chainParams.numRuns > 1 && IsDiagnosticGeneration(run_, generation);
}

Status DiagnosticStep::Run(int generation) {
  std::array<int, 1> hasConverged = {0};
  Status status = NO_ERROR;
  if (IsRoot() && !isInBurnin_) {
    run_.hasReachedStopVal = NO;
    status = Compare(generation);
    hasConverged[0] = run_.hasReachedStopVal ? 1 : 0;
  }
  // All processes must take part, even during a burn-in. Then each of them adds 0, and the flag is
  // cleared everywhere.
  SumToAll(hasConverged);
  run_.hasReachedStopVal = hasConverged[0] > 0;
  return status;
}

Status DiagnosticStep::EndBurnin(int numSamplesSince) {
  isInBurnin_ = NO;
  // With 500 samples, 100 of them since the burn-in ended, the first 400 go.
  return IsRoot() ? RemoveUpTo(splits_.NumSamples() - numSamplesSince) : NO_ERROR;
}

Status DiagnosticStep::RemoveUpTo(int sample) {
  if (sample <= numRemoved_) return NO_ERROR;
  // Samples that are already out must not be subtracted again: after 100 removed ones, a burn-in
  // of 125 takes out only 101 to 125.
  const int from = numRemoved_ + 1;
  numRemoved_ = sample;
  if (splits_.RemoveSamples(from, sample) == NO_ERROR) return NO_ERROR;
  return Refuse("Problem removing tree samples\n");
}

Status DiagnosticStep::Compare(int generation) {
  const int numSamples = splits_.NumSamples();
  if (!chainParams.isSS) {
    // The fraction applies to all samples ever taken, removed ones included: 0.25 of 401 gives
    // 100. A fixed burn-in is held to the number of samples there are.
    const int burnin = chainParams.relBurnin ? static_cast<int>(numSamples * chainParams.burninFrac)
                                             : std::min(chainParams.burnin, numSamples);
    if (RemoveUpTo(burnin) != NO_ERROR) return ERROR;
  }
  // Without samples after the burn-in there is nothing to compare, and the flag stays NO, as Run
  // has set it.
  if (numSamples <= numRemoved_) return NO_ERROR;
  const auto deviations = splits_.Deviations(numSamples - numRemoved_);
  lastDeviations_.clear();
  for (const auto& deviation : deviations) lastDeviations_.push_back(deviation.value_or(-1.0));
  run_.hasReachedStopVal = HaveConverged(deviations);
  KestrelPrint("\n");
  Report(deviations);
  const bool isStopping = chainParams.stopRule && run_.hasReachedStopVal;
  if (generation < chainParams.numGen - chainParams.printFreq && !isStopping) KestrelPrint("\n");
  if (chainParams.allComps) splits_.PrintComparisons();
  return NO_ERROR;
}

}  // namespace kestrel
