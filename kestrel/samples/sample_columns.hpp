#pragma once

#include <functional>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

// What stands in the .p file: a name for the header and the text of the value in a chain's current
// state. Header and rows walk the same list, so they always fit.
struct SampleColumn {
  std::string name;
  std::function<std::string(int chain)> value;
};

// The columns of the current analysis, after generation and log likelihood. Made when a run starts.
std::vector<SampleColumn> InitPrintParams();

std::string SampleHeader(const std::vector<SampleColumn>& columns);
std::string SampleRow(const std::vector<SampleColumn>& columns, int generation, int chain,
                      KesFlt lnL);

}  // namespace kestrel
