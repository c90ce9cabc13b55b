#include "kestrel/model_commands/prset_rows.hpp"

#include <algorithm>
#include <limits>
#include <numeric>
#include <type_traits>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/model/clock_rate_start.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

using Numbers = std::span<const KesFlt>;
using enum NumberCheck::Moment;
using M = ModelParams;

// The numbers of a settings field.
template <auto Field>
std::span<KesFlt> At(M& settings) {
  if constexpr (std::is_same_v<decltype(Field), KesFlt M::*>) {
    return {&(settings.*Field), 1};
  } else {
    return settings.*Field;
  }
}

KesFlt First(Numbers numbers) { return numbers.front(); }
KesFlt Last(Numbers numbers) { return numbers.back(); }
KesFlt Smallest(Numbers numbers) { return std::ranges::min(numbers); }
KesFlt Sum(Numbers numbers) { return std::accumulate(numbers.begin(), numbers.end(), 0.0); }
KesFlt SmallestStep(Numbers numbers) {
  KesFlt smallest = numbers[1] - numbers[0];
  for (std::size_t i = 2; i < numbers.size(); ++i) {
    smallest = std::min(smallest, numbers[i] - numbers[i - 1]);
  }
  return smallest;
}

constexpr KesFlt kAboveZero = std::numeric_limits<KesFlt>::denorm_min();
constexpr KesFlt kAboveMinusOne = -1.0 + std::numeric_limits<KesFlt>::epsilon() / 2.0;
constexpr KesFlt kAboveTiny = kZero * (1.0 + std::numeric_limits<KesFlt>::epsilon());
constexpr KesFlt kNoLimit = std::numeric_limits<KesFlt>::max();

constexpr NumberCheck AtLeast(KesFlt limit, const char* refusal,
                              NumberCheck::Moment moment = kEachRead) {
  return {moment, moment >= kComplete ? First : Last, limit, kNoLimit, refusal};
}
constexpr NumberCheck AtMost(KesFlt limit, const char* refusal,
                             NumberCheck::Moment moment = kEachRead) {
  return {moment, Last, -kNoLimit, limit, refusal};
}
constexpr NumberCheck Within(KesFlt least, KesFlt most, const char* refusal) {
  return {kEachRead, Last, least, most, refusal};
}
constexpr NumberCheck Positive(const char* refusal, NumberCheck::Moment moment = kEachRead) {
  return AtLeast(kAboveZero, refusal, moment);
}
constexpr NumberCheck Rising(const char* refusal) {
  return {kComplete, SmallestStep, kAboveZero, kNoLimit, refusal};
}

constexpr NumberCheck kBounds =
    Rising("Lower value for uniform should be greater than upper value");
constexpr NumberCheck kRate = Positive("Rate of the exponential must be positive");
constexpr NumberCheck kHighestDirichlet =
    AtMost(10000.0, "Dirichlet parameter cannot be greater than 10000.00");
constexpr NumberCheck kLowestDirichlet =
    AtLeast(0.0001F, "Dirichlet parameter cannot be less than 0.00");
constexpr NumberCheck kHighestRate = AtMost(1000.0, "Rate value cannot be greater than 1000.00");
constexpr NumberCheck kLowestRate = AtLeast(0.0001, "Rate value cannot be less than 0.00");
constexpr NumberCheck kUpperToOne =
    AtMost(1.0, "Upper value for uniform should be less than or equal to 1.0", kComplete);
constexpr NumberCheck kLowerFromMinusOne =
    AtLeast(-1.0, "Lower value for uniform should be greater than or equal to -1.0", kComplete);

constexpr int kNucleotides = DataTypes({DNA, RNA});
constexpr OptionScope kNucleotide = {kNucleotides, "either DNA or RNA data"};
constexpr OptionScope kCodon = {kNucleotides, "either DNA or RNA data",
                                " The setting is ignored.\n"};
constexpr OptionScope kProtein = {DataTypes({PROTEIN}), "PROTEIN"};
constexpr OptionScope kModelledProtein = {DataTypes({PROTEIN}), "PROTEIN", "\n", YES};

void ConfirmClockRate(const ModelOption& /*option*/, const std::string& value, int division) {
  const bool isShort = activeParts.Selected().empty() || modelParams.size() == 1;
  PrintMessage("Setting Clockratepr to %s%s\n", value.c_str(),
               isShort ? "" : PartitionSuffix(division).c_str());
}

Status CheckClockRate(int division) {
  const ModelParams& settings = modelParams[division];
  if (settings.clockRatePr != "Fixed") return NO_ERROR;
  for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
    if (UpdateClockRate(chain, settings.clockRateFix) != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

void ConfirmBrownScale(const ModelOption& option, const std::string& value, int division) {
  const std::size_t blank = value.find(" ave.>");
  const bool isShort = PartitionSuffix(division).empty() || blank == std::string::npos;
  Confirm(option, isShort ? value : std::string(value).erase(blank, 1), division);
}

// The 190 rates of a matrix, in lines of ten unless they are all equal.
void ConfirmRates(const ModelOption& option, const std::string& value, int division) {
  const Numbers rates = optionValue.numbers;
  const std::string keyword = value.substr(0, value.find('(') + 1);
  const auto [lowest, highest] = std::ranges::minmax(rates);
  if (highest - rates[0] <= 1e-5 && rates[0] - lowest <= 1e-5) {
    const std::string rate = common::Format("%.2f,", rates[0]);
    return Confirm(option, keyword + rate + rate + "...)", division);
  }
  PrintMessage("Setting Aarevmatpr to %s\n", keyword.c_str());
  std::string line;
  for (std::size_t i = 0; i < rates.size(); ++i) {
    const bool isLast = i + 1 == rates.size();
    line += common::Format("%.2f%s", rates[i], isLast ? ")" : ",");
    if (i % 10 != 9) continue;
    PrintMessage("   %s\n", line.c_str());
    line.clear();
  }
  const std::string partition = PartitionSuffix(division);
  if (!partition.empty()) PrintMessage("  %s\n", partition.c_str());
}

constexpr auto kOptions =
    std::to_array<ModelOption>(
        {
            // Substitution.
            {.name = "Tratiopr",
             .refusal = "Invalid Tratiopr argument ",
             .scope = kNucleotide,
             .keyword = &M::tratioPr,
             .keywordStored =
                 [](int division) {
                   M& settings = modelParams[division];
                   settings.tratioFix = 1.0;
                   settings.tratioBeta.fill(1.0);
                 },
             .forms = {{{"Beta",
                         At<&M::tratioBeta>,
                         {AtMost(10000.0, "Beta parameter cannot be greater than 10000.00"),
                          AtLeast(0.0001F, "Beta parameter cannot be less than 0.00")}},
                        {"Fixed",
                         At<&M::tratioFix>,
                         {AtMost(1000.0, "Tratio cannot be greater than 1000.00", kStored)}}}}},
            {.name = "Revmatpr",
             .scope = kNucleotide,
             .keyword = &M::revMatPr,
             .keywordStored = [](int division) { modelParams[division].revMatDir.fill(1.0); },
             .forms = {{{.keyword = "Dirichlet",
                         .numbers = At<&M::revMatDir>,
                         .checks = {kHighestDirichlet, kLowestDirichlet},
                         .isShared = YES},
                        {"Fixed", At<&M::revMatFix>, {kHighestRate, kLowestRate}}}}},
            {.name = "Revratepr",
             .forms = {{{"Symdir",
                         At<&M::revMatSymDir>,
                         {Positive("Symmetric Dirichlet parameter must be positive")},
                         "Symmetric Dirichlet(#)"}}}},
            {.name = "Aarevmatpr",
             .scope = kModelledProtein,
             .keyword = &M::aaRevMatPr,
             .keywordStored = [](int division) { modelParams[division].aaRevMatDir.fill(1.0); },
             .forms = {{{.keyword = "Dirichlet",
                         .numbers = At<&M::aaRevMatDir>,
                         .checks = {kHighestDirichlet, kLowestDirichlet},
                         .isShared = YES},
                        {"Fixed", At<&M::aaRevMatFix>, {kHighestRate, kLowestRate}}}},
             .confirm = ConfirmRates},
            {.name = "Symdirihyperpr",
             .scope = {DataTypes({RESTRICTION, STANDARD}),
                       "data of at least one of the following type: STANDARD, RESTRICTION", " "},
             .keyword = &M::symPiPr,
             .forms = {{{"Uniform", At<&M::symBetaUni>, {kBounds}},
                        {"Exponential", At<&M::symBetaExp>, {kRate}},
                        {"Fixed",
                         At<&M::symBetaFix>,
                         {Positive("Symmetric Dirichlet parameter must be positive")}}}}},

            // Codon models.
            {.name = "Omegapr",
             .scope = kNucleotide,
             .keyword = &M::omegaPr,
             .keywordStored =
                 [](int division) {
                   M& settings = modelParams[division];
                   settings.omegaFix = 1.0;
                   settings.omegaDir.fill(1.0);
                 },
             .forms = {{{"Dirichlet", At<&M::omegaDir>, {kHighestDirichlet, kLowestDirichlet}},
                        {"Fixed",
                         At<&M::omegaFix>,
                         {AtMost(1000.0, "Omega ratio cannot be greater than 1000.00",
                                 kStored)}}}}},
            {.name = "Ny98omega1pr",
             .scope = kCodon,
             .keyword = &M::ny98omega1Pr,
             .forms = {{{"Beta",
                         At<&M::ny98omega1Beta>,
                         {NumberCheck{kComplete, Smallest, kAboveZero, kNoLimit,
                                      "Beta parameter should be greater than 0"}}},
                        {"Fixed", At<&M::ny98omega1Fix>}}}},
            {.name = "Ny98omega3pr",
             .scope = kCodon,
             .keyword = &M::ny98omega3Pr,
             .forms = {{{"Uniform", At<&M::ny98omega3Uni>, {kBounds}},
                        {"Exponential", At<&M::ny98omega3Exp>, {kRate}},
                        {"Fixed", At<&M::ny98omega3Fix>}}}},
            {.name = "M3omegapr",
             .scope = kCodon,
             .keyword = &M::m3omegaPr,
             .forms = {{{"Fixed",
                         At<&M::m3omegaFix>,
                         {Rising(
                             "The three omega values must be ordered, such that omega1 < omega2 < "
                             "omega3")}}}}},
            {.name = "Codoncatfreqs",
             .shown = "Codoncatfreqs prior",
             .scope = kCodon,
             .keyword = &M::codonCatFreqPr,
             .forms = {{{"Dirichlet",
                         At<&M::codonCatDir>,
                         {kHighestDirichlet, Positive("Dirichlet parameter must be positive")}},
                        {"Fixed",
                         At<&M::codonCatFreqFix>,
                         {NumberCheck{kComplete, Sum, 0.999, 1.001,
                                      "Codon category frequencies must sum to 1"}}}}}},

            // Rates over sites.
            {.name = "Shapepr",
             .scope =
                 {DataTypes({DNA, RNA, PROTEIN, RESTRICTION, STANDARD}),
                  "data of at least one of following type: DNA, RNA, PROTEIN, RESTRICTION, STANDARD"},
             .keyword = &M::shapePr,
             .forms = {{{"Uniform",
                         At<&M::shapeUni>,
                         {kBounds,
                          AtMost(200.0, "Upper value for uniform cannot be greater than 200.00",
                                 kStored),
                          AtLeast(0.0001F, "Lower value for uniform cannot be less than 0.00",
                                  kStored)}},
                        {"Exponential", At<&M::shapeExp>, {kRate}},
                        {"Fixed",
                         At<&M::shapeFix>,
                         {AtMost(200.0, "Shape parameter cannot be greater than 200.00", kStored),
                          AtLeast(0.0001F, "Shape parameter cannot be less than 0.00",
                                  kStored)}}}}},
            {.name = "Pinvarpr",
             .scope = {DataTypes({DNA, RNA, PROTEIN}),
                       "data of at least one of the following type: DNA, RNA, PROTEIN"},
             .keyword = &M::pInvarPr,
             .forms = {{{"Uniform", At<&M::pInvarUni>, {kBounds, kUpperToOne}},
                        {"Fixed",
                         At<&M::pInvarFix>,
                         {AtMost(1.0, "Value for Pinvar should be in the interval (0, 1)")}}}}},
            {.name = "Ratecorrpr",
             .scope = {kNucleotides, "data of at least one of the following type: DNA, RNA"},
             .keyword = &M::rateCorrPr,
             .forms =
                 {{{"Uniform", At<&M::rateCorrUni>, {kBounds, kUpperToOne, kLowerFromMinusOne}},
                   {"Fixed",
                    At<&M::rateCorrFix>,
                    {Within(kAboveMinusOne, 1.0,
                            "Value for Ratecorrpr should be in the interval (-1, +1)")}}}},
             .signedNumbers = 2},
            {.name = "Covswitchpr",
             .scope = {DataTypes({DNA, RNA, PROTEIN}),
                       "data of at least one of the following type: DNA, RNA, PROTEIN", " "},
             .keyword = &M::covSwitchPr,
             .forms = {{{"Uniform", At<&M::covSwitchUni>, {kBounds}},
                        {"Exponential", At<&M::covSwitchExp>, {kRate}},
                        {.keyword = "Fixed",
                         .numbers = At<&M::covSwitchFix>,
                         .checks = {Positive("Rate from off to on must be positive", kFirstRead)},
                         .decimals = 4}}}},

            // Continuous characters.
            {.name = "Browncorrpr",
             .scope = {DataTypes({CONTINUOUS}), "CONTINUOUS data"},
             .keyword = &M::brownCorrPr,
             .forms =
                 {{{"Uniform", At<&M::brownCorrUni>, {kBounds, kUpperToOne, kLowerFromMinusOne}},
                   {"Fixed",
                    At<&M::brownCorrFix>,
                    {Within(-1.0, 1.0,
                            "Value for Browncorrpr should be in the interval (-1, +1)")}}}},
             .signedNumbers = 2},
            {.name = "Brownscalepr",
             .scope = {DataTypes({CONTINUOUS}), "CONTINUOUS data", " "},
             .keyword = &M::brownScalePr,
             .forms = {{{"Uniform", At<&M::brownScaleUni>, {kBounds}},
                        {"Gamma",
                         At<&M::brownScaleGamma>,
                         {Positive("Mean of the gamma must be positive", kFirstRead),
                          Positive("Variance of the gamma must be positive", kSecondRead)},
                         "Gamma Mean=# Var=#"},
                        {"Gammamean",
                         At<&M::brownScaleGammaMean>,
                         {Positive("Variance of the gamma must be positive")},
                         "Gamma Mean=<char. ave.> Var=#"},
                        {"Fixed", At<&M::brownScaleFix>}}},
             .confirm = ConfirmBrownScale},

            // Trees.
            {.name = "Unconstrained",
             .shown = "Brlenspr",
             .forms =
                 {{{"Uniform",
                    At<&M::brlensUni>,
                    {NumberCheck{kComplete, First, 0.0, 1e-6,
                                 "Lower value for uniform must equal 0.0"},
                     kBounds},
                    "Unconstrained:Uniform(#,#)"},
                   {"Exponential", At<&M::brlensExp>, {kRate}, "Unconstrained:Exponential(#)"}}},
             .numbersStored =
                 [](int division) {
                   modelParams[division].brlensPr = "Unconstrained";
                   modelParams[division].unconstrainedPr = optionValue.keyword;
                   return NO_ERROR;
                 }},
            {.name = "Nodeagepr", .keyword = &M::nodeAgePr},
            {.name = "Treeagepr",
             .keyword = &M::treeAgePr,
             .forms =
                 {{{"Gamma",
                    At<&M::treeAgeGamma>,
                    {Positive("Shape of the gamma must be positive", kFirstRead),
                     Positive("Rate (inverse scale) of the gamma must be positive", kSecondRead)}},
                   {"Exponential", At<&M::treeAgeExp>, {kRate}},
                   {"Fixed", At<&M::treeAgeFix>, {Positive("Fixed tree age must be positive")}}}}},
            {.name = "Speciationpr",
             .keyword = &M::speciationPr,
             .forms = {{{"Uniform", At<&M::speciationUni>, {kBounds}},
                        {"Exponential", At<&M::speciationExp>, {kRate}},
                        {"Fixed",
                         At<&M::speciationFix>,
                         {AtLeast(kAboveTiny, "Speciation rate cannot be fixed to 0.0")}}}}},
            {.name = "Extinctionpr",
             .keyword = &M::extinctionPr,
             .forms =
                 {{{"Beta", At<&M::extinctionBeta>, {Positive("Beta parameter must be positive")}},
                   {"Fixed",
                    At<&M::extinctionFix>,
                    {AtMost(1.0, "Relative extinction rate must be in the range [0,1]")}}}}},
            {.name = "Samplestrat",
             .keyword = &M::sampleStrat,
             .confirm = [](const ModelOption&, const std::string&, int) {}},
            {.name = "Popsizepr",
             .keyword = &M::popSizePr,
             .forms =
                 {{{"Lognormal",
                    At<&M::popSizeLognormal>,
                    {Positive("Standard deviation of Lognormal must be a positive number",
                              kSecondRead)}},
                   {"Uniform",
                    At<&M::popSizeUni>,
                    {Positive("Lower value for Uniform must be a positive number", kFirstRead),
                     Rising("Lower value for Uniform should be greater than upper value")}},
                   {"Gamma",
                    At<&M::popSizeGamma>,
                    {Positive("Shape (alpha) of Gamma must be a positive number", kFirstRead),
                     Positive("Rate (beta) of Gamma must be a positive number", kSecondRead)}},
                   {"Normal",
                    At<&M::popSizeNormal>,
                    {Positive("Mean of Truncated Normal must be a positive number", kFirstRead),
                     Positive("Standard deviation of Truncated Normal must be a positive number",
                              kSecondRead)},
                    "Truncated Normal(#,#)"},
                   {"Fixed",
                    At<&M::popSizeFix>,
                    {AtLeast(kAboveTiny, "Popsizepr cannot be fixed to 0.0")}}}}},
            {.name = "Popvarpr", .keyword = &M::popVarPr},
            {.name = "Growthpr",
             .keyword = &M::growthPr,
             .forms = {{{"Uniform", At<&M::growthUni>, {kBounds}},
                        {.keyword = "Exponential",
                         .numbers = At<&M::growthExp>,
                         .checks = {kRate},
                         .isMagnitude = YES},
                        {"Fixed", At<&M::growthFix>},
                        {"Normal",
                         At<&M::growthNorm>,
                         {Positive("Variance for normal distribution should be greater than zero",
                                   kSecondRead)}}}},
             .signedNumbers = 1},

            // Clocks.
            {.name = "Clockratepr",
             .keyword = &M::clockRatePr,
             .forms = {{{.keyword = "Fixed",
                         .numbers = At<&M::clockRateFix>,
                         .checks = {Positive("Fixed clock rate must be positive")},
                         .decimals = 6},
                        {.keyword = "Normal",
                         .numbers = At<&M::clockRateNormal>,
                         .checks = {Positive("Mean of the normal must be positive", kFirstRead),
                                    Positive("Standard deviation of the normal must be positive",
                                             kSecondRead)},
                         .decimals = 6},
                        {.keyword = "Lognormal",
                         .numbers = At<&M::clockRateLognormal>,
                         .checks = {Positive("Standard deviation of the lognormal must be positive",
                                             kSecondRead)},
                         .decimals = 6},
                        {.keyword = "Exponential",
                         .numbers = At<&M::clockRateExp>,
                         .checks = {kRate},
                         .decimals = 6},
                        {.keyword = "Gamma",
                         .numbers = At<&M::clockRateGamma>,
                         .checks = {Positive("Shape of the gamma must be positive", kFirstRead),
                                    Positive("Rate (inverse scale) of the gamma must be positive",
                                             kSecondRead)},
                         .decimals = 6}}},
             .signedNumbers = 1,
             .numbersStored = CheckClockRate,
             .confirm = ConfirmClockRate},
            {.name = "Clockvarpr",
             .keyword = &M::clockVarPr,
             .keywordStored =
                 [](int division) {
                   M& settings = modelParams[division];
                   if (settings.clockVarPr == "Bm") settings.clockVarPr = "TK02";
                   if (settings.clockVarPr == "Ibr") settings.clockVarPr = "Igr";
                 }},
            {.name = "Cppratepr",
             .keyword = &M::cppRatePr,
             .forms = {{{"Fixed",
                         At<&M::cppRateFix>,
                         {Within(1e-5F, 100.0,
                                 "CPP rate must be in the range 0.000010 - 100.000000")}},
                        {"Exponential", At<&M::cppRateExp>, {kRate}}}}},
            {.name = "Cppmultdevpr",
             .keyword = &M::cppMultDevPr,
             .forms = {{{"Fixed",
                         At<&M::cppMultDevFix>,
                         {Within(
                             1e-25F, 1e25F,
                             "The log standard deviation of rate multipliers must be in the range "
                             "0.000000 - 9999999562023526247432192.000000")}}}}},
            {.name = "TK02varpr",
             .keyword = &M::tk02varPr,
             .forms = {{{"Fixed",
                         At<&M::tk02varFix>,
                         {Within(1e-5F, 100000.0,
                                 "Ratevar (nu) must be in the range 0.000010 - 100000.000000")}},
                        {"Exponential", At<&M::tk02varExp>, {kRate}},
                        {"Uniform", At<&M::tk02varUni>, {kBounds}}}}},
            {.name = "Igrvarpr",
             .keyword = &M::igrvarPr,
             .forms = {{{"Fixed",
                         At<&M::igrvarFix>,
                         {Within(1e-5F, 100000.0,
                                 "Igrvar must be in the range 0.000010 - 100000.000000")}},
                        {"Exponential", At<&M::igrvarExp>, {kRate}},
                        {"Uniform", At<&M::igrvarUni>, {kBounds}}}}},
        });

}  // namespace

const ModelOption* FindPriorOption(std::string_view name) {
  if (name == "Bmvarpr") name = "TK02varpr";
  if (name == "Ibrvarpr") name = "Igrvarpr";
  const auto* const option = std::ranges::find(kOptions, name, &ModelOption::name);
  return option == kOptions.end() ? nullptr : option;
}

}  // namespace kestrel
