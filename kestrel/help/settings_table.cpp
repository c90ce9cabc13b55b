/*
 * Lays out the tables of help pages by padding each cell to the widths stored in the table; the
 * heading goes through Row as well, so its columns line up with those below.
 */
#include "kestrel/help/settings_table.hpp"

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"

namespace kestrel {

void SettingsTable::PrintHeading() const {
  Row("Parameter", "Options", std::string("Current Setting"));
  PrintTableRule();
}

void SettingsTable::PrintTableRule() const {
  KestrelPrint("   %s\n", std::string(ruleWidth_, '-').c_str());
}

void SettingsTable::Row(std::string_view name, std::string_view options,
                        const std::string& value) const {
  // The copies are needed because a string_view need not end in the null character that %s looks
  // for.
  KestrelPrint("   %-*s%-*s%s\n", nameWidth_, std::string(name).c_str(), optionsWidth_,
               std::string(options).c_str(), value.c_str());
}

void SettingsTable::Row(std::string_view name, std::string_view options,
                        std::string_view moreOptions, const std::string& value) const {
  KestrelPrint("   %-*s%s\n", nameWidth_, std::string(name).c_str(), std::string(options).c_str());
  // The empty name is padded to the full first column, so the options continue right below their
  // first part.
  Row("", moreOptions, value);
}

std::string InParentheses(std::span<const KesFlt> numbers, int decimals) {
  std::string text;
  for (const KesFlt number : numbers) {
    text += text.empty() ? '(' : ',';
    text += common::Format("%1.*lf", decimals, number);
  }
  return text + ')';
}

}  // namespace kestrel
