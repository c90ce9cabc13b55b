#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kestrel/base/summary_statistics.hpp"
#include "kestrel/base/types.hpp"

namespace kestrel {

// The samples of the last block of the .p files of an analysis. All runs have the same columns and
// the same number of rows.
struct ParameterSamples {
  std::vector<std::string> headers;
  int numRuns = 0;
  int numRows = 0;
  std::vector<KesFlt> values;  // [column][run][row]

  int headerLine = 0;  // in the last file, counted from 1
  int burnin = 0;      // rows left out behind it

  std::span<const KesFlt> Column(int column, int run) const;
  RunValues Runs(int column) const;
};

// What is left out at the start of each run: the burn-in of chainParams, or nothing.
enum class Burnin { kAsSet, kNone };

// Reads the files of all runs. ERROR after a message.
Status ReadParamSamples(const std::vector<std::string>& fileNames, Burnin burnin,
                        ParameterSamples& samples);

// The only column with this name. ERROR, and -1, when there is none or more than one.
Status FindHeader(std::string_view name, const std::vector<std::string>& headers, int& index);

}  // namespace kestrel
