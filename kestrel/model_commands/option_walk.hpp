#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/language/value_options.hpp"
#include "kestrel/model_commands/division_lists.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/priors.hpp"

namespace kestrel {

// How the options of lset, prset and report are read, token by token. An option writes a keyword,
// and with some keywords a list of numbers, into the settings of the command's targets:
// "clockvarpr=strict", "shapepr=uniform(0.1,50)".

// The divisions that an option can be set for, by the type of their data.
struct OptionScope {
  int dataTypes = -1;  // bit k for type k
  // What a warning says when no target is among them: the data that are needed, and its end.
  // Without these texts the option then does nothing.
  const char* neededData = nullptr;
  const char* warningEnd = "\n";
  bool asModelled = NO;  // translated nucleotides are proteins
};
constexpr int DataTypes(std::initializer_list<int> types) {
  int bits = 0;
  for (const int type : types) bits |= 1 << type;
  return bits;
}

// An option of a command and what its value writes.
struct ModelOption;

// Tells the user what a division has got: "Setting <option> to <value>", and for which partition.
void Confirm(const ModelOption& option, const std::string& value, int division);

struct ModelOption {
  std::string_view name = {};                     // in the parameter table
  const PriorRow* prior = nullptr;                // gives name, keyword and forms of a prior
  const char* shown = "";                         // in messages, if that differs
  const char* refusal = "";                       // of its value; else "Invalid <name> argument"
  OptionScope scope = {};                         // who gets the value
  std::string ModelParams::*keyword = nullptr;    // null when it isn't kept
  void (*keywordStored)(int division) = nullptr;  // changes what depends on it
  int signedNumbers = 0;                          // how many, from the first, may be negative
  Status (*numbersStored)(int division) = nullptr;
  void (*confirm)(const ModelOption&, const std::string&, int) = Confirm;

  std::string Name() const { return std::string(prior == nullptr ? name : prior->name); }
};

// What the current option has been given so far.
struct GivenValue {
  std::string keyword;
  std::string word;  // that belongs to the keyword
  std::vector<KesFlt> numbers;
  bool isNegative = NO;  // a '-' was read, its number is due
};
inline GivenValue optionValue;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// Takes what the three commands have in common: the name of each option and the applyto list. No
// answer for a token that belongs to the option's value. `needsMatrix` is the refusal without data.
std::optional<Status> TakeCommonToken(std::string_view parmName, const std::string& tkn,
                                      const char* needsMatrix);

// Takes a token of the option's value, from the '=' on. Its type is parser.expecting, which then
// says what may follow. ERROR after a message.
Status TakeToken(const ModelOption& option, const std::string& tkn);

// Parts of it, for options with a grammar of their own. The keyword goes to optionValue and the
// targets.
Status TakeKeyword(const ModelOption& option, const std::string& tkn);
Status RefuseValue(const ModelOption& option);

// The settings of a division for a command that changes them. The analysis made from them is out of
// date from then on, even if the command is refused later.
ModelParams& ChangeSettings(int division);

// The targets within the scope. ERROR after a warning that there are none.
Status FindTargets(const ModelOption& option, const OptionScope& scope,
                   std::vector<int>& divisions);

}  // namespace kestrel
