/*
 * Turns query text into field numbers and conditions. GetCond splits a condition into key,
 * comparison and value, and GetFields walks a list with commas. Both look keys up with
 * FindFieldAtStart, where a negative result means unknown, and report errors on standard error.
 */
#include "seqtools/Vexil_SRC/toolbox/record_queries.hpp"

#include <algorithm>
#include <array>
#include <cstdio>

#include "seqtools/Vexil_SRC/field_table.hpp"

namespace vexil {
namespace {

void ReportUnknownField(std::string_view text) {
  std::fprintf(stderr, "Field %s not found.\n", std::string(text).c_str());
}

std::string_view WithoutQuotes(std::string_view value) {
  const bool isQuoted = value.size() > 1 && value.starts_with('"') && value.ends_with('"');
  return isQuoted ? value.substr(1, value.size() - 2) : value;
}

}  // namespace

int GetCond(std::string_view text, std::optional<VexilCondition>& condition) {
  constexpr std::array<std::string_view, 6> kComparisons = {"<", ">", "==", "!=", ">=", "<="};
  condition.reset();
  if (text == "null") return 1;

  // find_first_not_of gives npos for a text that is all key; min turns that into the full length.
  const std::size_t keyLength =
      std::min(text.find_first_not_of("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ-_"),
               text.size());
  const int field = FindFieldAtStart(text);
  if (field < 0) {
    ReportUnknownField(text.substr(0, keyLength));
    return 0;
  }
  text.remove_prefix(keyLength);
  // Takes the whole run of signs, so "=>" is refused as one unknown comparison.
  const std::size_t length = std::min(text.find_first_not_of("=!><"), text.size());
  const std::string_view comparison = text.substr(0, length);
  if (std::ranges::find(kComparisons, comparison) == kComparisons.end()) {
    std::fputs("Invalid condition.\n", stderr);
    return 0;
  }
  condition = {std::string(comparison), field, std::string(WithoutQuotes(text.substr(length)))};
  return 1;
}

int GetFields(std::string_view text, std::vector<int>& numbers) {
  numbers.clear();
  if (text == "all") {
    numbers.push_back(-1);
    return static_cast<int>(kFieldCount);
  }
  for (;;) {
    // Without a comma the element is the whole rest, which ends the loop below. After "name," the
    // rest is empty, and the empty element is reported as unknown.
    const std::string_view element = text.substr(0, text.find(','));
    const int field = FindFieldAtStart(element);
    if (field < 0) {
      ReportUnknownField(element);
      return 0;
    }
    numbers.push_back(field);
    if (element.size() == text.size()) return static_cast<int>(numbers.size());
    text.remove_prefix(element.size() + 1);
  }
}

}  // namespace vexil
