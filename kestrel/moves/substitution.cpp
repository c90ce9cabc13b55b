/*
 * Proposes new values for substitution parameters and for rates over sites, divisions and genes.
 * Each move asks the current state for a changeable row and hands a value or a set of shares to a
 * step function, along with the attempt that carries seed, tuning and proposal ratio. Parameters
 * that are not shares themselves, such as a ratio or weighted rates, are turned into shares first
 * and back afterwards.
 */
#include "kestrel/moves/substitution.hpp"

#include <array>
#include <numeric>
#include <span>
#include <vector>

#include "kestrel/model/parameter_types.hpp"
#include "kestrel/moves/value_steps.hpp"

namespace kestrel {
namespace {

constexpr KesFlt kMinShare = 1e-6F;

Range SwitchRateRange(const Param& param) { return BoundsOr({0.01, 1000.0}, PriorOf(param)); }

// Returns a reference into the row, so the step that gets it changes the state itself.
KesFlt& OneOf(std::span<KesFlt> values, Seed& seed) {
  return values[RandomIndex(static_cast<int>(values.size()), seed)];
}

// Rates of divisions or genes, whose mean over all sites stays the same. `changeShares` gets the
// share of each in the sum over all sites, and that sum. A division without sites keeps its rate.
template <class ChangeShares>
void ChangeMultipliers(Try& attempt, ChangeShares changeShares) {
  // With weights 100 and 300 and rates 2 and 2/3 the sum is 400 and the shares are 0.5 each. New
  // shares of 0.25 and 0.75 give rates 0.25 * 400 / 100 = 1 and 0.75 * 400 / 300 = 1, and the
  // weighted sum is 400 again.
  const ParamRow row = attempt.now.Change(attempt.param);
  const std::span<KesFlt> weights = row.subValues.first(row.values.size());
  const KesFlt sum = std::inner_product(weights.begin(), weights.end(), row.values.begin(), 0.0);
  std::vector<std::size_t> divisions;
  std::vector<KesFlt> shares;
  for (std::size_t i = 0; i < weights.size(); ++i) {
    // Leaving these out also keeps the division by the weight below from meeting a zero.
    if (weights[i] == 0.0) continue;
    divisions.push_back(i);
    shares.push_back(weights[i] * row.values[i] / sum);
  }
  // A single share is bound to be 1, so there is nothing to change.
  if (shares.size() < 2) {
    attempt.abortMove = YES;
    return;
  }
  changeShares(shares, sum);
  for (std::size_t i = 0; i < shares.size(); ++i) {
    row.values[divisions[i]] = shares[i] * sum / weights[divisions[i]];
  }
}

}  // namespace

void Move_Tratio_Dir(Try& attempt) {
  KesFlt& ratio = attempt.now.Change(attempt.param).values[0];
  // A ratio of 3 becomes shares 0.75 and 0.25, whose quotient is the ratio again.
  std::array<KesFlt, 2> shares = {ratio / (1.0 + ratio), 1.0 / (1.0 + ratio)};
  DrawShares(shares, attempt.tuning[0], kMinShare, attempt);
  ratio = shares[0] / shares[1];
}

void Move_Revmat_Dir(Try& attempt) {
  const std::span<KesFlt> rates = attempt.now.Change(attempt.param).values;
  // The tuning value counts per rate: 2.0 with six rates passes on 12.
  DrawShares(rates, attempt.tuning[0] * static_cast<KesFlt>(rates.size()), kMinShare, attempt);
}

void Move_Revmat_Slider(Try& attempt) {
  SlideTwoShares(attempt.now.Change(attempt.param).values, kMinShare, attempt);
}

void Move_Statefreqs(Try& attempt) {
  const std::span<KesFlt> freqs = attempt.now.Change(attempt.param).subValues;
  DrawShares(freqs, attempt.tuning[0] * static_cast<KesFlt>(freqs.size()), kMinShare, attempt);
}

void Move_Statefreqs_Slider(Try& attempt) {
  SlideTwoShares(attempt.now.Change(attempt.param).subValues, kMinShare, attempt);
}

void Move_StatefreqsSymDirMultistate(Try& attempt) {
  const std::vector<MultistateFreqs>& characters = attempt.param.sympi;
  if (characters.empty()) {
    attempt.abortMove = YES;
    return;
  }
  const int picked = RandomIndex(static_cast<int>(characters.size()), attempt.seed);
  // Only the frequencies of the picked character change; they are a slice of the row that starts
  // at its offset. The tuning value is not scaled by the number of states here, unlike in
  // Move_Statefreqs.
  const auto& [offset, numStates, ordering] = characters[picked];
  const std::span<KesFlt> freqs = attempt.now.Change(attempt.param).stdStateFreqs;
  DrawShares(freqs.subspan(offset, numStates), attempt.tuning[0], 1e-4, attempt);
}

void Move_Beta(Try& attempt) {
  MultiplyValue(attempt.now.Change(attempt.param).values[0],
                BoundsOr({1e-6F, 100.0}, PriorOf(SettingsOf(attempt.param), kSymDirPr)), attempt);
}

void Move_GammaShape_M(Try& attempt) {
  MultiplyValue(attempt.now.Change(attempt.param).values[0],
                Within({1e-4F, 200.0}, PriorOf(attempt.param)), attempt);
}

void Move_Pinvar(Try& attempt) {
  // Slides rather than multiplies, since a multiplication could never leave a value of 0.
  SlideValue(attempt.now.Change(attempt.param).values[0],
             BoundsOr({0.0, 1.0}, PriorOf(attempt.param)), attempt);
}

void Move_Adgamma(Try& attempt) {
  SlideValue(attempt.now.Change(attempt.param).values[0],
             BoundsOr({-1.0, 1.0}, PriorOf(attempt.param)), attempt);
}

void Move_SwitchRate(Try& attempt) {
  SlideValue(OneOf(attempt.now.Change(attempt.param).values, attempt.seed),
             SwitchRateRange(attempt.param), attempt);
}

void Move_SwitchRate_M(Try& attempt) {
  MultiplyValue(OneOf(attempt.now.Change(attempt.param).values, attempt.seed),
                SwitchRateRange(attempt.param), attempt);
}

void Move_RateMult_Dir(Try& attempt) {
  ChangeMultipliers(attempt, [&attempt](std::span<KesFlt> shares, KesFlt sum) {
    // The tuning value and, in the slider below, the least share refer to the weighted sum: for a
    // sum of 400 the concentration is 400 times the tuning value and the least share 1e-6 / 400.
    DrawShares(shares, attempt.tuning[0] * sum, kMinShare, attempt);
  });
}

void Move_RateMult_Slider(Try& attempt) {
  ChangeMultipliers(attempt, [&attempt](std::span<KesFlt> shares, KesFlt sum) {
    SlideTwoShares(shares, kMinShare / sum, attempt);
  });
}

void Move_GeneRate_Dir(Try& attempt) {
  ChangeMultipliers(attempt, [&attempt](std::span<KesFlt> shares, KesFlt /*sum*/) {
    DrawShares(shares, attempt.tuning[0], kMinShare, attempt);
  });
}

void Move_Aamodel(Try& attempt) {
  const ParamRow row = attempt.now.Change(attempt.param);
  const int numModels = static_cast<int>(row.subValues.size());
  const int former = static_cast<int>(row.values[0]);
  const int other = RandomIndex(numModels - 1, attempt.seed);
  // Skips the former model: with 5 models and former 2, the draws 0 to 3 mean 0, 1, 3 and 4. Going
  // back is as likely as going there, so the proposal ratio needs no term.
  row.values[0] = other < former ? other : other + 1;
}

}  // namespace kestrel
