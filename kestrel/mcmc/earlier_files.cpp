#include "kestrel/mcmc/earlier_files.hpp"

#include <string>
#include <string_view>
#include <vector>

#include "common/parse_number.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

// The sample frequency of the earlier run, 0 when it has a single sample.
int EarlierSampleFreq() {
  const File file =
      OpenTextFileR(ParameterFileName(chainParams.chainFileName, 0, chainParams.numRuns));
  std::vector<int> generations;
  for (std::string line; file && generations.size() < 2 && ReadLine(file.get(), line);) {
    const auto generation = common::ParseNumber<int>(line.substr(0, line.find('\t')));
    if (generation) generations.push_back(*generation);
  }
  return generations.size() < 2 ? 0 : generations[1] - generations[0];
}

constexpr std::string_view kLastSampleNote = "generation of the last sample: ";

// -1 when an older version saved the state.
int LastSampleIn(const std::vector<std::string>& notes) {
  for (const std::string& note : notes) {
    if (!note.starts_with(kLastSampleNote)) continue;
    return common::ParseNumber<int>(note.substr(kLastSampleNote.size())).value_or(-1);
  }
  return -1;
}

bool ComparesRuns() { return chainParams.mcmcDiagn && chainParams.numRuns > 1; }

// The diagnostics go on with the samples of the earlier run. A relative burn-in is a share of all
// samples, which only makes sense when they lie equally close.
Status CheckSampleFreq() {
  const int sampleFreq = ComparesRuns() && chainParams.relBurnin ? EarlierSampleFreq() : 0;
  if (sampleFreq == 0 || sampleFreq == chainParams.sampleFreq) return NO_ERROR;
  return Refuse("You have to use the same sampling frequency as in the old run to %s\n",
                chainParams.isSS ? "append to the SS run" : "use relative burnin");
}

}  // namespace

std::string LastSampleNote(const RunFiles& files) {
  return std::string(kLastSampleNote) + std::to_string(files.lastSample);
}

Status TakeOverFiles(const CheckPointInfo& earlier, RunFiles& files, SampledSplits& splits,
                     SteppingStones* steps) {
  EarlierResults results;
  results.lastGeneration = earlier.generation;
  results.lastSample = LastSampleIn(earlier.notes);
  if (steps != nullptr) results.lastStep = steps->NumFinishedSteps();
  if (IsRoot() && CheckSampleFreq() != NO_ERROR) return ERROR;
  if (ReusePreviousResults(files, results) != NO_ERROR) return ERROR;
  if (IsRoot() && ComparesRuns() && splits.AddEarlierSamples() != NO_ERROR) return ERROR;
  return steps == nullptr ? NO_ERROR : steps->TakeOver(results);
}

}  // namespace kestrel
