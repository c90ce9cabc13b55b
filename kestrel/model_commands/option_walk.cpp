/*
 * Reads the value of a command option as a small state machine over parser.expecting. TakeToken
 * picks the step by the type of the current token, and the step sets what may come next: '='
 * clears optionValue, TakeKeyword writes a keyword to the targets at once, TakeNumber gathers
 * numbers in optionValue, and at ')' StoreNumbers writes them. The form found for a prior's
 * keyword decides whether numbers follow, how many and within which bounds.
 */
#include "kestrel/model_commands/option_walk.hpp"

#include <algorithm>

#include "common/parse_number.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/division_models.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

std::string ShownName(const ModelOption& option) {
  return *option.shown == '\0' ? option.Name() : option.shown;
}

// Null for a keyword that stands by itself.
const PriorForm* FindForm(const ModelOption& option) {
  const PriorForm* form =
      option.prior == nullptr ? nullptr : option.prior->Find(optionValue.keyword);
  return form == nullptr || form->field.Read == nullptr ? nullptr : form;
}

// Measured in division 0 whichever divisions are targeted, so a field must have the same length in
// all of them.
std::size_t CountOf(const PriorForm& form) { return form.field.Read(modelParams[0]).size(); }

Status CheckNumbers(const PriorForm& form, NumberCheck::Moment moment) {
  // Only the checks meant for this moment run, and the first to fail prints its refusal. The
  // bounds themselves are allowed values.
  for (const NumberCheck& check : form.checks) {
    if (check.moment != moment) continue;
    const KesFlt value = check.value(optionValue.numbers);
    if (value < check.least || value > check.most) return Refuse("%s\n", check.refusal);
  }
  return NO_ERROR;
}

Status StoreNumbers(const ModelOption& option) {
  const PriorForm& form = *FindForm(option);
  std::vector<KesFlt>& numbers = optionValue.numbers;
  const std::size_t count = CountOf(form);
  // Fewer numbers than the field holds can only mean a single shared one, since TakeNumber lets
  // ')' follow no other incomplete list. It is split evenly: 2.0 over 4 places gives 0.5 in each.
  if (numbers.size() < count) {
    numbers.assign(count, numbers[0] * (1.0 / static_cast<KesFlt>(count)));
  }
  if (CheckNumbers(form, NumberCheck::kComplete) != NO_ERROR) return ERROR;
  std::vector<int> divisions;
  if (FindTargets(option, option.scope, divisions) != NO_ERROR) return ERROR;
  for (const int division : divisions) {
    std::ranges::copy(numbers, form.field.Write(ChangeSettings(division)).begin());
    // Comes after the write but before the confirmation, so a value refused here isn't announced
    // for this division.
    if (CheckNumbers(form, NumberCheck::kStored) != NO_ERROR) return ERROR;
    option.confirm(option, form.distribution->Text(numbers, form.decimals), division);
    if (option.numbersStored != nullptr && option.numbersStored(division) != NO_ERROR) return ERROR;
  }
  parser.expecting = kAfterOption;
  return NO_ERROR;
}

Status TakeNumber(const ModelOption& option, const std::string& tkn) {
  const std::optional<KesFlt> number = common::ParseNumber<KesFlt>(tkn);
  if (!number) return RefuseValue(option);
  const PriorForm& form = *FindForm(option);
  std::vector<KesFlt>& numbers = optionValue.numbers;
  // The dash came as a token of its own. After it, 1.5 is kept as -1.5, or as 1.5 where the form
  // takes magnitudes.
  numbers.push_back(optionValue.isNegative && !form.isMagnitude ? -*number : *number);
  optionValue.isNegative = NO;
  const bool isFirst = numbers.size() == 1;
  const bool isSecond = numbers.size() == 2;
  if (CheckNumbers(form, NumberCheck::kEachRead) != NO_ERROR) return ERROR;
  if (isFirst && CheckNumbers(form, NumberCheck::kFirstRead) != NO_ERROR) return ERROR;
  if (isSecond && CheckNumbers(form, NumberCheck::kSecondRead) != NO_ERROR) return ERROR;
  const bool isComplete = numbers.size() == CountOf(form);
  parser.expecting = Expecting(isComplete ? TOKEN_RIGHTPAREN : TOKEN_COMMA);
  // In a shared form of 4 numbers the first may be followed by ',' or ')', the second and third
  // only by ',' and the fourth only by ')'.
  if (isFirst && form.isShared) parser.expecting |= Expecting(TOKEN_RIGHTPAREN);
  return NO_ERROR;
}

int ExpectingNumber(const ModelOption& option) {
  // With signedNumbers = 1 a dash may come before the first number, while the list is still empty,
  // but not before the second.
  const bool isSigned = static_cast<int>(optionValue.numbers.size()) < option.signedNumbers;
  return Expecting(TOKEN_NUMBER) | (isSigned ? Expecting(TOKEN_DASH) : 0);
}

}  // namespace

std::optional<Status> TakeCommonToken(std::string_view parmName, const std::string& tkn,
                                      const char* needsMatrix) {
  if (!characters.defMatrix) return Refuse("%s\n", needsMatrix);
  // The first token of a command drops the applyto list of an earlier one. Clearing the flag lets
  // the following tokens keep the list given in this command.
  if (parser.inValidCommand) {
    activeParts.Clear();
    parser.inValidCommand = NO;
  }
  if (parser.expecting == Expecting(TOKEN_PARAMETER)) {
    parser.expecting = Expecting(TOKEN_EQUALS);
    return NO_ERROR;
  }
  if (parmName == "Applyto") return activeParts.TakeToken(tkn);
  return std::nullopt;
}

Status TakeToken(const ModelOption& option, const std::string& tkn) {
  switch (parser.expecting) {
    case Expecting(TOKEN_EQUALS):
      // Numbers or a sign left over from an earlier option must not count towards this one.
      optionValue = {};
      parser.expecting = Expecting(TOKEN_WORD);
      return NO_ERROR;
    case Expecting(TOKEN_WORD):
      return TakeKeyword(option, tkn);
    case Expecting(TOKEN_LEFTPAREN):
    case Expecting(TOKEN_COMMA):
      parser.expecting = ExpectingNumber(option);
      return NO_ERROR;
    case Expecting(TOKEN_DASH):
      optionValue.isNegative = YES;
      parser.expecting = Expecting(TOKEN_NUMBER);
      return NO_ERROR;
    case Expecting(TOKEN_NUMBER):
      return TakeNumber(option, tkn);
    case Expecting(TOKEN_RIGHTPAREN):
      return StoreNumbers(option);
    default:
      return ERROR;
  }
}

Status TakeKeyword(const ModelOption& option, const std::string& tkn) {
  const PriorRow* const prior = option.prior;
  const std::string allowed =
      prior == nullptr ? parser.paramPtr->allowedValues : prior->Keywords('|');
  // A whole keyword may be the beginning of another: Gamma and Gammamean.
  const PriorForm* const whole = prior == nullptr ? nullptr : prior->Find(tkn);
  if (whole != nullptr) {
    optionValue.keyword = whole->distribution->keyword;
  } else if (IsArgValid(tkn, allowed, optionValue.keyword) != NO_ERROR) {
    return RefuseValue(option);
  }
  std::vector<int> divisions;
  if (FindTargets(option, option.scope, divisions) != NO_ERROR) return ERROR;
  // Must come after the keyword is stored, because FindForm looks it up in optionValue. If numbers
  // follow, the confirmation is left to StoreNumbers, which can show them.
  const bool isComplete = FindForm(option) == nullptr;
  const auto keyword = prior == nullptr ? option.keyword : prior->keyword;
  for (const int division : divisions) {
    ModelParams& settings = ChangeSettings(division);
    if (keyword != nullptr) settings.*keyword = optionValue.keyword;
    if (option.keywordStored != nullptr) option.keywordStored(division);
    if (isComplete) option.confirm(option, settings.*keyword, division);
  }
  parser.expecting = isComplete ? kAfterOption : Expecting(TOKEN_LEFTPAREN);
  return NO_ERROR;
}

Status RefuseValue(const ModelOption& option) {
  if (*option.refusal != '\0') return Refuse("%s\n", option.refusal);
  return Refuse("Invalid %s argument\n", option.Name().c_str());
}

ModelParams& ChangeSettings(int division) {
  analysis.setUpAnalysisSuccess = NO;
  return modelParams[division];
}

Status FindTargets(const ModelOption& option, const OptionScope& scope,
                   std::vector<int>& divisions) {
  divisions = TargetDivisions();
  std::erase_if(divisions, [&scope](int division) {
    const ModelParams& settings = modelParams[division];
    const int type = scope.asModelled ? ModelDataType(settings) : settings.dataType;
    // For a scope of types 1 and 2 the mask is 6: type 2 has the bit 4 and stays, type 0 has the
    // bit 1 and is removed. The default of -1 has all bits set and keeps every type.
    return (scope.dataTypes & DataTypes({type})) == 0;
  });
  // Without a warning text an empty list counts as success, and the callers' loops then do
  // nothing.
  if (!divisions.empty() || scope.neededData == nullptr) return NO_ERROR;
  return Refuse(
      "Warning: %s can be set only for partition containing %s.\t\t\t\t\t\t\tCurrently there is no "
      "active partition with such data.%s",
      option.Name().c_str(), scope.neededData, scope.warningEnd);
}

void Confirm(const ModelOption& option, const std::string& value, int division) {
  PrintMessage("Setting %s to %s%s\n", ShownName(option).c_str(), value.c_str(),
               PartitionSuffix(division).c_str());
}

}  // namespace kestrel
