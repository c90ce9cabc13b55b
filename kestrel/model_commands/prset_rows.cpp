/*
 * Holds a constant table that tells the shared option walk how to treat a prset option: which data
 * it suits, what to reset or check when a value is stored, and how to confirm it. FindPriorOption
 * picks the row, and its hooks get the index of a division to work on. They share two globals:
 * optionValue, with the keyword and numbers just read, and modelParams, where the settings live.
 */
#include "kestrel/model_commands/prset_rows.hpp"

#include <algorithm>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/model/clock_rate_start.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

using Numbers = std::span<const KesFlt>;
using M = ModelParams;

constexpr int kNucleotides = DataTypes({DNA, RNA});
constexpr OptionScope kNucleotide = {kNucleotides, "either DNA or RNA data"};
constexpr OptionScope kCodon = {kNucleotides, "either DNA or RNA data",
                                " The setting is ignored.\n"};
constexpr OptionScope kProtein = {DataTypes({PROTEIN}), "PROTEIN"};
constexpr OptionScope kModelledProtein = {DataTypes({PROTEIN}), "PROTEIN", "\n", YES};

void ConfirmClockRate(const ModelOption& /*option*/, const std::string& value, int division) {
  // The partition is named only if some are selected and there is more than one division.
  const bool isShort = activeParts.Selected().empty() || modelParams.size() == 1;
  PrintMessage("Setting Clockratepr to %s%s\n", value.c_str(),
               isShort ? "" : PartitionSuffix(division).c_str());
}

// Reads the fixed rate back from modelParams, so it has to run after the numbers are stored. A
// prior that is not fixed passes at once. Otherwise the rate goes to each global chain in turn,
// and the first failure ends the loop and fails the option.
Status CheckClockRate(int division) {
  const std::optional<KesFlt> rate = FixedValue(modelParams[division], kClockRatePr);
  if (!rate) return NO_ERROR;
  for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
    if (UpdateClockRate(chain, *rate) != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

void ConfirmBrownScale(const ModelOption& option, const std::string& value, int division) {
  // The match starts at the blank itself, so erasing one character turns "x ave.>" into "xave.>".
  // Without a partition to name, the value is printed unchanged.
  const std::size_t blank = value.find(" ave.>");
  const bool isShort = PartitionSuffix(division).empty() || blank == std::string::npos;
  Confirm(option, isShort ? value : std::string(value).erase(blank, 1), division);
}

// The 190 rates of a matrix, in lines of ten unless they are all equal.
void ConfirmRates(const ModelOption& option, const std::string& value, int division) {
  const Numbers rates = optionValue.numbers;
  // Keeps the parenthesis too, so "Fixed(1.00" gives "Fixed(".
  const std::string keyword = value.substr(0, value.find('(') + 1);
  const auto [lowest, highest] = std::ranges::minmax(rates);
  // Rates count as equal when none is more than 1e-5 from the first. If all are 1.0,
  // "1.00,1.00,...)" follows the keyword.
  if (highest - rates[0] <= 1e-5 && rates[0] - lowest <= 1e-5) {
    const std::string rate = common::Format("%.2f,", rates[0]);
    return Confirm(option, keyword + rate + rate + "...)", division);
  }
  PrintMessage("Setting Aarevmatpr to %s\n", keyword.c_str());
  std::string line;
  for (std::size_t i = 0; i < rates.size(); ++i) {
    const bool isLast = i + 1 == rates.size();
    line += common::Format("%.2f%s", rates[i], isLast ? ")" : ",");
    // Lines end at the indices 9, 19 and so on. With 190 rates the last index, 189, ends one too;
    // a count that is no multiple of ten would leave its tail unprinted.
    if (i % 10 != 9) continue;
    PrintMessage("   %s\n", line.c_str());
    line.clear();
  }
  const std::string partition = PartitionSuffix(division);
  // The suffix brings its own leading blank, so two blanks line it up with the rates.
  if (!partition.empty()) PrintMessage("  %s\n", partition.c_str());
}

// A row gives either a prior or a name with a member of ModelParams. That is why the search below
// compares Name() and not the name field.
constexpr auto kOptions = std::to_array<ModelOption>({
    // Substitution.
    {.prior = &kTratioPr,
     .refusal = "Invalid Tratiopr argument ",
     .scope = kNucleotide,
     .keywordStored =
         [](int division) {
           // Both go back to 1.0 with a new keyword, so numbers given for an earlier one do not
           // linger.
           M& settings = modelParams[division];
           settings.tratioFix = 1.0;
           settings.tratioBeta.fill(1.0);
         }},
    {.prior = &kRevMatPr,
     .scope = kNucleotide,
     .keywordStored = [](int division) { modelParams[division].revMatDir.fill(1.0); }},
    {.prior = &kRevRatePr},
    {.prior = &kAaRevMatPr,
     .scope = kModelledProtein,
     .keywordStored = [](int division) { modelParams[division].aaRevMatDir.fill(1.0); },
     .confirm = ConfirmRates},
    {.prior = &kSymDirPr,
     .scope = {DataTypes({RESTRICTION, STANDARD}),
               "data of at least one of the following type: STANDARD, RESTRICTION", " "}},

    // Codon models.
    {.prior = &kOmegaPr,
     .scope = kNucleotide,
     .keywordStored =
         [](int division) {
           M& settings = modelParams[division];
           settings.omegaFix = 1.0;
           settings.omegaDir.fill(1.0);
         }},
    {.prior = &kNy98Omega1Pr, .scope = kCodon},
    {.prior = &kNy98Omega3Pr, .scope = kCodon},
    {.prior = &kM3OmegaPr, .scope = kCodon},
    {.prior = &kCodonCatFreqPr, .shown = "Codoncatfreqs prior", .scope = kCodon},

    // Rates over sites.
    {.prior = &kShapePr,
     .scope = {DataTypes({DNA, RNA, PROTEIN, RESTRICTION, STANDARD}),
               "data of at least one of following type: DNA, RNA, PROTEIN, RESTRICTION, STANDARD"}},
    {.prior = &kPinvarPr,
     .scope = {DataTypes({DNA, RNA, PROTEIN}),
               "data of at least one of the following type: DNA, RNA, PROTEIN"}},
    {.prior = &kRateCorrPr,
     .scope = {kNucleotides, "data of at least one of the following type: DNA, RNA"},
     .signedNumbers = 2},
    {.prior = &kCovSwitchPr,
     .scope = {DataTypes({DNA, RNA, PROTEIN}),
               "data of at least one of the following type: DNA, RNA, PROTEIN", " "}},

    // Continuous characters.
    {.prior = &kBrownCorrPr,
     .scope = {DataTypes({CONTINUOUS}), "CONTINUOUS data"},
     .signedNumbers = 2},
    {.prior = &kBrownScalePr,
     .scope = {DataTypes({CONTINUOUS}), "CONTINUOUS data", " "},
     .confirm = ConfirmBrownScale},

    // Trees.
    {.prior = &kUnconstrainedPr,
     .shown = "Brlenspr",
     .numbersStored =
         [](int division) {
           // Reached through Brlenspr. Two fields change together: Unconstrained:Exponential gives
           // brlensPr "Unconstrained" and unconstrainedPr "Exponential".
           modelParams[division].brlensPr = "Unconstrained";
           modelParams[division].unconstrainedPr = optionValue.keyword;
           return NO_ERROR;
         },
     .confirm = [](const ModelOption& option, const std::string& value,
                   int division) { Confirm(option, "Unconstrained:" + value, division); }},
    {.name = "Nodeagepr", .keyword = &M::nodeAgePr},
    {.prior = &kTreeAgePr},
    {.prior = &kSpeciationPr},
    {.prior = &kExtinctionPr},
    {.name = "Samplestrat",
     .keyword = &M::sampleStrat,
     .confirm = [](const ModelOption&, const std::string&, int) {}},
    {.prior = &kPopSizePr},
    {.name = "Popvarpr", .keyword = &M::popVarPr},
    {.prior = &kGrowthPr, .signedNumbers = 1},

    // Clocks.
    {.prior = &kClockRatePr,
     .signedNumbers = 1,
     .numbersStored = CheckClockRate,
     .confirm = ConfirmClockRate},
    {.name = "Clockvarpr",
     .keyword = &M::clockVarPr,
     .keywordStored =
         [](int division) {
           M& settings = modelParams[division];
           // Works on the keyword already stored, so a division ends up with TK02 or Igr whichever
           // spelling was typed.
           if (settings.clockVarPr == "Bm") settings.clockVarPr = "TK02";
           if (settings.clockVarPr == "Ibr") settings.clockVarPr = "Igr";
         }},
    {.prior = &kCppRatePr},
    {.prior = &kCppMultDevPr},
    {.prior = &kTk02VarPr},
    {.prior = &kIgrVarPr},
});

}  // namespace

// Replaces two alternative names first, so Bmvarpr and TK02varpr share one row, then looks for an
// exact match. The pointer leads into a table of static lifetime, so it stays valid and must not
// be freed.
const ModelOption* FindPriorOption(std::string_view name) {
  if (name == "Bmvarpr") name = "TK02varpr";
  if (name == "Ibrvarpr") name = "Igrvarpr";
  const auto* const option = std::ranges::find(kOptions, name, &ModelOption::Name);
  return option == kOptions.end() ? nullptr : option;
}

}  // namespace kestrel
