/*
 * Carries out the lset command token by token. DoLsetParm looks an option up in one of two tables,
 * sets what the parser may expect after the equals sign, and hands the value to TakeWord for
 * keywords or TakeCount for whole numbers. Divisions whose data type lies in the option's scope
 * are changed straight away, so a later refusal doesn't undo them. DoLset ends the command: it
 * reports the divisions meant and sets up the analysis.
 */
#include "kestrel/model_commands/lset_command.hpp"

#include <algorithm>
#include <array>
#include <optional>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model/division_models.hpp"
#include "kestrel/model/genetic_codes.hpp"
#include "kestrel/model_commands/option_walk.hpp"
#include "kestrel/model_commands/prset_lists.hpp"

namespace kestrel {
namespace {

using M = ModelParams;

constexpr OptionScope kNucleotides = {DataTypes({DNA, RNA})};
constexpr OptionScope kBinaryOrStandard = {DataTypes({RESTRICTION, STANDARD})};
constexpr OptionScope kSequences = {DataTypes({DNA, RNA, PROTEIN})};
constexpr OptionScope kDiscrete = {DataTypes({DNA, RNA, PROTEIN, RESTRICTION, STANDARD})};

// DoLsetParm finds a row by comparing its name with parmName, so the two must be spelled alike. A
// row without a scope takes divisions of any data type.
constexpr auto kKeywordOptions = std::to_array<ModelOption>({
    {.name = "Nucmodel",
     .refusal = "Invalid DNA substitution model",
     .scope = kNucleotides,
     .keyword = &M::nucModel},
    {.name = "Nst", .scope = kNucleotides, .keyword = &M::nst},
    {.name = "Code",
     .refusal = "Invalid genetic code argument",
     .scope = kNucleotides,
     .keyword = &M::geneticCode},
    {.name = "Ploidy",
     .shown = "ploidy level",
     .refusal = "Invalid ploidy level argument",
     .keyword = &M::ploidy},
    {.name = "Rates", .scope = kDiscrete, .keyword = &M::ratesModel},
    {.name = "Omegavar",
     .refusal = "Invalid omega variation argument",
     .scope = kNucleotides,
     .keyword = &M::omegaVar},
    {.name = "Covarion", .scope = kSequences, .keyword = &M::covarionModel},
    {.name = "Coding",
     .refusal = "Invalid argument for missing patterns",
     .scope = kBinaryOrStandard,
     .keyword = &M::coding},
    {.name = "Parsmodel",
     .refusal = "Invalid argument for using (so-called) parsimony model",
     .keyword = &M::parsModel},
    {.name = "Augment",
     .shown = "Augmentdata",
     .refusal = "Invalid argument for data augmentation",
     .scope = kDiscrete,
     .keyword = &M::augmentData},
    {.name = "Usegibbs",
     .refusal = "Invalid argument for Usegibbs (using Gibbs sampling of discrete gamma)",
     .keyword = &M::useGibbs,
     .confirm = [](const ModelOption& option, const std::string& value,
                   int division) { Confirm(option, value + " (if applicable)", division); }},
});

// Options that take a number.
struct CountOption {
  ModelOption option;  // its name, scope and refusal
  int M::*count;
  // Both bounds are allowed values: 2 and 20 pass for Ngammacat, while 1 and 21 are refused.
  int least;
  int most;
};
constexpr auto kCountOptions = std::to_array<CountOption>({
    {{.name = "Ngammacat",
      .refusal = "Invalid Ngammacat argument (should be between 2 and 20)",
      .scope = kDiscrete},
     &M::numGammaCats,
     2,
     20},
    {{.name = "Nbetacat",
      .refusal = "Invalid Nbetacat argument (should be between 2 and 20)",
      .scope = kBinaryOrStandard},
     &M::numBetaCats,
     2,
     20},
    {{.name = "Gibbsfreq",
      .refusal = "Invalid Gibbsgammafreq argument (should be between 1 and 1000)"},
     &M::gibbsFreq,
     1,
     1000},
});

// Standard characters have no invariable sites, and only sequences have neighbouring rates.
OptionScope ScopeOfRates(const std::string& keyword) {
  const bool isForSequences = keyword == "Propinv" || keyword == "Invgamma" || keyword == "Adgamma";
  return isForSequences ? kSequences : kDiscrete;
}

// Whether the prior on state frequencies was given without a list of numbers for the states.
bool SuitsAnyStates(const ModelParams& settings) {
  // A fixed prior depends on the states only if the user listed the frequencies. A Dirichlet prior
  // suits any states if no number was given, or if a single one was, which is kept as a sum:
  // dirichlet(5) has the sum 5 and can be shared out again.
  if (settings.stateFreqPr == "Fixed") return settings.stateFreqsFixType != "User";
  return settings.numDirParams == 0 || settings.sumOfDirParams > 0.0;
}

// The six fields describe one prior and go back together; a leftover numDirParams of 60, say,
// would contradict the default frequencies.
void ResetStateFreqs(ModelParams& settings) {
  settings.stateFreqPr = defaultModel.stateFreqPr;
  settings.stateFreqsDir = defaultModel.stateFreqsDir;
  settings.stateFreqsFix = defaultModel.stateFreqsFix;
  settings.stateFreqsFixType = defaultModel.stateFreqsFixType;
  settings.numDirParams = defaultModel.numDirParams;
  settings.sumOfDirParams = defaultModel.sumOfDirParams;
}

// Renews the states of divisions that have got another substitution model or genetic code. A prior
// on the frequencies of other states goes with them, but among codes, only one with a list does.
Status RenewStates(const ModelOption& option) {
  std::vector<int> divisions;
  if (FindTargets(option, option.scope, divisions) != NO_ERROR) return ERROR;
  bool isReset = NO;
  for (const int division : divisions) {
    // Within this loop the name hides the global settings that DoLset reads.
    ModelParams& settings = modelParams[division];
    // The code has to be in place before the states are counted, as the number of codon states
    // depends on it.
    SetCode(division);
    const int numStates = NumStates(division);
    // Compares with the former count, so it must come before nStates is overwritten.
    const bool staysValid = numStates == settings.nStates || SuitsAnyStates(settings);
    settings.nStates = numStates;
    // Only a change of code can keep the prior. With dirichlet(5), going from 60 to 63 states
    // makes each share 5/63. A change of Nucmodel resets the prior even if the count stays the
    // same.
    if (option.name == "Code" && staysValid) {
      if (settings.sumOfDirParams > 0.0) ShareOutDirichlet(settings, numStates);
      continue;
    }
    ResetStateFreqs(settings);
    isReset = YES;
  }
  if (isReset) PrintMessage("Set state frequency prior to default\n");
  return NO_ERROR;
}

Status TakeWord(const ModelOption& option, const std::string& tkn) {
  std::string keyword;
  if (IsArgValid(tkn, keyword) != NO_ERROR) {
    // Covarion adds no refusal of its own to the message from IsArgValid.
    return option.name == "Covarion" ? ERROR : RefuseValue(option);
  }
  if (option.name == "Usegibbs" && keyword == "Yes") {
    return Refuse(
        "Downsampling of site rates ('usegibbs = yes') disabled temporarily because of conflict "
        "with likelihood calculators\n");
  }
  if (option.name == "Rates") {
    // The row in the table is constant, so the narrower scope goes into a copy.
    ModelOption rates = option;
    rates.scope = ScopeOfRates(keyword);
    return TakeKeyword(rates, keyword);
  }
  if (TakeKeyword(option, keyword) != NO_ERROR) return ERROR;
  return option.name == "Nucmodel" || option.name == "Code" ? RenewStates(option) : NO_ERROR;
}

Status TakeCount(const CountOption& row, const std::string& tkn) {
  // Text that isn't a whole number, such as 4.5, gives no value and is refused like a number out
  // of range.
  const std::optional<int> count = ReadInteger(tkn);
  if (!count || *count < row.least || *count > row.most) return RefuseValue(row.option);
  std::vector<int> divisions;
  if (FindTargets(row.option, row.option.scope, divisions) != NO_ERROR) return ERROR;
  for (const int division : divisions) {
    ChangeSettings(division).*row.count = *count;
    Confirm(row.option, std::to_string(*count), division);
  }
  parser.expecting = kAfterOption;
  return NO_ERROR;
}

}  // namespace

Status DoLsetParm(std::string_view parmName, const std::string& tkn) {
  // An empty result means that the token is lset's own to handle.
  const std::optional<Status> status =
      TakeCommonToken(parmName, tkn, "A matrix must be specified before the model can be defined");
  if (status) return *status;
  // Has to come before the lookups, as neither table has a row for Aamodel.
  if (parmName == "Aamodel") {
    PrintMessage("Aamodel argument for lset deprecated.\n");
    return Refuse("Use 'prset aamodelpr=fixed(<aamodel>)' instead.\n");
  }
  const auto* const count = std::ranges::find(
      kCountOptions, parmName, [](const CountOption& row) { return row.option.name; });
  const bool isCount = count != kCountOptions.end();
  if (parser.expecting == Expecting(TOKEN_EQUALS)) {
    parser.expecting = Expecting(isCount ? TOKEN_NUMBER : TOKEN_WORD);
    // Nst is stored as a keyword, but values such as 6 arrive as number tokens.
    if (parmName == "Nst") parser.expecting |= Expecting(TOKEN_NUMBER);
    return NO_ERROR;
  }
  if (isCount) return TakeCount(*count, tkn);
  // The result of the search is used unchecked, so parmName must be in one of the tables by now.
  return TakeWord(*std::ranges::find(kKeywordOptions, parmName, &ModelOption::name), tkn);
}

Status DoLset() {
  ReportTargets("likelihood model", "   ");
  return SetUpAnalysis(settings.globalSeed);
}

}  // namespace kestrel
