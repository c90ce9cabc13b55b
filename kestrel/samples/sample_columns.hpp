#pragma once

#include <functional>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// Neighbouring columns of the .p file: their names for the header, and their texts for a state.
// Header and rows walk the same list, so they always fit.
struct SampleColumns {
  std::vector<std::string> names;
  std::function<std::vector<std::string>(const ChainState& state)> values;
};

// Whether a parameter's values are sampled: trees have files of their own, fixed values need none.
bool HasColumns(const Param& param);

// The columns of the current analysis, after generation and log likelihood. Made when a run starts,
// once it has its division engines.
std::vector<SampleColumns> InitPrintParams();

std::string SampleHeader(const std::vector<SampleColumns>& columns);
// Adds the sample to `text`. ERROR after a message when a value isn't a finite number: the readers
// of the file would lose the rows before it.
Status SampleRow(const std::vector<SampleColumns>& columns, int generation, const ChainState& state,
                 KesFlt lnL, std::string& text);

// Prints both copies of a parameter's values, for whoever looks for a fault.
void PrintParamValues(const Param* param, int slot, const char* label);

}  // namespace kestrel
