/*
 * Records pairs of nucleotides and breaks in the data, both as marks in characters.charInfo. The
 * parameter functions mark characters as soon as a token is read, and DoPairs and DoBreaks finish
 * the command with a report. A pairs command replaces all former pairs, while breaks add up over
 * several commands. A number that is refused clears every mark of its kind, including those of
 * earlier commands. Changes also mark the analysis as not set up when a division has a model that
 * depends on them.
 */
#include "kestrel/data/site_commands.hpp"

#include <algorithm>
#include <initializer_list>
#include <string>
#include <string_view>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/data/set_lists.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

// The pair that the current command defines.
struct PairDefinition {
  // Counts from 1, because a pairNumber of 0 means that the character has no pair.
  int pairId = 1;
  bool firstPair = YES;  // the next character is the first of the pair
};
PairDefinition definition;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// The analysis is out of date when a division has one of the models of nucleotides.
void NoteChange(std::initializer_list<std::string_view> nucModels) {
  for (const ModelParams& settings : modelParams) {
    if (std::ranges::find(nucModels, settings.nucModel) != nucModels.end()) {
      // This only ever withdraws the flag; without a matching model it keeps its value.
      analysis.setUpAnalysisSuccess = NO;
    }
  }
}
void NotePairs() { NoteChange({"Doublet"}); }
void NoteBreaks() { NoteChange({"Codon", "Protein"}); }  // correlated rates look at them later

void ClearPairs() {
  for (CharInfo& info : characters.charInfo) info.pairNumber = 0;
  // defPairs falls together with the numbers, so that it doesn't announce pairs that are gone.
  characters.defPairs = NO;
  NotePairs();
}

void ClearBreaks() {
  for (CharInfo& info : characters.charInfo) info.breakAfter = NO;
  NoteBreaks();
}

bool IsCharacter(std::optional<int> number) {
  // Reading may give no number at all, which counts as out of range, like 0.
  return number && *number >= 1 && *number <= characters.numChar;
}

Status RefuseNumber(const std::string& tkn) {
  // Prints the token rather than a number, since the text may not have given one.
  return Refuse("Character number %s is out of range (should be between %d and %d)\n", tkn.c_str(),
                1, characters.numChar);
}

void StartPairs() {
  // DoPairs sets this flag at the end of a command, so pairs left by a half-read command don't
  // bring up the message.
  if (characters.defPairs) {
    PrintMessage("Character pairs have been previously defined \n");
    PrintMessage("Now overwriting old pairings\n");
  }
  ClearPairs();  // a refused command may have left some
  // A command that stopped at "1:2, 3" leaves pair 2 half filled; the next one must start with the
  // first character of pair 1.
  definition = {};
  PrintMessage("Defining character pairings:\n\n");
  PrintMessage("   Pair --  First Second \n");
}

// TakeCharacter calls this only for types other than DNA and RNA, so the default covers what
// remains after the three named types.
Status RefuseType(int character) {
  const char* description = "";
  switch (characters.charInfo[character - 1].charType) {
    case PROTEIN:
      description = "an amino acid character";
      break;
    case RESTRICTION:
      description = "a restriction site character";
      break;
    case STANDARD:
      description = "a \"standard\" character";
      break;
    default:
      description = "a continuously varying character";
  }
  KestrelPrint("%s  Pairings may only include nucleotide data\n", settings.spacer);
  KestrelPrint("%s  Character %d is %s\n", settings.spacer, character, description);
  return ERROR;
}

Status TakeCharacter(const std::string& tkn) {
  const std::optional<int> number = ReadInteger(tkn);
  if (!IsCharacter(number)) {
    // The row of a pair has no line end after its first character, so this keeps the message off
    // that row.
    KestrelPrint("\n");
    return RefuseNumber(tkn);
  }
  CharInfo& info = characters.charInfo[*number - 1];
  // The number is set as soon as a character is accepted, so this also finds "1:1", where both
  // halves are the same.
  if (info.pairNumber != 0) {
    KestrelPrint("\n");
    return Refuse("Character number %d has already been included in a pairing\n", *number);
  }
  if (info.charType != DNA && info.charType != RNA) {
    KestrelPrint("\n");
    return RefuseType(*number);
  }
  info.pairNumber = definition.pairId;
  if (definition.firstPair) {
    PrintMessage("   %4d --  %5d  ", definition.pairId, *number);
    // Only a colon may follow the first half and only a comma or semicolon the second, so the
    // parser itself refuses an incomplete pair.
    parser.expecting = Expecting(TOKEN_COLON);
  } else {
    KestrelPrint("%5d\n", *number);
    parser.expecting = Expecting(TOKEN_COMMA) | Expecting(TOKEN_SEMICOLON);
  }
  definition.firstPair = !definition.firstPair;
  return NO_ERROR;
}

}  // namespace

Status DoPairsParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before you can define pairs of characters\n");
  }
  // foundFirst must be NO at the first token of a command. That token clears the old pairs and
  // prints the heading; the later ones carry on with the table.
  if (!parser.foundFirst) StartPairs();
  parser.foundFirst = YES;
  if (parser.expecting == Expecting(TOKEN_NUMBER)) {
    const Status status = TakeCharacter(tkn);
    // One wrong character drops the whole command: after "1:2, 7:3" with six characters, 1 and 2
    // have no pair either.
    if (status != NO_ERROR) ClearPairs();
    return status;
  }
  // A comma moves on to the next pair, a colon stays in the same one. In "1:4, 3:2" characters 1
  // and 4 get 1, and 3 and 2 get 2.
  if (parser.expecting == Expecting(TOKEN_COMMA)) ++definition.pairId;
  parser.expecting = Expecting(TOKEN_NUMBER);
  return NO_ERROR;
}

Status DoPairs() {
  KestrelPrint("\n");
  PrintMessage("Successfully defined character pairings\n");
  // Set only here, so it holds for pairs of a complete command. The analysis was already marked
  // when the old pairs were cleared.
  characters.defPairs = YES;
  return NO_ERROR;
}

Status DoBreaksParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before you can define breaks in the data\n");
  }
  const std::optional<int> number = ReadInteger(tkn);
  if (!IsCharacter(number)) {
    // Breaks of earlier commands go too, not just those of this one.
    ClearBreaks();
    return RefuseNumber(tkn);
  }
  if (*number == characters.numChar) {
    PrintMessage("Character number %d is the last character. Kestrel will define the\n", *number);
    PrintMessage("break, even though it doesn't make too much sense.\n");
  }
  // The mark counts from 0 while the token counts from 1. Naming a character twice changes
  // nothing.
  characters.charInfo[*number - 1].breakAfter = YES;
  NoteBreaks();
  parser.expecting = Expecting(TOKEN_SEMICOLON) | Expecting(TOKEN_NUMBER);
  return NO_ERROR;
}

Status DoBreaks() {
  int count = 0;
  std::string numbers;
  // Goes through all characters, so the report includes breaks of earlier commands, in rising
  // order whatever the order of the tokens.
  for (int i = 0; i < characters.numChar; ++i) {
    if (!characters.charInfo[i].breakAfter) continue;
    // Every number brings its own space, so the lists in the messages end with one.
    numbers += common::Format("%d ", i + 1);
    ++count;
  }
  if (count == 1) {
    PrintMessage("One data break found after character %s\n", numbers.c_str());
    PrintMessage("Successfully defined one break in data\n");
  } else {
    PrintMessage("%d data breaks found after characters: %s\n", count, numbers.c_str());
    PrintMessage("Successfully defined %d breaks in data\n", count);
  }
  return NO_ERROR;
}

}  // namespace kestrel
