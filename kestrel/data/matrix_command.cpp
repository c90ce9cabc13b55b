/*
 * Reads the character matrix of a data or characters block, token by token, into
 * characters.matrix. DoMatrixParm passes each token to TakeToken, which decides whether it names a
 * row or holds entries; TakeStates then reads entries as single symbols or as one continuous
 * value. The reader keeps its place between tokens, while the position within a row is the
 * charCount of its taxon. DoMatrix ends the command: it checks the counts, then sets the default
 * partition, model and output names. Errors in reading or counting go through GiveUp.
 */
#include "kestrel/data/matrix_command.hpp"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "common/parse_number.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/data/character_partitions.hpp"
#include "kestrel/data/taxon_names.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model/link_table.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

// Where the reader of the matrix stands.
struct MatrixReader {
  // The current row's index is one less; 0 means that no row has begun.
  int taxonCount = 0;  // rows that have begun in the current block
  bool isFirstInterleavedBlock = YES;
  std::vector<std::string> rowNames;  // of the first block
  bool isNegative = NO;               // a '-' came before the next continuous value
  char bracket = 0;                   // that closes the set of states being read, 0 outside sets
  int theAmbigChar = 0;               // the states of that set
};
// Outlives a single call because a row, a set or a minus sign may span several tokens; StartMatrix
// resets it.
MatrixReader reader;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// Needs a row that has begun, or the index would be -1. As the count lives with the taxon, a row
// in a later interleaved block goes on where that taxon stopped.
int& Position() { return taxa.taxaInfo[reader.taxonCount - 1].charCount; }
bool IsRowFull() { return Position() == characters.numChar; }

bool IsSameName(const std::string& a, const std::string& b) {
  return StrCmpCaseInsensitive(a, b) == 0;
}

// The labels of a taxa block may be spelled differently in the matrix, whose rows have the order of
// the taxa.
Status CheckLabel(const std::string& name) {
  const std::string& label = taxa.taxaNames[reader.taxonCount - 1];
  if (IsSameName(name, label)) return NO_ERROR;
  int taxon = 0;
  // The label of another taxon means a wrong order and is refused. A name that is no label at all,
  // such as b_2 in the place of b, passes with a warning.
  if (CheckString(taxa.taxaNames, name, taxon) == NO_ERROR) {
    return Refuse("Could not find taxon %s in correct position in list of taxa\n", name.c_str());
  }
  PrintMessage("WARNING: Row '%s' of the matrix is taken for taxon '%s'\n", name.c_str(),
               label.c_str());
  return NO_ERROR;
}

// Later blocks of an interleaved matrix have the names of the first one, or the labels.
Status CheckLaterName(const std::string& name) {
  const int row = reader.taxonCount - 1;
  // If the first block wrote b_2 for the label b, both spellings are accepted here.
  if (IsSameName(name, reader.rowNames[row]) || IsSameName(name, taxa.taxaNames[row])) {
    return NO_ERROR;
  }
  int taxon = 0;
  const bool isKnown = CheckString(taxa.taxaNames, name, taxon) == NO_ERROR;
  return Refuse("Could not find taxon %s in %slist of taxa\n", name.c_str(),
                isKnown ? "correct position in " : "");
}

void ShowTaxon(const std::string& name) {
  // Pads to the digits of the highest taxon number: 120 taxa give a width of 3. The width stops at
  // 4.
  const int width = static_cast<int>(std::to_string(std::min(taxa.numTaxa, 9999)).size());
  PrintMessage("Taxon %*d -> %s\n", width, reader.taxonCount, name.c_str());
}

Status StartRow(const std::string& name) {
  // Only an interleaved row can end within a set. Elsewhere an open set leaves the row short of an
  // entry, so TakeToken reads on over the line break.
  if (reader.bracket != 0) {
    return Refuse("Found no \"%c\" before taxon %s\n", reader.bracket, name.c_str());
  }
  ++reader.taxonCount;
  reader.isNegative = NO;
  if (!reader.isFirstInterleavedBlock) return CheckLaterName(name);
  reader.rowNames.push_back(name);
  if ((taxa.isTaxsetDef ? CheckLabel(name) : AddTaxonName(name)) != NO_ERROR) return ERROR;
  ShowTaxon(name);
  // Makes room for the whole row at once, so that Store can write by index even when the entries
  // arrive in several blocks.
  characters.matrix.resize(characters.matrix.size() + characters.numChar);
  return NO_ERROR;
}

Status RefuseExtra() {
  return Refuse("Found more than %d characters for taxon %s\n", characters.numChar,
                taxa.taxaNames[reader.taxonCount - 1].c_str());
}

// Entries lie row after row: with 4 characters, position 1 of the second row is entry 1 * 4 + 1 =
// 5. Position() is held by reference, so the increment moves the taxon's charCount.
void Store(int code) {
  const std::size_t row = reader.taxonCount - 1;
  int& position = Position();
  characters.matrix[row * characters.numChar + position] = code;
  ++position;
}

// Keeps the largest number of states that a row has asked for. Missing entries and gaps tell
// nothing about it and are left out.
void StoreStates(int code) {
  CharInfo& info = characters.charInfo[Position()];
  if (code != MISSING && code != GAP) {
    info.numStates = std::max(info.numStates, CharacterNumber(code, info.charType));
  }
  Store(code);
}

// Copies the entry of the first row, whose index in the matrix is the position itself. Store is
// enough, since numStates has already taken that entry into account.
Status StoreMatch() {
  const int position = Position();
  if (reader.taxonCount == 1) return Refuse("Matching characters cannot be in first taxon\n");
  // In an interleaved matrix the first row may have 2 entries so far while this row is at its
  // third.
  if (position >= taxa.taxaInfo[0].charCount) {
    return Refuse("The first taxon has no character %d to match yet\n", position + 1);
  }
  Store(characters.matrix[position]);
  return NO_ERROR;
}

// A continuous character, which takes a whole token.
Status TakeValue(const std::string& tkn) {
  // After a '-' only a number may follow; a second sign or a match symbol falls through to the
  // refusal below.
  if (!reader.isNegative) {
    if (tkn == "-") {
      reader.isNegative = YES;
      return NO_ERROR;
    }
    if (tkn.size() == 1 && tkn[0] == characters.matchId) return StoreMatch();
  }
  // Asking for a digit or a point first shuts out words such as nan, whatever the number parser
  // accepts.
  const bool isNumber = IsIn(tkn[0], "0123456789.");
  const std::optional<double> value = isNumber ? common::ParseNumber<double>(tkn) : std::nullopt;
  if (!value) return Refuse("Expecting a number for the continuous character\n");
  // 1.001 * 1000 is a little less than 1001.
  constexpr double kRounding = 1.0 + 4.0 * std::numeric_limits<double>::epsilon();
  // Values are kept as whole thousandths, cut off toward zero: 2.25 becomes 2250 and 1.2345
  // becomes 1234.
  const double thousandths = std::trunc(*value * 1000.0 * kRounding);
  // Compared as a double, because casting a value that int cannot hold is undefined. The sign is
  // applied later, so one bound serves both signs.
  if (thousandths > std::numeric_limits<int>::max()) {
    return Refuse("The value %s is too large for a continuous character\n", tkn.c_str());
  }
  Store(static_cast<int>(reader.isNegative ? -thousandths : thousandths));
  reader.isNegative = NO;
  return NO_ERROR;
}

Status TakeCode(char symbol, int& code) {
  const int position = Position();
  const int type = characters.charInfo[position].charType;
  if (type == CONTINUOUS) return Refuse("Expecting a number for the continuous character\n");
  if (CharacterCode(symbol, code, type) == NO_ERROR) return NO_ERROR;
  // Within a set the error goes up without a message from this function.
  if (reader.bracket != 0) return ERROR;
  return Refuse("Error while reading character position %d (charCode %d)\n", position + 1, code);
}

Status CloseSet() {
  // No state has been added since the bracket opened, as in "()".
  if (reader.theAmbigChar == 0) return Refuse("Found an empty set of states\n");
  reader.bracket = 0;
  StoreStates(reader.theAmbigChar);
  return NO_ERROR;
}

// A symbol between brackets, which hold the states that an entry may have.
Status TakeMember(char symbol) {
  if (symbol == reader.bracket) return CloseSet();
  if (symbol == ',') return NO_ERROR;
  if (symbol == (reader.bracket == ')' ? '(' : '{')) {
    return Refuse("Found an inappropriate \"%c\"\n", symbol);
  }
  int code = 0;
  // A set holds real states only, so the missing and gap symbols are refused in it.
  if (TakeCode(symbol, code) != NO_ERROR || code == MISSING || code == GAP) return ERROR;
  // States are bits and a set is their union: A (1) and G (4) give 5. The position stays put until
  // CloseSet stores the result.
  reader.theAmbigChar |= code;
  return NO_ERROR;
}

// The order of the tests matters: in an open set each symbol goes to TakeMember, so the match
// symbol has its meaning only outside sets.
Status TakeSymbol(char symbol) {
  if (IsRowFull()) return RefuseExtra();
  if (reader.bracket != 0) return TakeMember(symbol);
  if (symbol == characters.matchId) return StoreMatch();
  if (symbol == '(' || symbol == '{') {
    reader.bracket = symbol == '(' ? ')' : '}';
    reader.theAmbigChar = 0;
    characters.matrixHasPoly |= symbol == '{';
    return NO_ERROR;
  }
  int code = 0;
  if (TakeCode(symbol, code) != NO_ERROR) return ERROR;
  StoreStates(code);
  return NO_ERROR;
}

Status TakeStates(const std::string& tkn) {
  // Comes before the lookup in charInfo, because the position of a full row lies past the last
  // character.
  if (IsRowFull()) return RefuseExtra();
  if (characters.charInfo[Position()].charType == CONTINUOUS) return TakeValue(tkn);
  // One token may fill many characters, so TakeSymbol checks again for a full row at each symbol.
  // A token of states cannot run on into a continuous character, which TakeCode refuses.
  for (const char symbol : tkn) {
    if (TakeSymbol(symbol) != NO_ERROR) return ERROR;
  }
  // Lets a comma follow while a set is open, as in "(AC , G)". DoMatrixParm resets the expectation
  // at the next token.
  if (reader.bracket != 0) parser.expecting |= Expecting(TOKEN_COMMA);
  return NO_ERROR;
}

Status StartMatrix() {
  reader = {};
  parser.isFirstMatrixRead = NO;
  // Makes the first token a row name even if it stands on the same line as the command.
  parser.foundNewLine = YES;
  return characters.defMatrix ? Refuse("The matrix has been read already\n") : NO_ERROR;
}

Status TakeToken(const std::string& tkn) {
  if (parser.isFirstMatrixRead && StartMatrix() != NO_ERROR) return ERROR;
  // The row count is tested first because IsRowFull needs a row. Without interleaving a row may
  // take several lines, so a line break ends it only once it is full.
  const bool rowGoesOn = reader.taxonCount > 0 && !characters.isInterleaved && !IsRowFull();
  if (!parser.foundNewLine || rowGoesOn) return TakeStates(tkn);
  parser.foundNewLine = NO;
  // Every taxon has had its row. An interleaved matrix starts again at the first taxon; in another
  // one this row is too many.
  if (reader.taxonCount == taxa.numTaxa) {
    if (!characters.isInterleaved) return Refuse("Too many taxa in matrix\n");
    reader.taxonCount = 0;
    reader.isFirstInterleavedBlock = NO;
  }
  return StartRow(tkn);
}

Status CheckPlace() {
  if (characters.charInfo.empty()) {
    return Refuse("Number of taxa and characters needs to be defined before matrix is read\n");
  }
  if (!execution.inMatrixBlock()) {
    return Refuse("Must be in data or characters block to read in character matrix\n");
  }
  return NO_ERROR;
}

// A matrix that failed leaves no data. Outside its blocks the command has nothing to do with the
// data that are there.
Status GiveUp() {
  if (!execution.inMatrixBlock()) return ERROR;
  FreeModel();
  FreeMatrix();
  return ERROR;
}

Status CheckCounts() {
  // If the command had no tokens, the reader may still hold the count of an earlier matrix.
  const int rows = parser.isFirstMatrixRead ? 0 : reader.taxonCount;
  if (rows != taxa.numTaxa) {
    return Refuse("Problem with number of taxa read in (%d taxa read in, while expecting %d)\n",
                  rows, taxa.numTaxa);
  }
  for (int i = 0; i < taxa.numTaxa; ++i) {
    if (taxa.taxaInfo[i].charCount == characters.numChar) continue;
    return Refuse(
        "Problem with number of characters read in (%d expected for taxon %d, %d read in)\n",
        characters.numChar, i, taxa.taxaInfo[i].charCount);
  }
  return NO_ERROR;
}

// Reads all entries, so it must follow CheckCounts. A single missing or ambiguous entry in any row
// is enough to mark the character.
void FlagUncertainCharacters() {
  for (int i = 0; i < taxa.numTaxa; ++i) {
    for (int c = 0; c < characters.numChar; ++c) {
      CharInfo& info = characters.charInfo[c];
      const int code = characters.Entry(i, c);
      info.isMissAmbig |= IsMissing(code, info.charType) || IsAmbig(code, info.charType);
    }
  }
}

Status SetDefaultPartitions() {
  characters.partitionNames.emplace_back("Default");
  FinishTaxonNames();
  if (SetPartition(0) != NO_ERROR) return ERROR;
  SetSpeciespartition(0);
  if (characters.numCurrentDivisions == 1) {
    PrintMessage("Setting default partition (does not divide up characters)\n");
  } else {
    PrintMessage("Setting default partition, dividing characters into %d parts\n",
                 characters.numCurrentDivisions);
  }
  return NO_ERROR;
}

// Output files are called after the file with the data.
void SetOutputNames() {
  const std::string& name = execution.inputFileName;
  // For apes.nex, several runs give apes.nex.run1.t and apes.nex.run2.t to compare; a single run
  // gives apes.nex.t for both.
  const bool isOneRun = chainParams.numRuns == 1;
  chainParams.chainFileName = name;
  sumtParams.sumtFileName = sumtParams.sumtOutfile = name;
  sumpParams.fileName = sumpParams.outputName = name;
  comptreeParams.outputName = name;
  comptreeParams.filename1 = name + (isOneRun ? ".t" : ".run1.t");
  comptreeParams.filename2 = name + (isOneRun ? ".t" : ".run2.t");
  plotParams.fileName = name + (isOneRun ? ".p" : ".run1.p");
  PrintMessage("Setting output file names to \"%s%s.<p|t>\"\n", name.c_str(),
               isOneRun ? "" : ".run<i>");
}

}  // namespace

Status DoMatrixParm(std::string_view /*parmName*/, const std::string& tkn) {
  // Drops the comma that TakeStates may have allowed after the previous token.
  parser.expecting = parser.commandPtr->expectAfterName;
  if (CheckPlace() == NO_ERROR && TakeToken(tkn) == NO_ERROR) return NO_ERROR;
  return GiveUp();
}

Status DoMatrix() {
  if (CheckPlace() != NO_ERROR || CheckCounts() != NO_ERROR) return GiveUp();
  FlagUncertainCharacters();
  PrintMessage("Successfully read matrix\n");
  if (characters.matrixHasPoly) {
    PrintMessage("Matrix  contains polymorphisms, interpreted as ambiguity\n");
  }
  // From here on the matrix counts as read, and a second one is refused by StartMatrix. Later
  // failures return ERROR without going through GiveUp.
  characters.defMatrix = YES;
  if (SetDefaultPartitions() != NO_ERROR) return ERROR;
  if (SetModelDefaults() != NO_ERROR) return ERROR;
  if (SetUpAnalysis(settings.globalSeed) != NO_ERROR) return ERROR;
  SetOutputNames();
  return NO_ERROR;
}

}  // namespace kestrel
