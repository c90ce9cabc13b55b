#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/language/value_options.hpp"

namespace kestrel {

// The Burnin option of plot and comparetree, which confirm it in other words than sump.
Status StorePlainBurnin(const std::string& text);
inline constexpr ValueOption kPlainBurnin = {"Burnin", kNumberValue, StorePlainBurnin};

// The Minpartfreq option of sumt and comparetree.
Status StoreMinPartFreq(KesFlt& minPartFreq, const std::string& text);

// What the commands' parameter handlers do: reads the option from this list. Relburnin, Burnin and
// Burninfrac belong to all summary commands and need not stand in it. An unknown option is an ERROR
// without a message.
Status TakeSummaryOption(std::span<const ValueOption> options, std::string_view parmName,
                         const std::string& tkn);

// Says what a summary leaves out: "... the first 25 % of sampled trees".
void PrintBurnin(const char* of);

// Options that sump and sumss share. `command` stands in the message.
Status StoreSumpFileName(const std::string& text);
Status StoreNumRuns(int& numRuns, const std::string& text, const char* command);
Status StoreAllRuns(bool& allRuns, const std::string& text);

// Names of the .p files of all runs, up to the first that isn't there.
std::vector<std::string> ParameterFileNames(const std::string& baseName, int numRuns);

}  // namespace kestrel
