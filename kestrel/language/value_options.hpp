#pragma once

#include <algorithm>
#include <optional>
#include <ranges>
#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"
#include "kestrel/language/tokens.hpp"

namespace kestrel {

// Options of the form "name=value", as handlers get them: the name, the '=', the value.

inline constexpr int kAfterOption = Expecting(TOKEN_PARAMETER) | Expecting(TOKEN_SEMICOLON);

// Types of tokens that a value may have.
inline constexpr int kWordValue = Expecting(TOKEN_WORD);
inline constexpr int kNumberValue = Expecting(TOKEN_NUMBER);
inline constexpr int kWholeWord = 0;  // up to the next blank, with signs, dots and slashes

struct ValueOption {
  std::string_view name;  // in the parameter table
  int valueTypes;
  Status (*store)(const std::string& text);  // ERROR after a message when the value is refused
};

// The row with this name, or null.
template <class Table>
const auto* FindOption(const Table& table, std::string_view name) {
  const auto row = std::ranges::find_if(table, [=](const auto& r) { return r.name == name; });
  return row == std::ranges::end(table) ? nullptr : &*row;
}

// YES when the current token is the value. Sets parser.expecting to what may follow the token.
bool StepToValue(int valueTypes);

// Nothing, after the message "<text> is not <wanted>", when the text isn't a number that fits.
std::optional<int> WholeNumber(const std::string& text,
                               const char* wanted = "a whole number that can be used here");
std::optional<KesFlt> RealNumber(const std::string& text);

// The full keyword that the text begins, or none after "Invalid argument for <option>".
std::optional<std::string> Keyword(const std::string& text, const char* option);

struct FlagMessages {
  const char* option;  // as for Keyword
  const char* yes;
  const char* no;
};
Status StoreFlag(bool& flag, const std::string& text, const FlagMessages& messages);

}  // namespace kestrel
