/*
 * Takes an option's value from the parser and turns its text into a number, a keyword or a flag. A
 * handler calls StepToValue for each token, and one of the readers here only when that says YES.
 * These print the message for a refused text themselves, so the handler just has to pass the
 * failure on.
 */
#include "kestrel/language/value_options.hpp"

#include "common/parse_number.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/language/parser.hpp"

namespace kestrel {

bool StepToValue(int valueTypes) {
  if (parser.expecting == Expecting(TOKEN_PARAMETER)) {
    parser.expecting = Expecting(TOKEN_EQUALS);
    return NO;
  }
  if (parser.expecting == Expecting(TOKEN_EQUALS)) {
    parser.readWord = valueTypes == kWholeWord;
    // kWholeWord is 0 and as a mask would let no token through, so a word is expected in its
    // place.
    parser.expecting = parser.readWord ? kWordValue : valueTypes;
    return NO;
  }
  parser.expecting = kAfterOption;
  return YES;
}

std::optional<int> WholeNumber(const std::string& text, const char* wanted) {
  const std::optional<int> number = ReadInteger(text);
  if (!number) PrintMessage("%s is not %s\n", text.c_str(), wanted);
  return number;
}

std::optional<KesFlt> RealNumber(const std::string& text) {
  const std::optional<KesFlt> number = common::ParseNumber<KesFlt>(text);
  if (!number) PrintMessage("%s is not a number\n", text.c_str());
  return number;
}

std::optional<std::string> Keyword(const std::string& text, const char* option) {
  std::string keyword;
  if (IsArgValid(text, keyword) == NO_ERROR) return keyword;
  PrintMessage("Invalid argument for %s\n", option);
  return std::nullopt;
}

Status StoreFlag(bool& flag, const std::string& text, const FlagMessages& messages) {
  const std::optional<std::string> keyword = Keyword(text, messages.option);
  if (!keyword) return ERROR;
  // A valid keyword other than "Yes" turns the flag off; after an invalid one it keeps its value.
  flag = *keyword == "Yes";
  PrintMessage("%s\n", flag ? messages.yes : messages.no);
  return NO_ERROR;
}

}  // namespace kestrel
