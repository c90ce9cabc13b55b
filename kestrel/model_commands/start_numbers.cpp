/*
 * Turns the numbers of one setting into start values of a parameter. The constructor lays out the
 * blocks that the parameter can take, and each call of Take reads one number under the bounds of
 * its place and appends it to numbers_, a flat list that runs across the blocks. Store then judges
 * the list as a whole, brings it to the sums it needs and writes it to the chains. It has to come
 * last, since the count and the sums can only be judged on the finished list.
 */
#include "kestrel/model_commands/start_numbers.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "kestrel/base/printing.hpp"
#include "kestrel/model/clock_rate_start.hpp"
#include "kestrel/model/derived_values.hpp"
#include "kestrel/model/parameter_types.hpp"

namespace kestrel {
namespace {

// Classes of omegas are in order, those of sites under purifying selection up to 1.
Bounds OmegaBounds(const Param& param, std::span<const KesFlt> before) {
  // Here the omegas merely may not fall: after 0.1 and 0.5 the next one has to be at least 0.5.
  if (param.paramId >= kOmegaM3) return {before.empty() ? 0.0 : before.back(), kInfinity};
  const ModelParams& settings = SettingsOf(param);
  const Prior positive = PriorOf(settings, kNy98Omega3Pr);
  // The first of three classes. With a fixed prior its upper bound of 1 is lifted.
  if (before.empty()) return {0.0, PriorOf(settings, kNy98Omega1Pr).Is(kFixed) ? kInfinity : 1.0};
  // The second class is neutral, so that nothing but 1 is accepted.
  if (before.size() == 1) return {1.0, 1.0};
  if (positive.Is(kFixed)) return {};  // the user fixed it, wherever that is
  if (!positive.Is(kUniform)) return {1.0, kInfinity};
  // The prior may begin below 1, but this class may not: a uniform prior from 0.5 to 10 gives the
  // bounds 1 and 10.
  return {std::max(1.0, positive.numbers[0]), positive.numbers[1]};
}

// Numbers that have their sum but for rounding stay as they are. NO when all are 0.
bool Scale(std::span<KesFlt> numbers, KesFlt sum, KesFlt target) {
  // This also keeps the divisions below from a sum of 0.
  if (sum <= 0.0) return NO;
  if (std::abs(sum / target - 1.0) < 1e-10) return YES;
  // The ratios stay: 1, 1, 2 with the target 1 become 0.25, 0.25, 0.5.
  for (KesFlt& number : numbers) number *= target / sum;
  return YES;
}

}  // namespace

StartNumbers::StartNumbers(const Param& param) : param_(&param) {
  if (param.paramType == PARAM_STATEFREQ) {
    TakeStateFreqs();
  } else if (param.paramType == PARAM_OMEGA) {
    TakeOmegas();
  } else if (param.nValues > 0) {
    blocks_ = {{kValues, 0, param.nValues, {param.min, param.max}}};
    if (param.nIntValues > 0) blocks_.push_back({kIntValues, 0, param.nIntValues, {}});
    // The rates are kept as shares of 1, so the user may give them on any scale.
    if (param.paramType == PARAM_REVMAT) shares_ = {{0, param.nValues}};
  }
}

void StartNumbers::TakeStateFreqs() {
  const Param& param = *param_;
  const Bounds bounds = {param.min, param.max};
  if (SettingsOf(param).dataType != STANDARD) {
    // The values are the numbers of the prior.
    blocks_ = {{kValues, param.nValues, param.nSubValues, bounds}};
    // Shares count places in numbers_, not in the row. The block begins at nValues in the row, but
    // its first number is number 0 of the list.
    shares_ = {{0, param.nSubValues}};
    return;
  }
  // Without blocks TakesAny is false, and the command refuses the setting.
  if (param.nValues == 0) return;
  blocks_ = {{kValues, 0, param.nValues, bounds}};
  // The frequencies of binary characters follow from the value.
  const int derived = param.hasBinaryStd ? 2 * ModelOf(param).numBetaCats : 0;
  if (param.nStdStateFreqs == derived) return;
  // The block skips the derived frequencies at the front of the row, so the user doesn't give
  // them. The lower bound keeps each frequency above 0.
  blocks_.push_back({kStdStateFreqs, derived, param.nStdStateFreqs - derived, {1e-30, 1.0}});
  for (const MultistateFreqs& character : param.sympi) {
    // An offset counts from the front of the row, and the list has the values first and lacks the
    // derived part. With 1 value and 5 beta categories 10 frequencies are derived, so a character
    // of 3 states at offset 10 has the numbers 1 to 3.
    shares_.push_back({param.nValues + character.offset - derived, character.numStates});
  }
}

void StartNumbers::TakeOmegas() {
  const Param& param = *param_;
  const Bounds bounds = {param.min, param.max};
  if (param.paramId >= kOmegaM10) {
    // The omegas follow from the shapes of their distributions, which are among the sub-values.
    blocks_ = {{kValues, 0, param.nValues + param.nSubValues, bounds}};
    shares_ = {{2 * param.nValues, 2}};  // M10SubValues::freqs, behind the omegas and their classes
    return;
  }
  blocks_ = {{kValues, 0, param.nValues, bounds}};
  if (param.nSubValues == 0) return;
  const int numClasses = param.nSubValues / 2;
  // Only the first half of the sub-values is taken from the user, one frequency for each class.
  blocks_.push_back({kValues, param.nValues, numClasses, {0.0, 1.0}});
  shares_ = {{param.nValues, numClasses}};
}

int StartNumbers::CountUpTo(std::size_t block) const {
  int count = 0;
  for (std::size_t i = 0; i < block; ++i) count += blocks_[i].count;
  return count;
}

// Some bounds depend on the numbers already taken, so they are found anew for each number and not
// stored with the block.
Bounds StartNumbers::NextBounds(const Block& block) const {
  if (block.row == kIntValues) {
    // Groups are numbered in the order in which they appear.
    const std::span<const KesFlt> groups = std::span(numbers_).subspan(param_->nValues);
    // The first group has to be 0, and a new one may be at most one above the highest so far:
    // after 0, 1, 0 the bounds are 0 and 2.
    return {0.0, groups.empty() ? 0.0 : 1.0 + *std::ranges::max_element(groups)};
  }
  const bool isClass = param_->paramId >= kOmegaNy98 && param_->paramId < kOmegaM10;
  // Only the omegas themselves are ordered. They form the first block, so numbers_ holds nothing
  // but omegas at this point.
  return isClass && block.from == 0 ? OmegaBounds(*param_, numbers_) : block.bounds;
}

Status StartNumbers::Take(const std::string& tkn, bool isNegative) {
  const int position = static_cast<int>(numbers_.size());
  // Finds the block in which the next number falls. With blocks of 3 and 2, number 3 opens the
  // second, and a sixth number finds none and is refused.
  std::size_t block = 0;
  while (block < blocks_.size() && position >= CountUpTo(block + 1)) ++block;
  if (block == blocks_.size()) {
    return Refuse("Only %d values were expected for parameter '%s'\n", position,
                  param_->name.c_str());
  }
  const std::optional<KesFlt> number = ReadValue(tkn, isNegative, NextBounds(blocks_[block]));
  if (!number) return ERROR;
  numbers_.push_back(*number);
  return NO_ERROR;
}

// Groups are matched after the rescaling, as means of rates that add up to 1 do so too. An error
// in a later chain leaves the earlier ones with their new values.
Status StartNumbers::Store(std::span<const int> chains) {
  if (CheckCount() != NO_ERROR || Rescale() != NO_ERROR) return ERROR;
  if (param_->paramId == kRevmatMixed) MatchGroups();
  for (const int chain : chains) {
    if (param_->paramType == PARAM_CLOCKRATE && SetClockRate(chain) != NO_ERROR) return ERROR;
    Write(chain);
    // Derived values are computed from the parameter's own, so they are refreshed once these are
    // written.
    EditableState state(chain, 0);
    RefreshDerived(*param_, state);
  }
  return NO_ERROR;
}

// The block that was begun last must be complete.
Status StartNumbers::CheckCount() const {
  const int position = static_cast<int>(numbers_.size());
  // Ends at the first block that reaches the position; Take lets no number in beyond the last.
  // With blocks of 6 and 6, 6 numbers pass, while 8 give "Expected 6 values but only found 2".
  std::size_t block = 0;
  while (position > CountUpTo(block + 1)) ++block;
  if (position == CountUpTo(block + 1)) return NO_ERROR;
  return Refuse("Expected %d values but only found %d values for parameter '%s'\n",
                blocks_[block].count, position - CountUpTo(block), param_->name.c_str());
}

// Brings the numbers to the sums that proposals keep.
Status StartNumbers::Rescale() {
  const std::span<KesFlt> numbers(numbers_);
  bool isScaled = YES;
  for (const auto& [from, count] : shares_) {
    // CheckCount has made sure that a block is either complete or absent, so shares that begin
    // within the list also end within it.
    if (from >= static_cast<int>(numbers.size())) continue;  // left out
    const std::span<KesFlt> shares = numbers.subspan(from, count);
    isScaled = isScaled && Scale(shares, std::accumulate(shares.begin(), shares.end(), 0.0), 1.0);
  }
  if (param_->paramType == PARAM_RATEMULT || param_->paramType == PARAM_GENETREERATE) {
    // The mean over all sites is 1. A multiplier that stands alone has no weight.
    std::vector<KesFlt> weights(numbers.size(), 1.0);
    if (param_->nSubValues > 0) {
      std::copy_n(GetParamSubVals(*param_, 0, 0).begin(), weights.size(), weights.begin());
    }
    // The weighted sum has to equal the sum of the weights. Rates 1 and 3 with weights 100 and 300
    // give 1000 instead of 400, so both are multiplied by 0.4 and become 0.4 and 1.2.
    isScaled =
        Scale(numbers, std::inner_product(weights.begin(), weights.end(), numbers.begin(), 0.0),
              std::accumulate(weights.begin(), weights.end(), 0.0));
  }
  if (isScaled) return NO_ERROR;
  return Refuse("The values of parameter '%s' must not all be 0\n", param_->name.c_str());
}

// The rates of a group are equal. Where the groups were left out, equal rates form one.
void StartNumbers::MatchGroups() {
  const std::size_t numRates = param_->nValues;
  if (numbers_.size() == numRates) {
    std::vector<KesFlt> rates;
    for (std::size_t i = 0; i < numRates; ++i) {
      const auto found = std::ranges::find(rates, numbers_[i]);
      // For a rate not seen before, the distance to the end is the next free group number. The
      // rates 0.1, 0.2, 0.1 get the groups 0, 1, 0.
      numbers_.push_back(static_cast<KesFlt>(found - rates.begin()));
      if (found == rates.end()) rates.push_back(numbers_[i]);
    }
    return;
  }
  // The means need the rates as given, while the loop overwrites them. Rates 0.1, 0.3, 0.6 in
  // groups 0, 0, 1 become 0.2, 0.2, 0.6.
  const std::vector<KesFlt> rates(numbers_.begin(), numbers_.begin() + numRates);
  for (std::size_t i = 0; i < numRates; ++i) {
    KesFlt sum = 0.0;
    int size = 0;
    for (std::size_t j = 0; j < numRates; ++j) {
      if (numbers_[numRates + j] != numbers_[numRates + i]) continue;
      sum += rates[j];
      ++size;
    }
    numbers_[i] = sum / size;
  }
}

// Calibrated trees have to agree with the rate.
Status StartNumbers::SetClockRate(int chain) const {
  KesFlt& rate = GetParamVals(*param_, chain, 0)[0];
  const KesFlt former = rate;
  if (UpdateClockRate(chain, numbers_[0]) == NO_ERROR) return NO_ERROR;
  // A refused rate leaves the chain with the one it had.
  rate = former;
  return ERROR;
}

void StartNumbers::Write(int chain) const {
  auto number = numbers_.begin();
  for (const auto& [row, from, count, bounds] : blocks_) {
    // The blocks from here on were left out, and the chain keeps what it has there.
    if (number == numbers_.end()) return;
    if (row == kIntValues) {
      std::transform(number, number + count, GetParamIntVals(*param_, chain, 0).begin(),
                     [](KesFlt value) { return static_cast<int>(value); });
    } else {
      // The whole row is used from the parameter's place on, because a block may lie in the
      // sub-values or reach into them.
      const std::span<KesFlt> target =
          row == kStdStateFreqs ? GetParamStdStateFreqs(*param_, chain, 0)
                                : chainStates.paramValues.Row(chain, 0).subspan(param_->valuesAt);
      std::copy_n(number, count, target.begin() + from);
    }
    number += count;
  }
}

}  // namespace kestrel
