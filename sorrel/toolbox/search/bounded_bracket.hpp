#pragma once

#include <algorithm>

#include "sorrel/numerics/line_search.hpp"

namespace sorrel {

// BracketMinimum for a function that is only known between two bounds. Beyond them it has the value
// that it has there.
template <class Function, class Report = NoReport>
Bracket BracketBetween(double lower, double upper, double a, double b, const Function& f,
                       const Report& report = {}) {
  const auto within = [&](double x) { return std::clamp(x, lower, upper); };
  Bracket bracket = BracketMinimum(
      a, b, [&](double x) { return f(within(x)); }, report);
  for (double* const x : {&bracket.a, &bracket.b, &bracket.c}) *x = within(*x);
  return bracket;
}

}  // namespace sorrel
