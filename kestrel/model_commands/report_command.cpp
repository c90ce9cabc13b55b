/*
 * Reads the options of the report command into the settings of the divisions they apply to, then
 * sets up the analysis. A token goes first to TakeCommonToken, which may settle it alone;
 * otherwise the option's row in a constant table guides the shared TakeToken. Ratemult with a
 * single division is the one exception.
 */
#include "kestrel/model_commands/report_command.hpp"

#include <algorithm>
#include <array>
#include <optional>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model_commands/option_walk.hpp"

namespace kestrel {
namespace {

using M = ModelParams;

constexpr OptionScope kNucleotides = {DataTypes({DNA, RNA})};

// "Reporting site rates for partition 2 (if applicable)"
void ConfirmReport(const ModelOption& option, const std::string& value, int division) {
  // A value other than Yes reads as not reporting, and the note in parentheses is left out then.
  const bool isReported = value == "Yes";
  PrintMessage("%s %s%s%s\n", isReported ? "Reporting" : "Not reporting", option.shown,
               PartitionSuffix(division).c_str(), isReported ? " (if applicable)" : "");
}

// The rows that take yes or no replace the usual message with ConfirmReport.
constexpr auto kOptions = std::to_array<ModelOption>({
    {.name = "Tratio",
     .shown = "transition/transversion rate ratio (tratio) format",
     .refusal = "Invalid transition/transversion rate ratio (tratio) format ",
     .scope = kNucleotides,
     .keyword = &M::tratioFormat},
    {.name = "Revmat",
     .shown = "reversible rate matrix (revmat) format",
     .refusal = "Invalid reversible rate matrix (revmat) format ",
     .scope = kNucleotides,
     .keyword = &M::revmatFormat},
    {.name = "Ratemult",
     .shown = "rate multiplier (ratemult) format",
     .refusal = "Invalid rate multiplier (ratemult) format ",
     .keyword = &M::ratemultFormat},
    {.name = "Tree",
     .shown = "tree report format",
     .refusal = "Invalid tree report format ",
     .keyword = &M::treeFormat},
    {.name = "Ancstates",
     .shown = "ancestral states",
     .refusal = "Invalid ancstates option",
     .keyword = &M::reportAncStates,
     .confirm = ConfirmReport},
    {.name = "Siterates",
     .shown = "site rates",
     .refusal = "Invalid siterates option",
     .keyword = &M::reportSiteRates,
     .confirm = ConfirmReport},
    {.name = "Possel",
     .shown = "positive selection",
     .refusal = "Invalid possel option",
     .keyword = &M::reportPosSel,
     .confirm = ConfirmReport},
    {.name = "Siteomega",
     .shown = "site omega values",
     .refusal = "Invalid siteomega option",
     .keyword = &M::reportSiteOmegas,
     .confirm = ConfirmReport},
});

}  // namespace

Status DoReportParm(std::string_view parmName, const std::string& tkn) {
  const std::optional<Status> status = TakeCommonToken(
      parmName, tkn, "A matrix must be specified before the report settings can be altered");
  if (status) return *status;
  // The result is used at once, so a name that TakeCommonToken does not settle must have a row
  // above.
  const ModelOption& option = *std::ranges::find(kOptions, parmName, &ModelOption::name);
  const bool isWord = parser.expecting == Expecting(TOKEN_WORD);
  if (isWord && parmName == "Ratemult" && modelParams.size() == 1) {
    // One division has nothing to relate its rate to.
    std::string keyword;
    // TakeToken is bypassed here, so the parser has to be moved on by hand. The keyword is read
    // only to refuse a wrong one and is then dropped: with one division, ratemult=ratio leaves
    // ratemultFormat as it was.
    parser.expecting = kAfterOption;
    return IsArgValid(tkn, keyword) == NO_ERROR ? NO_ERROR : RefuseValue(option);
  }
  return TakeToken(option, tkn);
}

// A failed setup fails the command, as its status is passed on.
Status DoReport() { return SetUpAnalysis(settings.globalSeed); }

}  // namespace kestrel
