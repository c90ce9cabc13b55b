/*
 * Reads the options of the matrix layout one token at a time and stores their values in
 * `characters` as they come. DoFormatParm finds the option in kOptions, steps over its name and
 * '=' and hands the later tokens to the option's function. parser.expecting serves as the state:
 * it tells which kind of token has just come and is then set to the kinds allowed next.
 * parser.foundFirst tells whether the bracket of mixed data or the opening quote of symbols has
 * passed. DoFormat checks the divisions at the end.
 */
#include "kestrel/data/format_command.hpp"

#include <algorithm>
#include <array>

#include "kestrel/base/printing.hpp"
#include "kestrel/data/character_partitions.hpp"
#include "kestrel/data/set_lists.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/language/value_options.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

constexpr int kSymbol = Expecting(TOKEN_WORD) | Expecting(TOKEN_NUMBER) |
                        Expecting(TOKEN_QUESTION) | Expecting(TOKEN_DASH) |
                        Expecting(TOKEN_ASTERISK) | Expecting(TOKEN_EXCLAMATION) |
                        Expecting(TOKEN_PERCENT) | Expecting(TOKEN_OTHER);
// No names here: the characters of a division are given by number, and a ',' or ')' ends their
// list.
constexpr ListStyle kMixedList = {"Character", "partition",
                                  Expecting(TOKEN_NUMBER) | Expecting(TOKEN_DASH) |
                                      Expecting(TOKEN_BACKSLASH) | Expecting(TOKEN_COMMA) |
                                      Expecting(TOKEN_RIGHTPAREN)};

Status SetInterleave(const std::string& tkn) {
  return StoreFlag(
      characters.isInterleaved, tkn,
      {"interleaved data", "Data matrix is interleaved", "Data matrix is not interleaved"});
}

// What a symbol stands for, and how messages speak of it.
struct Symbol {
  char Characters::*id;
  const char* option;
  const char* coded;
  const char* clash;
};
constexpr Symbol kGap = {&Characters::gapId, "gap", "Gaps",
                         "Gap character matches matching or missing characters\n"};
constexpr Symbol kMissing = {&Characters::missingId, "missing", "Missing data",
                             "Missing character matches matching or gap characters\n"};
constexpr Symbol kMatch = {&Characters::matchId, "matchchar", "Matching characters",
                           "Matching character matches gap or missing characters\n"};

Status SetSymbol(const Symbol& symbol, const std::string& tkn) {
  if (tkn.size() != 1) return Refuse("Invalid %s argument %s\n", symbol.option, tkn.c_str());
  for (const Symbol& other : {kGap, kMissing, kMatch}) {
    // A symbol may repeat its own value but not take one of the other two, as a cell of the matrix
    // could then be read in two ways. After missing=?, matchchar=? is refused.
    if (other.id != symbol.id && characters.*other.id == tkn[0]) {
      return Refuse("%s", symbol.clash);
    }
  }
  characters.*symbol.id = tkn[0];
  PrintMessage("%s coded as %s\n", symbol.coded, tkn.c_str());
  return NO_ERROR;
}

// The code of a type is its place in the list, counted from 1: Dna is 1, Rna 2, Standard 5. The
// order has to agree with constants such as DNA and MIXED. A keyword that is not in the list would
// give 8, so callers pass the full one that IsArgValid wrote to `value`.
int TypeNamed(std::string_view keyword) {
  constexpr auto kTypes = std::to_array<std::string_view>(
      {"Dna", "Rna", "Protein", "Restriction", "Standard", "Mixed", "Continuous"});
  return static_cast<int>(std::ranges::find(kTypes, keyword) - kTypes.begin()) + 1;
}

void SetAllToDivision(int division) {
  for (std::vector<int>& divisions : characters.partitionId) divisions[0] = division;
}

Status SetDataType(const std::string& tkn) {
  std::string value;
  if (IsArgValid(tkn, value) != NO_ERROR) return Refuse("Invalid data type argument\n");
  characters.dataType = TypeNamed(value);
  characters.isMixed = characters.dataType == MIXED;
  // Mixed data start with no division, and 0 marks the characters as not yet taken. Other types
  // put all of them in division 1. This also clears the divisions of an earlier format.
  characters.numDivisions = characters.isMixed ? 0 : 1;
  SetAllToDivision(characters.numDivisions);
  for (CharInfo& info : characters.charInfo) info.charType = characters.dataType;
  PrintMessage("Data is %s\n", value.c_str());
  parser.expecting = characters.isMixed ? Expecting(TOKEN_LEFTPAREN) : kAfterOption;
  return NO_ERROR;
}

// The type of the next list of characters.
Status SetPartType(const std::string& tkn) {
  std::string value;
  if (IsArgValid(tkn, value) != NO_ERROR) return Refuse("Invalid data type argument\n");
  // dataType holds the type of the current part until FinishMixed sets it back to MIXED.
  characters.dataType = TypeNamed(value);
  if (characters.dataType == MIXED) {
    return Refuse("Cannot have mixed datatype within a mixed datatype\n");
  }
  // Each part has a fresh list. numDivisions rises only when the part ends, hence the + 1 in the
  // message.
  setDefinition.list.Start(characters.numChar, kMixedList);
  PrintMessage("   Data for partition %d is %s\n", characters.numDivisions + 1, value.c_str());
  parser.expecting = Expecting(TOKEN_COLON);
  return NO_ERROR;
}

// The characters of the list become a division of the current type.
Status FinishPart() {
  SetList& list = setDefinition.list;
  if (list.AddPending() != NO_ERROR) return ERROR;
  for (int c = 0; c < characters.numChar; ++c) {
    if (list.Ids()[c] == 0) continue;
    int& division = characters.partitionId[c][0];
    // Already taken by an earlier part: in mixed(dna:1-10\3,protein:1-5) dna has 1, 4, 7 and 10,
    // so protein fails at 1.
    if (division != 0) {
      return Refuse(
          "Improperly formatted partition (same character found in multiple partitions)\n");
    }
    division = characters.numDivisions + 1;
    characters.charInfo[c].charType = characters.dataType;
  }
  ++characters.numDivisions;
  parser.expecting = Expecting(TOKEN_WORD);
  return NO_ERROR;
}

Status FinishMixed() {
  if (FinishPart() != NO_ERROR) return ERROR;
  characters.dataType = MIXED;
  if (characters.numDivisions > 1) {
    PrintMessage("There are a total of %d default data divisions\n", characters.numDivisions);
  }
  parser.expecting = kAfterOption;
  return NO_ERROR;
}

Status TakeDataType(const std::string& tkn) {
  // For mixed(dna:1-5,rna:6) the path is SetDataType, the '(', SetPartType, the ':', numbers to
  // the list and FinishPart at the ','; then rna goes the same way until FinishMixed at the ')'.
  switch (parser.expecting) {
    case Expecting(TOKEN_WORD):
      return parser.foundFirst ? SetPartType(tkn) : SetDataType(tkn);
    case Expecting(TOKEN_LEFTPAREN):
      parser.foundFirst = YES;
      parser.expecting = Expecting(TOKEN_WORD);
      return NO_ERROR;
    case Expecting(TOKEN_COLON):
      parser.expecting = Expecting(TOKEN_NUMBER);
      return NO_ERROR;
    case Expecting(TOKEN_COMMA):
      return FinishPart();
    case Expecting(TOKEN_RIGHTPAREN):
      return FinishMixed();
    default:
      return setDefinition.list.TakeToken(tkn);
  }
}

// A list between double quotes.
Status SkipSymbols(const std::string& /*tkn*/) {
  // A semicolon ends the command, so it is refused even between quotes.
  constexpr int kAnything =
      ~(Expecting(TOKEN_COMMAND) | Expecting(TOKEN_PARAMETER) | Expecting(TOKEN_SEMICOLON));
  // The opening quote comes with foundFirst unset; a quote after that closes the list.
  const bool isClosed = parser.expecting == Expecting(TOKEN_QUOTE) && parser.foundFirst;
  parser.expecting = isClosed ? kAfterOption : kAnything;
  parser.foundFirst = YES;
  return NO_ERROR;
}

// The second field is the kinds of token allowed after the '='. Equate needs no function, as
// ExpectValue refuses it at the '='.
constexpr auto kOptions = std::to_array<ValueOption>({
    {"Interleave", Expecting(TOKEN_WORD), SetInterleave},
    {"Datatype", Expecting(TOKEN_WORD), TakeDataType},
    {"Gap", kSymbol, [](const std::string& tkn) { return SetSymbol(kGap, tkn); }},
    {"Missing", kSymbol, [](const std::string& tkn) { return SetSymbol(kMissing, tkn); }},
    {"Matchchar", kSymbol, [](const std::string& tkn) { return SetSymbol(kMatch, tkn); }},
    {"Symbols", Expecting(TOKEN_QUOTE), SkipSymbols},
    {"Equate", 0, nullptr},
});

Status ExpectValue(const ValueOption& option) {
  if (option.name == "Equate") {
    return Refuse(
        "Error: Kestrel does not support 'Equate' macros; please remove or comment out\n");
  }
  if (option.name == "Symbols") {
    PrintMessage(
        "Warning: Kestrel does not support 'symbols' specifications; default symbols assumed\n");
  }
  parser.expecting = option.valueTypes;
  return NO_ERROR;
}

Status CheckPlaceOfFormat() {
  if (!execution.inMatrixBlock()) {
    return Refuse("Formats can only be defined in a data or characters block\n");
  }
  if (!characters.defChars) {
    return Refuse("The dimensions of the matrix must be defined before the format\n");
  }
  if (characters.defMatrix) return Refuse("The format must be defined before the matrix\n");
  return NO_ERROR;
}

}  // namespace

Status DoFormatParm(std::string_view parmName, const std::string& tkn) {
  if (CheckPlaceOfFormat() != NO_ERROR) return ERROR;
  const ValueOption& option = *FindOption(kOptions, parmName);
  if (parser.expecting == Expecting(TOKEN_PARAMETER)) {
    // Cleared for each option, so that a finished mixed type or list of symbols does not affect
    // the next.
    parser.foundFirst = NO;
    parser.expecting = Expecting(TOKEN_EQUALS);
    // Interleave may stand alone and then means yes; a '=' with a value can still follow.
    if (parmName != "Interleave") return NO_ERROR;
    characters.isInterleaved = YES;
    parser.expecting |= kAfterOption;
    return NO_ERROR;
  }
  // Between quotes a '=' is a symbol.
  if (parser.expecting == Expecting(TOKEN_EQUALS) && !parser.foundFirst) return ExpectValue(option);
  // Set before the call, so that the function can still replace it. Datatype and Symbols read
  // parser.expecting to see where they are, so it has to reach them unchanged.
  if (option.name != "Datatype" && option.name != "Symbols") parser.expecting = kAfterOption;
  return option.store(tkn);
}

Status DoFormat() {
  if (!execution.inMatrixBlock()) {
    return Refuse("Formats can only be defined in a data or characters block\n");
  }
  // Only now are all divisions known; a character that has none is refused here.
  return CheckDefaultPartition();
}

}  // namespace kestrel
