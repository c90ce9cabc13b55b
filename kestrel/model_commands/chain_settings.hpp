#pragma once

#include <optional>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The part "(run,chain)" of a setting that chains may have to themselves. Either number may be left
// out for all.
class ChainSelection {
 public:
  // A token from the '(' to the ')', which an '=' must follow. ERROR after a message.
  Status TakeToken(const std::string& tkn);

  std::vector<int> Chains() const;  // counted over all runs

 private:
  Status TakeNumber(const std::string& tkn);

  int run_ = -1;  // from 0, -1 for all
  int chain_ = -1;
  bool foundComma_ = NO;
};

struct Bounds {
  KesFlt min = 0.0;
  KesFlt max = kInfinity;
};

// The number that a token spells. None, after a message, when it lies outside the bounds. A number
// that was rounded when it was written may miss a bound by its last digit: it gets the bound.
std::optional<KesFlt> ReadValue(const std::string& tkn, bool isNegative, const Bounds& bounds);

}  // namespace kestrel
