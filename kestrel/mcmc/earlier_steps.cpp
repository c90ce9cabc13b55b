/*
 * Works out from the files of a stepping-stone run which plan it followed and how far it came.
 * ReadPowers collects the powers, FindDifference compares them with the present plan and names one
 * setting that explains a mismatch, and FitsSchedule checks a number of finished steps against the
 * generations in the files. An unfinished run is no mismatch, since its powers only have to match
 * the start of the plan.
 */
#include "kestrel/mcmc/earlier_steps.hpp"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "common/format.hpp"
#include "common/parse_number.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/mcmc/step_powers.hpp"
#include "kestrel/mcmc/step_schedule.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;

// As far as the file gives their digits.
bool AreAsPlanned(const std::vector<KesFlt>& powers, const ChainParams& plan) {
  if (static_cast<int>(powers.size()) > plan.numStepsSS) return NO;
  for (std::size_t i = 0; i < powers.size(); ++i) {
    const KesFlt planned = PowerOfStep(static_cast<int>(i) + 1, plan).power;
    // Rounding to four decimals moves a power by at most 5e-5, so the limit lies just above that.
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
  // Solves power = (height / count)^(1 / alpha) for alpha. Of 50 steps that don't start from the
  // prior, index 11 has height 38; a power of 0.5035 then gives ln 0.76 / ln 0.5035 = -0.274 /
  // -0.686 = 0.4. The list must not be empty.
  return std::log(height / static_cast<KesFlt>(count)) / std::log(*middle);
}

int LastGeneration(const std::string& fileName) {
  const File file = TestOpenTextFileR(fileName);
  int last = 0;
  for (std::string line; file && ReadLine(file.get(), line);) {
    // Headings and other lines without a leading number keep the last value. A missing file gives
    // 0.
    last = common::ParseNumber<int>(line.substr(0, line.find('\t'))).value_or(last);
  }
  return last;
}

}  // namespace

std::vector<KesFlt> ReadPowers(const std::string& fileName) {
  const File file = TestOpenTextFileR(fileName);
  std::vector<KesFlt> powers;
  for (std::string line; file && ReadLine(file.get(), line);) {
    std::istringstream words(line);
    std::size_t step = 0;
    KesFlt power = 0.0;
    if (line.starts_with("[ID:")) powers.clear();
    // Only the next step in order is taken, so after two powers a line has to begin with 3.
    // Headings fail to parse and are passed over.
    if (words >> step >> power && step == powers.size() + 1) powers.push_back(power);
  }
  return powers;
}

std::string FindDifference(const std::vector<KesFlt>& powers) {
  if (powers.empty() || AreAsPlanned(powers, chainParams)) return "";
  const int count = static_cast<int>(powers.size());
  const auto yesOrNo = [](bool value) { return value ? "Yes" : "No"; };
  // With a single step a power of 0 tells nothing about the direction, because a run towards the
  // prior ends there too.
  const bool startsFromPrior = powers[0] == 0.0 && count > 1;
  if (startsFromPrior != chainParams.startFromPriorSS) {
    return Format("fromprior was %s, now it is %s", yesOrNo(startsFromPrior),
                  yesOrNo(chainParams.startFromPriorSS));
  }
  // Tries the old number of steps with all other present settings. If the powers fit then, or the
  // run had reached its end at 0, the number of steps explains the difference; otherwise alpha is
  // left.
  ChainParams plan = chainParams;
  plan.numStepsSS = count;
  const bool isComplete = !startsFromPrior && powers.back() == 0.0;
  if (count != chainParams.numStepsSS && (isComplete || AreAsPlanned(powers, plan))) {
    return Format("nsteps was %d, now it is %d", count, chainParams.numStepsSS);
  }
  return Format("alpha was %.3g, now it is %.3g", AlphaBehind(powers), chainParams.alphaSS);
}

bool FitsSchedule(int numSteps, int savedGeneration, const std::string& samples) {
  const StepSchedule schedule = MakeSchedule();
  if (schedule.length == 0) return YES;  // refused when the steps are planned
  const auto stepsUntil = [&schedule](int generation) {
    // With 100 initial generations and steps of 50, generation 230 lies behind 130 / 50 = 2 whole
    // steps. The clamp gives 0 for a generation still in the initial part.
    return std::clamp((generation - schedule.initial) / schedule.length, 0, chainParams.numStepsSS);
  };
  // The run ended somewhere between its last saved state and its last sample. In the same example,
  // a last sample at 310 allows 2 to 4 steps.
  return stepsUntil(savedGeneration) <= numSteps && numSteps <= stepsUntil(LastGeneration(samples));
}

}  // namespace kestrel
