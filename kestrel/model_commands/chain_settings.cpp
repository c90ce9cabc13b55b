/*
 * Reads the optional '(run,chain)' part of a setting and the number given to it. TakeToken moves
 * on by parser.expecting, which must be set before the first token, and Chains turns the selection
 * into chain numbers over all runs.
 */
#include "kestrel/model_commands/chain_settings.hpp"

#include <algorithm>
#include <cmath>

#include "common/parse_number.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {

Status ChainSelection::TakeToken(const std::string& tkn) {
  switch (parser.expecting) {
    case Expecting(TOKEN_LEFTPAREN):
      *this = {};
      // A comma right away leaves out the run, a ')' after the comma the chain: '(,2)' is chain 2
      // of all runs.
      parser.expecting = Expecting(TOKEN_NUMBER) | Expecting(TOKEN_COMMA);
      return NO_ERROR;
    case Expecting(TOKEN_NUMBER):
      return TakeNumber(tkn);
    case Expecting(TOKEN_COMMA):
      foundComma_ = YES;
      parser.expecting = Expecting(TOKEN_NUMBER) | Expecting(TOKEN_RIGHTPAREN);
      return NO_ERROR;
    case Expecting(TOKEN_RIGHTPAREN):
      parser.expecting = Expecting(TOKEN_EQUALS);
      return NO_ERROR;
    default:
      return ERROR;
  }
}

Status ChainSelection::TakeNumber(const std::string& tkn) {
  const int most = foundComma_ ? chainParams.numChains : chainParams.numRuns;
  const int number = ReadInteger(tkn).value_or(0);
  // When resuming, a chain beyond the current number is accepted and selects nothing: with 2
  // chains, '(1,4)' makes Chains empty.
  const bool isLeftOut = foundComma_ && chainParams.isResuming && number > most;
  if (number < 1 || (number > most && !isLeftOut)) {
    return Refuse("%s index is out of range (min=1; max=%d)\n", foundComma_ ? "Chain" : "Run",
                  most);
  }
  (foundComma_ ? chain_ : run_) = number - 1;
  parser.expecting = Expecting(foundComma_ ? TOKEN_RIGHTPAREN : TOKEN_COMMA);
  return NO_ERROR;
}

std::vector<int> ChainSelection::Chains() const {
  std::vector<int> chains;
  for (int run = 0; run < chainParams.numRuns; ++run) {
    for (int chain = 0; chain < chainParams.numChains; ++chain) {
      if ((run_ >= 0 && run != run_) || (chain_ >= 0 && chain != chain_)) continue;
      // With 4 chains, chain 3 of run 2 is 1 * 4 + 2 = 6.
      chains.push_back(run * chainParams.numChains + chain);
    }
  }
  return chains;
}

std::optional<KesFlt> ReadValue(const std::string& tkn, bool isNegative, const Bounds& bounds) {
  constexpr KesFlt kRounding = 1e-14;
  const auto& [min, max] = bounds;
  const std::optional<KesFlt> number = common::ParseNumber<KesFlt>(tkn);
  const KesFlt value = isNegative ? -number.value_or(0.0) : number.value_or(0.0);
  // The slack grows with the bound: about 1e-12 at 100, none at 0. A token that is no number gets
  // the same message.
  if (!number || value < min - kRounding * std::abs(min) ||
      value > max + kRounding * std::abs(max)) {
    PrintMessage("The value is out of range (min = %f; max = %f)\n", min, max);
    return std::nullopt;
  }
  return std::clamp(value, min, max);
}

}  // namespace kestrel
