#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

enum class OptionValue { kWord, kWholeWord, kNumber };  // a whole word may hold any characters

// An option "name=value" of a summary command. `store` takes the value, or refuses it with a
// message.
struct SummaryOption {
  std::string_view name;
  OptionValue value;
  Status (*store)(const std::string& text);
};

// The Burnin option of plot and comparetree, which confirm it in other words than sump.
Status StorePlainBurnin(const std::string& text);
inline constexpr SummaryOption kPlainBurnin = {"Burnin", OptionValue::kNumber, StorePlainBurnin};

// What the commands' parameter handlers do: reads the option from this list. Relburnin, Burnin and
// Burninfrac belong to all summary commands and need not stand in it. An unknown option is an ERROR
// without a message.
Status TakeSummaryOption(std::span<const SummaryOption> options, std::string_view parmName,
                         const std::string& tkn);

// Nothing, after a message, when the text isn't a number that fits.
std::optional<int> WholeNumber(const std::string& text);
std::optional<KesFlt> RealNumber(const std::string& text);

struct FlagMessages {
  const char* yes;
  const char* no;
  const char* invalid;
};
Status StoreFlag(bool& flag, const std::string& text, const FlagMessages& messages);

// Options that sump and sumss share. `command` stands in the message.
Status StoreSumpFileName(const std::string& text);
Status StoreNumRuns(int& numRuns, const std::string& text, const char* command);
Status StoreAllRuns(bool& allRuns, const std::string& text);

// Names of the .p files of all runs, up to the first that isn't there.
std::vector<std::string> ParameterFileNames(const std::string& baseName, int numRuns);

}  // namespace kestrel
