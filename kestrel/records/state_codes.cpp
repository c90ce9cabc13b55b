/*
 * Translates matrix symbols into integer codes and codes back into symbols. Tables built at
 * compile time give the code of each byte value; Decode tries the table first and then the gap and
 * missing symbols in the global characters, so those must be set before symbols are decoded.
 * CharacterCode picks the table by data type and reports an unknown symbol as an error. The way
 * back relies on bit k standing for state k.
 */
#include "kestrel/records/state_codes.hpp"

#include <array>
#include <bit>
#include <string_view>

#include "kestrel/base/printing.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

constexpr int kUnknown = -1;

// The index of a letter plus 1 is its set, with A = 1, C = 2, G = 4 and T = 8: R stands at index
// 4, so its code is 5 = A + G. WhichNuc reads the same string backwards, so the order can't
// change.
constexpr std::string_view kNucleotideSets = "ACMGRSVTWYHKDBN";  // codes 1 to 15
constexpr std::string_view kNucleotides = "ACGT";
constexpr std::string_view kAminoAcids = "ARNDCQEGHILKMFPSTWYV";
constexpr std::string_view kDigits = "0123456789";

// The code of each symbol, kUnknown for one that the data type doesn't have.
using SymbolTable = std::array<int, 256>;

constexpr void Add(SymbolTable& table, char symbol, int code) {
  // Where char is signed, a byte such as 0xE9 is negative and would index before the table without
  // the cast.
  table[static_cast<unsigned char>(symbol)] = code;
  if (symbol >= 'A' && symbol <= 'Z') table[symbol - 'A' + 'a'] = code;
}

// Symbol k stands for state k.
constexpr SymbolTable OneStateEach(std::string_view symbols) {
  SymbolTable table{};
  // Without this, an absent symbol would have code 0, which Decode takes for a known one.
  table.fill(kUnknown);
  for (std::size_t k = 0; k < symbols.size(); ++k) Add(table, symbols[k], 1 << k);
  return table;
}

constexpr SymbolTable kNucleotideCodes = [] {
  SymbolTable table = OneStateEach("");
  for (std::size_t i = 0; i < kNucleotideSets.size(); ++i) {
    Add(table, kNucleotideSets[i], static_cast<int>(i) + 1);
  }
  Add(table, 'U', 8);
  return table;
}();
constexpr SymbolTable kProteinCodes = [] {
  SymbolTable table = OneStateEach(kAminoAcids);
  Add(table, 'X', MISSING);
  return table;
}();
constexpr SymbolTable kRestrictionCodes = [] {
  SymbolTable table = OneStateEach("01");
  Add(table, 'A', 1);
  Add(table, 'B', 2);
  return table;
}();
constexpr SymbolTable kStandardCodes = OneStateEach(kDigits);

int Decode(const SymbolTable& table, char symbol) {
  const int code = table[static_cast<unsigned char>(symbol)];
  // The table goes first: a letter of the data type keeps its meaning even when it is also the gap
  // or missing symbol.
  if (code != kUnknown) return code;
  if (symbol == characters.gapId) return GAP;
  return symbol == characters.missingId ? MISSING : kUnknown;
}

Status Check(int code, char symbol, const char* typeName) {
  if (code != kUnknown) return NO_ERROR;
  return Refuse("Unrecognized %s character '%c'\n", typeName, symbol);
}

char LabelOf(std::string_view labels, int state) {
  return state >= 0 && state < static_cast<int>(labels.size()) ? labels[state] : '?';
}

// The label of a single state, '*' for several of the data type's states.
char ShowSet(int code, std::string_view labels, char missing) {
  // MISSING and GAP lie above 1 << 20 and would come out as a blank further down, so they are
  // tested first.
  if (code == MISSING) return missing;
  if (code == GAP) return '-';
  if (code <= 0 || code >= 1 << labels.size()) return ' ';
  // For a single bit, CharacterNumber is the state plus 1: code 8 gives 4, hence labels[3].
  return NBits(code) == 1 ? labels[CharacterNumber(code, STANDARD) - 1] : '*';
}

}  // namespace

int NucID(char symbol) { return Decode(kNucleotideCodes, symbol); }
int ProtID(char symbol) { return Decode(kProteinCodes, symbol); }
int KSResID(char symbol) { return Decode(kRestrictionCodes, symbol); }
int StandID(char symbol) { return Decode(kStandardCodes, symbol); }

Status CharacterCode(char symbol, int& code, int dataType) {
  switch (dataType) {
    case DNA:
    case RNA:
      code = NucID(symbol);
      return Check(code, symbol, "DNA/RNA");
    case PROTEIN:
      code = ProtID(symbol);
      return Check(code, symbol, "Protein");
    case RESTRICTION:
      code = KSResID(symbol);
      return Check(code, symbol, "Restriction");
    case STANDARD:
      code = StandID(symbol);
      return Check(code, symbol, "Standard");
    case CONTINUOUS:
      PrintMessage("CharacterCode function cannot check continuous characters\n");
      return NO_ERROR;
    default:
      return Refuse("Unrecognized character type (%d)\n", dataType);
  }
}

char WhichNuc(int code) {
  if (code == MISSING) return '?';
  if (code == GAP) return '-';
  return code > 0 && code <= static_cast<int>(kNucleotideSets.size()) ? kNucleotideSets[code - 1]
                                                                      : ' ';
}
char WhichAA(int code) { return ShowSet(code, kAminoAcids, '?'); }
char WhichRes(int code) { return ShowSet(code, "01", 'N'); }
char WhichStand(int code) { return ShowSet(code, kDigits, 'N'); }
double WhichCont(int code) { return code * 0.001; }

char StateCode_NUC4(int state) { return LabelOf(kNucleotides, state); }
char StateCode_AA(int state) { return LabelOf(kAminoAcids, state); }
char StateCode_Std(int state) { return LabelOf(kDigits, state); }

std::string State_DOUBLET(int state) {
  // State 6 is 1 * 4 + 2, so C and G.
  return {StateCode_NUC4(state / 4), StateCode_NUC4(state % 4)};
}

std::string State_CODON(int state, int division) {
  std::string codon;
  for (const int nucleotide : modelParams[division].codonNucs[state]) {
    codon += StateCode_NUC4(nucleotide);
  }
  return codon;
}

bool IsMissing(int code, int dataType) {
  switch (dataType) {
    case DNA:
    case RNA:
      // Nucleotide data count as missing when all four bits are set, 1 + 2 + 4 + 8; MISSING itself
      // answers no here.
      return code == 15;
    case RESTRICTION:
      return code == 3;
    case PROTEIN:
    case STANDARD:
      return code == MISSING || code == GAP;
    case CONTINUOUS:
      return NO;
    default:
      KestrelPrint("Unknown datatype in \"IsMissing\"\n");
      return NO;
  }
}

bool IsAmbig(int code, int dataType) {
  switch (dataType) {
    case DNA:
    case RNA:
    case PROTEIN:
    case RESTRICTION:
    case STANDARD:
      // code & (code - 1) drops the lowest bit, so something is left only for two or more states:
      // 5 & 4 = 4, but 4 & 3 = 0. MISSING and GAP have several bits too and must be excluded by
      // name.
      return code != MISSING && code != GAP && (code & (code - 1)) != 0;
    case CONTINUOUS:
      return NO;
    default:
      KestrelPrint("Unknown datatype in \"IsAmbig\"\n");
      return NO;
  }
}

int NBits(int code) { return std::popcount(static_cast<unsigned>(code)); }

int CharacterNumber(int code, int dataType) {
  // The place of the highest bit, counted from 1: code 8 gives 4, and code 5 gives 3.
  return dataType == CONTINUOUS ? 0 : std::bit_width(static_cast<unsigned>(code));
}

}  // namespace kestrel
