#include "kestrel/summary/sample_origin.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <sstream>
#include <vector>

#include "common/format.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/mcmc/analysis_notes.hpp"
#include "kestrel/mcmc/step_powers.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/checkpoint.hpp"

namespace kestrel {
namespace {

using common::Format;

// The run that wrote the last samples of a file; "" where the file doesn't say.
std::string LastId(const std::string& fileName) {
  const File file = TestOpenTextFileR(fileName);
  std::string id;
  for (std::string line; file && ReadLine(file.get(), line);) {
    if (line.starts_with("[ID:")) id = line;
  }
  return id;
}

// The powers in an .ss file, [step - 1]. Only the last run counts.
std::vector<KesFlt> ReadPowers(const std::string& fileName) {
  const File file = TestOpenTextFileR(fileName);
  std::vector<KesFlt> powers;
  for (std::string line; file && ReadLine(file.get(), line);) {
    std::istringstream words(line);
    std::size_t step = 0;
    KesFlt power = 0.0;
    if (line.starts_with("[ID:")) powers.clear();
    if (words >> step >> power && step == powers.size() + 1) powers.push_back(power);
  }
  return powers;
}

// As far as the file gives their digits.
bool AreAsPlanned(const std::vector<KesFlt>& powers, const ChainParams& plan) {
  if (static_cast<int>(powers.size()) > plan.numStepsSS) return NO;
  for (std::size_t i = 0; i < powers.size(); ++i) {
    const KesFlt planned = PowerOfStep(static_cast<int>(i) + 1, plan).power;
    if (std::abs(planned - powers[i]) > 6e-5) return NO;
  }
  return YES;
}

// The powers are quantiles of Beta(alpha, 1): the roots of evenly spaced numbers. A middle one
// tells most about alpha.
KesFlt AlphaBehind(const std::vector<KesFlt>& powers) {
  const auto middle =
      std::ranges::min_element(powers, {}, [](KesFlt power) { return std::abs(power - 0.5); });
  const int index = static_cast<int>(middle - powers.begin());
  const int count = chainParams.numStepsSS;
  const int height = chainParams.startFromPriorSS ? index : count - 1 - index;
  return std::log(height / static_cast<KesFlt>(count)) / std::log(*middle);
}

// The setting that makes the difference.
std::string FindDifference(const std::vector<KesFlt>& powers) {
  const int count = static_cast<int>(powers.size());
  const auto yesOrNo = [](bool value) { return value ? "Yes" : "No"; };
  const bool startsFromPrior = powers[0] == 0.0 && count > 1;
  if (startsFromPrior != chainParams.startFromPriorSS) {
    return Format("fromprior was %s, now it is %s", yesOrNo(startsFromPrior),
                  yesOrNo(chainParams.startFromPriorSS));
  }
  ChainParams plan = chainParams;
  plan.numStepsSS = count;
  const bool isComplete = !startsFromPrior && powers.back() == 0.0;
  if (count != chainParams.numStepsSS && (isComplete || AreAsPlanned(powers, plan))) {
    return Format("nsteps was %d, now it is %d", count, chainParams.numStepsSS);
  }
  return Format("alpha was %.3g, now it is %.3g", AlphaBehind(powers), chainParams.alphaSS);
}

std::filesystem::file_time_type TimeOf(const std::string& fileName) {
  std::error_code error;
  const auto time = std::filesystem::last_write_time(settings.workingDir + fileName, error);
  return error ? std::filesystem::file_time_type::min() : time;
}

}  // namespace

Status RefuseStepSamples(const std::string& baseName, const std::string& fileName) {
  const std::string id = LastId(baseName + ".ss");
  if (id.empty() || LastId(fileName) != id) return NO_ERROR;
  PrintMessage("The samples in file \"%s\" come from a stepping-stone run, most of them not\n",
               fileName.c_str());
  return Refuse("from the posterior distribution. Only the command 'sumss' can summarize them.\n");
}

Status CompareWithSteps(const std::string& baseName, const std::string& fileName) {
  const std::string stepFile = baseName + ".ss";
  const std::string id = LastId(stepFile);
  const std::string idOfSamples = LastId(fileName);
  if (!id.empty() && !idOfSamples.empty() && id != idOfSamples) {
    return Refuse("The samples in file \"%s\" aren't those of the stepping-stone run in \"%s\"\n",
                  fileName.c_str(), stepFile.c_str());
  }
  const std::vector<KesFlt> powers = ReadPowers(stepFile);
  if (powers.empty() || AreAsPlanned(powers, chainParams)) return NO_ERROR;
  PrintMessage("The present settings don't plan the steps of the run in file \"%s\":\n",
               stepFile.c_str());
  PrintMessage("   %s\n", FindDifference(powers).c_str());
  return Refuse("Set them with 'ssp' as they were in the run.\n");
}

Status CompareWithBurnin(const std::string& baseName, int generation) {
  if (TestOpenTextFileR(baseName + ".ss") == nullptr) return NO_ERROR;
  const std::string name = std::string(kFirstStepNote) + ": ";
  for (const std::string& note : ReadCheckPointNotes(baseName + ".ckp")) {
    if (!note.starts_with(name) || note == name + std::to_string(generation)) continue;
    PrintMessage("The run took its first step after generation %s, not after %d.\n",
                 note.substr(name.size()).c_str(), generation);
    return Refuse("Set 'burninss' with 'ssp' as it was in the run.\n");
  }
  return NO_ERROR;
}

void TellOfNewerSamples(const std::string& baseName, const std::string& fileName) {
  const std::string ending = fileName.substr(fileName.rfind('.'));
  for (const char* const kind : {"", ".run1", ".tree1", ".tree1.run1"}) {
    std::string other = baseName;
    other.append(kind).append(ending);
    if (TimeOf(other) <= TimeOf(fileName)) continue;
    PrintMessage("NOTE: The samples in file \"%s\" are newer. To summarize them, set the numbers\n",
                 other.c_str());
    PrintMessage("   of runs and trees to those of their run.\n");
  }
}

}  // namespace kestrel
