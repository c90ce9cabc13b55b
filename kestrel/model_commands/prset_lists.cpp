/*
 * Reads the prior options whose values are lists or special words, one token per call. On entry
 * parser.expecting tells the kind of token at hand, and before a reader returns successfully it
 * sets the kinds that may follow. The shared optionValue collects keyword, word and numbers
 * between calls, and the values are usually stored in the target divisions at the closing
 * parenthesis. FindPriorReader gives out the readers by option name, and ShareOutDirichlet spreads
 * one Dirichlet parameter over the states.
 */
#include "kestrel/model_commands/prset_lists.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "common/format.hpp"
#include "common/parse_number.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/division_models.hpp"
#include "kestrel/model_commands/prset_rows.hpp"
#include "kestrel/records/amino_acid_models.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

constexpr OptionScope kDiscrete = {
    DataTypes({DNA, RNA, PROTEIN, RESTRICTION, STANDARD}),
    "data of at least one of the following type: DNA, RNA, PROTEIN, RESTRICTION, STANDARD"};

// Each number is written with a trailing comma and the last comma is dropped, so 1 and 0.25 give
// "1.00,0.25". An empty list gives an empty string.
std::string Join(std::span<const KesFlt> numbers) {
  std::string text;
  for (const KesFlt number : numbers) text += common::Format("%.2f,", number);
  if (!text.empty()) text.pop_back();
  return text;
}

// Starts an option or opens its parentheses. NO for a token that needs the option's own care.
bool TakeFrame(int afterParenthesis) {
  if (parser.expecting == Expecting(TOKEN_EQUALS)) {
    // All options share optionValue, so it is cleared at the equals sign; otherwise numbers left
    // from the option before would be counted with this one.
    optionValue = {};
    parser.expecting = Expecting(TOKEN_WORD);
    return YES;
  }
  if (parser.expecting != Expecting(TOKEN_LEFTPAREN)) return NO;
  parser.expecting = afterParenthesis;
  return YES;
}

// Statefreqpr: Dirichlet(a), Dirichlet(a,c,g,t), Fixed(a,c,g,t), Fixed(Equal), Fixed(Empirical).

constexpr ModelOption kStateFreqs = {.prior = &kStateFreqPr,
                                     .scope = kDiscrete,
                                     .confirm = [](const ModelOption&, const std::string&, int) {}};

// Checks a complete list before it is stored. The sum may be off by 0.001 to allow for rounding,
// so 0.1,0.2,0.3,0.3 with a sum of 0.9 is refused.
Status CheckFrequencies(std::span<const KesFlt> pi, int division) {
  KesFlt sum = 0.0;
  for (const KesFlt frequency : pi) sum += frequency;
  if (std::abs(sum - 1.0) > 0.001) return Refuse("State frequencies do not sum to 1.0\n");
  const bool isNucleotide = IsNucleotide(ModelDataType(modelParams[division])) && pi.size() == 4;
  // In the order A, C, G, T, entries 0 and 2 are the purines and 1 and 3 the pyrimidines. Thus
  // 0.5,0,0.5,0 is refused although it sums to 1.
  if (isNucleotide && (pi[0] + pi[2] == 0.0 || pi[1] + pi[3] == 0.0)) {
    return Refuse("Purines and pyrimidines must both have frequencies above 0\n");
  }
  const auto isPresent = [](KesFlt frequency) { return frequency > 0.0; };
  if (std::ranges::count_if(pi, isPresent) < 2) {
    return Refuse("At least two states must have frequencies above 0\n");
  }
  return NO_ERROR;
}

// The end of "Found 3 state frequencies but expecting 4"
Status RefuseCount(const char* what, int division) {
  return Refuse("Found %zu %s but expecting %d\n", optionValue.numbers.size(), what,
                modelParams[division].nStates);
}

// Takes either one number for each state or a single total to share out. An empty list, as left by
// Dirichlet(Equal), fails the count below, so minmax always has a number to look at.
Status StoreDirichlet(ModelParams& settings, int division) {
  const std::vector<KesFlt>& numbers = optionValue.numbers;
  const std::size_t states = NumStates(division);
  if (numbers.size() != 1 && numbers.size() != states) {
    return RefuseCount("dirichlet parameters", division);
  }
  const auto [least, most] = std::ranges::minmax(numbers);
  if (least <= 0.0) return Refuse("Dirichlet parameter must be positive\n");
  if (most > kMostShape) {
    return Refuse("Dirichlet parameter cannot be greater than %.2f\n", kMostShape);
  }
  if (numbers.size() == states) {
    std::ranges::copy(numbers, settings.stateFreqsDir.begin());
    settings.numDirParams = static_cast<int>(states);
    // A full list has no common total, so the sum is set to 0; a single number is kept as the sum,
    // from which ShareOutDirichlet works out the shares.
    settings.sumOfDirParams = 0.0;
  } else {
    settings.sumOfDirParams = numbers[0];
    ShareOutDirichlet(settings, static_cast<int>(states));
  }
  // The array can be longer than the number of states, so only the part in use is confirmed.
  const std::span<const KesFlt> parameters(settings.stateFreqsDir.data(), states);
  Confirm(kStateFreqs, "Dirichlet(" + Join(parameters) + ")", division);
  return NO_ERROR;
}

Status StoreFixed(ModelParams& settings, int division) {
  const std::vector<KesFlt>& numbers = optionValue.numbers;
  // No numbers means that Equal or Empirical was given. Only the word is stored then, and the
  // frequencies in the array stay as they were.
  if (numbers.empty()) {
    settings.stateFreqsFixType = optionValue.word;
    Confirm(kStateFreqs, "Fixed(" + optionValue.word + ")", division);
    return NO_ERROR;
  }
  if (static_cast<int>(numbers.size()) != NumStates(division)) {
    return RefuseCount("state frequencies", division);
  }
  if (CheckFrequencies(numbers, division) != NO_ERROR) return ERROR;
  settings.stateFreqsFixType = "User";
  std::ranges::copy(numbers, settings.stateFreqsFix.begin());
  Confirm(kStateFreqs, "Fixed(" + Join(numbers) + ")", division);
  return NO_ERROR;
}

Status StoreStateFreqs() {
  std::vector<int> divisions;
  if (FindTargets(kStateFreqs, kStateFreqs.scope, divisions) != NO_ERROR) return ERROR;
  // Numbers cannot be checked before this point because the expected count depends on the states
  // of each target division.
  const auto store = optionValue.keyword == "Fixed" ? StoreFixed : StoreDirichlet;
  for (const int division : divisions) {
    if (store(ChangeSettings(division), division) != NO_ERROR) return ERROR;
  }
  parser.expecting = kAfterOption;
  return NO_ERROR;
}

Status TakeStateFreqs(const std::string& tkn) {
  constexpr std::size_t kMost = std::tuple_size_v<decltype(ModelParams::stateFreqsDir)>;
  if (TakeFrame(Expecting(TOKEN_NUMBER) | Expecting(TOKEN_WORD))) return NO_ERROR;
  std::vector<KesFlt>& numbers = optionValue.numbers;
  // The previous call may have allowed several kinds of token, but here expecting holds just the
  // kind that arrived, so it can be compared with single values.
  switch (parser.expecting) {
    case Expecting(TOKEN_WORD):
      // A word comes up twice in this option: first as the keyword, then inside the parentheses as
      // Equal or Empirical. An empty keyword tells the two apart.
      if (optionValue.keyword.empty()) {
        const Status status = TakeKeyword(kStateFreqs, tkn);
        parser.expecting = Expecting(TOKEN_LEFTPAREN);
        return status;
      }
      if (IsSame("Equal", tkn) != kDifferent) {
        optionValue.word = "Equal";
      } else if (IsSame("Empirical", tkn) != kDifferent) {
        optionValue.word = "Empirical";
      } else {
        return RefuseValue(kStateFreqs);
      }
      parser.expecting = Expecting(TOKEN_RIGHTPAREN);
      return NO_ERROR;
    case Expecting(TOKEN_NUMBER): {
      const std::optional<KesFlt> number = common::ParseNumber<KesFlt>(tkn);
      if (!number) return RefuseValue(kStateFreqs);
      // Checked before the number is added, so the list never outgrows the array into which it is
      // copied.
      if (numbers.size() == kMost) return Refuse("Too many arguments in Statefreqpr\n");
      numbers.push_back(*number);
      parser.expecting = Expecting(TOKEN_COMMA) | Expecting(TOKEN_RIGHTPAREN);
      return NO_ERROR;
    }
    case Expecting(TOKEN_COMMA):
      parser.expecting = Expecting(TOKEN_NUMBER);
      return NO_ERROR;
    case Expecting(TOKEN_RIGHTPAREN):
      return StoreStateFreqs();
    default:
      return ERROR;
  }
}

// Symdirihyperpr is a common option but for Fixed(Infinity), the limit of equal frequencies.
Status TakeSymmetricDirichlet(const std::string& tkn) {
  const ModelOption& option = *FindPriorOption("Symdirihyperpr");
  // Kept aside because TakeToken changes parser.expecting, and the kind of the current token is
  // needed again after that call.
  const int tokenType = parser.expecting;
  if (tokenType == Expecting(TOKEN_WORD) && !optionValue.keyword.empty()) {
    if (optionValue.keyword != "Fixed" || IsSame("Infinity", tkn) == kDifferent) {
      return Refuse("Problem setting Symdirihyperpr\n");
    }
    optionValue.word = "Infinity";
    parser.expecting = Expecting(TOKEN_RIGHTPAREN);
    return NO_ERROR;
  }
  // The word is set only by Infinity, so this closing parenthesis ends Fixed(Infinity); any other
  // value is closed by TakeToken.
  if (tokenType == Expecting(TOKEN_RIGHTPAREN) && !optionValue.word.empty()) {
    std::vector<int> divisions;
    if (FindTargets(option, option.scope, divisions) != NO_ERROR) return ERROR;
    for (const int division : divisions) {
      // Infinity is stored as -1, a value outside the range of a real parameter.
      ChangeSettings(division).symBetaFix = -1.0;
      Confirm(option, "Beta(Infinity)", division);
    }
    parser.expecting = kAfterOption;
    return NO_ERROR;
  }
  const Status status = TakeToken(option, tkn);
  // After the opening parenthesis TakeToken allows for its own tokens only, so a word is added for
  // Infinity. It is allowed after other keywords too and refused when it arrives.
  if (tokenType == Expecting(TOKEN_LEFTPAREN)) parser.expecting |= Expecting(TOKEN_WORD);
  return status;
}

// Aamodelpr: Fixed(Wag), Mixed, Mixed(0.1,...,Exponential(-2.3)) with ten probabilities, the
// last form giving the logarithm of one.

constexpr ModelOption kAaModel = {
    .name = "Aamodelpr",
    .keyword = &ModelParams::aaModelPr,
    .confirm = [](const ModelOption& option, const std::string& value, int division) {
      // Fixed is confirmed later, together with the model's name; only Mixed is complete with its
      // keyword.
      if (value == "Mixed") Confirm(option, value, division);
    }};

Status TakeAaModelName(const std::string& tkn) {
  const auto isMeant = [&tkn](std::string_view name) { return IsSame(name, tkn) != kDifferent; };
  // The first name in the list that the word can stand for wins, so a short form such as "m" is
  // settled by the order of the names.
  const auto* match = std::ranges::find_if(kAaModelNames, isMeant);
  // Accepts the spelling with a double s, which does not match the listed name, and comes before
  // the test for an unknown model.
  if (isMeant("Blossum")) match = &kAaModelNames[AAMODEL_BLOSUM];
  if (match == kAaModelNames.end()) return Refuse("Invalid amino acid model\n");
  const std::string name(*match);
  for (const int division : TargetDivisions()) {
    ChangeSettings(division).aaModel = name;
    Confirm(kAaModel, "Fixed(" + name + ")", division);
  }
  parser.expecting = Expecting(TOKEN_RIGHTPAREN);
  return NO_ERROR;
}

// Turns one weight into its logarithm: 0.1 becomes about -2.303, and anything up to 1e-12 becomes
// -1e9, since the logarithm of 0 is not finite. Inside Exponential the number already is the
// logarithm, and a dash seen before it makes it negative, so Exponential(-2.3) gives -2.3.
Status TakeAaModelProbability(const std::string& tkn) {
  constexpr KesFlt kLnImpossible = -1e9;
  const std::optional<KesFlt> number = common::ParseNumber<KesFlt>(tkn);
  if (!number) return RefuseValue(kAaModel);
  if (optionValue.numbers.size() == kAaMatrices) {
    return Refuse("Too many arguments in Aamodelpr\n");
  }
  const bool isLogarithm = !optionValue.word.empty();
  KesFlt lnProbability = *number > 1e-12 ? std::log(*number) : kLnImpossible;
  if (isLogarithm) lnProbability = optionValue.isNegative ? -*number : *number;
  optionValue.numbers.push_back(lnProbability);
  // Cleared at once, or the next Exponential would come out negative too.
  optionValue.isNegative = NO;
  // Inside Exponential only its own closing parenthesis may follow; in the outer list a comma may
  // come as well.
  parser.expecting = Expecting(TOKEN_RIGHTPAREN);
  if (!isLogarithm) parser.expecting |= Expecting(TOKEN_COMMA);
  return NO_ERROR;
}

Status CloseAaModel() {
  // Both Exponential and the whole list end in a parenthesis. The word is set only while
  // Exponential is open, and clearing it sends the next parenthesis on to the end of the list.
  if (!optionValue.word.empty()) {  // the end of Exponential
    optionValue.word.clear();
    parser.expecting = Expecting(TOKEN_COMMA) | Expecting(TOKEN_RIGHTPAREN);
    return NO_ERROR;
  }
  parser.expecting = kAfterOption;
  // The name of a fixed model was stored when it arrived, so the parenthesis has nothing left to
  // do.
  if (optionValue.keyword == "Fixed") return NO_ERROR;
  // More than ten weights were refused as they came in, so a list that passes here has exactly
  // ten.
  if (optionValue.numbers.size() < kAaMatrices) {
    return Refuse("Too few arguments in Aamodelpr\n");
  }
  for (const int division : TargetDivisions()) {
    ModelParams& settings = ChangeSettings(division);
    if (settings.dataType != PROTEIN) continue;
    std::ranges::copy(optionValue.numbers, settings.aaModelPrProbs.begin());
  }
  return NO_ERROR;
}

Status TakeAaModel(const std::string& tkn) {
  constexpr int kProbability = Expecting(TOKEN_NUMBER) | Expecting(TOKEN_WORD);
  // At an equals sign these values may still stem from the option before. That does no harm, as
  // TakeFrame then expects a word whatever it is given.
  const bool isFixed = optionValue.keyword == "Fixed";
  const int logarithm = Expecting(TOKEN_NUMBER) | Expecting(TOKEN_DASH);
  // The parenthesis opens either the list, where a number or Exponential may follow, or
  // Exponential itself, where a number or a dash may follow.
  const int listed = optionValue.word.empty() ? kProbability : logarithm;
  if (TakeFrame(isFixed ? Expecting(TOKEN_WORD) : listed)) return NO_ERROR;
  switch (parser.expecting) {
    case Expecting(TOKEN_WORD):
      if (optionValue.keyword.empty()) {
        const Status status = TakeKeyword(kAaModel, tkn);
        // Mixed may stand without a list, so the command may also go on to the next option or end
        // here.
        parser.expecting =
            Expecting(TOKEN_LEFTPAREN) | (optionValue.keyword == "Mixed" ? kAfterOption : 0);
        return status;
      }
      if (isFixed) return TakeAaModelName(tkn);
      if (IsSame("Exponential", tkn) == kDifferent) {
        return Refuse("Invalid argument \"%s\"\n", tkn.c_str());
      }
      optionValue.word = "Exponential";
      parser.expecting = Expecting(TOKEN_LEFTPAREN);
      return NO_ERROR;
    case Expecting(TOKEN_DASH):
      optionValue.isNegative = YES;
      parser.expecting = Expecting(TOKEN_NUMBER);
      return NO_ERROR;
    case Expecting(TOKEN_NUMBER):
      return TakeAaModelProbability(tkn);
    case Expecting(TOKEN_COMMA):
      parser.expecting = kProbability;
      return NO_ERROR;
    case Expecting(TOKEN_RIGHTPAREN):
      return CloseAaModel();
    default:
      return ERROR;
  }
}

// Ratepr: Fixed, Variable, Dirichlet(a,b,...) with a parameter for each target.

constexpr ModelOption kRate = {
    .name = "Ratepr",
    .scope = kDiscrete,
    .keyword = &ModelParams::ratePr,
    .keywordStored =
        [](int division) {
          ModelParams& settings = modelParams[division];
          // Variable is a Dirichlet with parameter 1, so it is stored under that name. For an
          // explicit Dirichlet the 1 is replaced once its numbers have been read.
          if (settings.ratePr == "Variable") settings.ratePr = "Dirichlet";
          settings.ratePrDir = 1.0;
        },
    .confirm =
        [](const ModelOption& option, const std::string& /*value*/, int division) {
          // The line for Dirichlet has to wait for the numbers and is printed by StoreRates.
          if (optionValue.keyword == "Dirichlet") return;
          const bool isFixed = optionValue.keyword == "Fixed";
          Confirm(option, isFixed ? "Fixed" : "Variable [Dirichlet(..,1,..)]", division);
        }};

Status StoreRates() {
  const std::vector<int> divisions = TargetDivisions();
  std::string partitions;
  for (std::size_t i = 0; i < divisions.size(); ++i) {
    // The index fits because TakeRates lets the list close only when it has one number for each
    // target.
    ChangeSettings(divisions[i]).ratePrDir = optionValue.numbers[i];
    // Four targets give " 1, 2, 3, and 4": a comma goes before each but the first, with "and"
    // added before the last.
    if (i > 0) partitions += i + 1 == divisions.size() ? ", and" : ",";
    partitions += " " + std::to_string(divisions[i] + 1);
  }
  const char* const plural = divisions.size() > 1 ? "s" : "";
  const std::string suffix =
      modelParams.size() == 1 ? "" : common::Format(" for partition%s", plural) + partitions;
  PrintMessage("Setting Ratepr to Dirichlet(%s)%s\n", Join(optionValue.numbers).c_str(),
               suffix.c_str());
  parser.expecting = kAfterOption;
  return NO_ERROR;
}

Status TakeRates(const std::string& tkn) {
  if (TakeFrame(Expecting(TOKEN_NUMBER))) return NO_ERROR;
  switch (parser.expecting) {
    case Expecting(TOKEN_WORD): {
      const Status status = TakeKeyword(kRate, tkn);
      if (optionValue.keyword == "Dirichlet") parser.expecting = Expecting(TOKEN_LEFTPAREN);
      return status;
    }
    case Expecting(TOKEN_NUMBER): {
      const std::optional<KesFlt> number = common::ParseNumber<KesFlt>(tkn);
      if (!number) return RefuseValue(kRate);
      // The lower limit is a float, which lies slightly below 0.0001, so 0.0001 itself is
      // accepted.
      if (*number < 0.0001F || *number > 10000.0) {
        return Refuse("Ratemultiplier Dirichlet parameter %f out of range\n", *number);
      }
      optionValue.numbers.push_back(*number);
      // The number of targets decides what may follow: a comma until each target has its number,
      // then only the parenthesis. With one target the list closes after the first number.
      const bool isLast = optionValue.numbers.size() == TargetDivisions().size();
      parser.expecting = Expecting(isLast ? TOKEN_RIGHTPAREN : TOKEN_COMMA);
      return NO_ERROR;
    }
    case Expecting(TOKEN_COMMA):
      parser.expecting = Expecting(TOKEN_NUMBER);
      return NO_ERROR;
    case Expecting(TOKEN_RIGHTPAREN):
      return StoreRates();
    default:
      return ERROR;
  }
}

// The value is a bare number without keyword or parentheses, so the option does without TakeFrame
// and optionValue. 1 is accepted and 0 is not.
Status TakeSamplingProbability(const std::string& tkn) {
  constexpr ModelOption kOption = {.name = "Sampleprob"};
  if (parser.expecting == Expecting(TOKEN_EQUALS)) {
    parser.expecting = Expecting(TOKEN_NUMBER);
    return NO_ERROR;
  }
  const std::optional<KesFlt> number = common::ParseNumber<KesFlt>(tkn);
  if (!number || *number <= 0.0 || *number > 1.0) {
    return Refuse("Invalid Sampleprob argument (should be between 0 and 1)\n");
  }
  for (const int division : TargetDivisions()) {
    ChangeSettings(division).sampleProb = *number;
    Confirm(kOption, common::Format("%.2f", *number), division);
  }
  parser.expecting = kAfterOption;
  return NO_ERROR;
}

}  // namespace

// Gives each state an equal part of the stored total: a total of 1 is 0.25 each for 4 states and
// 0.05 each for 20. The total itself is kept, so the shares can be worked out again for another
// number of states.
void ShareOutDirichlet(ModelParams& settings, int numStates) {
  const KesFlt share = settings.sumOfDirParams * (1.0 / numStates);
  std::fill_n(settings.stateFreqsDir.begin(), numStates, share);
  settings.numDirParams = numStates;
}

// The name must be the full one in this exact spelling. For any other name the result is null, and
// DoPrsetParm goes on to the option table.
ValueReader FindPriorReader(std::string_view name) {
  struct Reader {
    std::string_view name;
    ValueReader take;
  };
  static constexpr auto kReaders =
      std::to_array<Reader>({{"Aamodelpr", TakeAaModel},
                             {"Brlenspr", TakeBranchLengthToken},
                             {"Ratepr", TakeRates},
                             {"Sampleprob", TakeSamplingProbability},
                             {"Statefreqpr", TakeStateFreqs},
                             {"Symdirihyperpr", TakeSymmetricDirichlet},
                             {"Topologypr", TakeTopologyToken}});
  const auto* const reader = std::ranges::find(kReaders, name, &Reader::name);
  return reader == kReaders.end() ? nullptr : reader->take;
}

}  // namespace kestrel
