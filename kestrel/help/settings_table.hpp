#pragma once

#include <span>
#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// A table of parameters, their options and current settings at the end of a help page.
class SettingsTable {
 public:
  // Widths of the first two columns, and of the rule below the heading.
  constexpr SettingsTable(int nameWidth, int optionsWidth, int ruleWidth)
      : nameWidth_(nameWidth), optionsWidth_(optionsWidth), ruleWidth_(ruleWidth) {}

  void PrintHeading() const;
  void PrintTableRule() const;
  void Row(std::string_view name, std::string_view options, const std::string& value) const;
  // The options of the row go on in the next line, which also shows the value.
  void Row(std::string_view name, std::string_view options, std::string_view moreOptions,
           const std::string& value) const;

 private:
  int nameWidth_;
  int optionsWidth_;
  int ruleWidth_;
};

inline constexpr const char* kYesNo = "Yes/No";
inline constexpr const char* kNumber = "<number>";
inline constexpr const char* kName = "<name>";
inline std::string PrintYesNo(bool flag) { return flag ? "Yes" : "No"; }

// "(1.0,2.5)".
std::string InParentheses(std::span<const KesFlt> numbers, int decimals);

// The settings that pages show behind their texts. Only Lset, Prset and Report end with a rule of
// their own.
void PrintLsetTables();
void PrintPrsetTables();
void PrintReportTables();
void PrintSettings(std::string_view command);  // of "Mcmc"; nothing for any other name
void PrintSsTable();
void PrintSumpTable();
void PrintSumssTable();
void PrintSumtTable();
void PrintComparetreeTable();
void PrintPlotTable();
void PrintSetTable();
void PrintManualTable();
void PrintSpeciespartitionTable();
void PrintConstraintTable();
void PrintCalibrationTable();

}  // namespace kestrel
