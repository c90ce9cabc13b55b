/*
 * Translates the characters of nucleotide and amino-acid alignments into code numbers and sets of
 * states. A code is the place of a character's entry in the list of its alphabet; MakeTable turns
 * both lists into tables by byte at compile time, and FindCode reads them. StatesOfCode gives the
 * states of a code as bits, so that Are_Compatible can compare two characters with a single AND.
 */
#include "sorrel/alignment/character_states.hpp"

#include <array>
#include <string_view>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

struct Code {
  std::string_view characters;
  std::int32_t states;
};

constexpr std::int32_t kAllNucleotides = 0b1111;
// The four plain bases come first, bit i for code i, because Assign_State takes codes below 4 as
// single states. The others join the bits of their bases: M is A or C, 0b0011.
constexpr std::array<Code, 15> kNucleotideCodes{{
    {"A", 0b0001},
    {"C", 0b0010},
    {"G", 0b0100},
    {"TU", 0b1000},
    {"M", 0b0011},
    {"R", 0b0101},
    {"W", 0b1001},
    {"S", 0b0110},
    {"Y", 0b1010},
    {"K", 0b1100},
    {"B", 0b1110},
    {"D", 0b1101},
    {"H", 0b1011},
    {"V", 0b0111},
    {"-?NOX", kAllNucleotides},
}};

constexpr std::int32_t kAllAminoAcids = (1 << 20) - 1;
// Letters in one entry share a code, so B is read as N and Z as Q. Entry 20 stands for all states.
constexpr std::array<std::string_view, 21> kAminoAcidCodes{"A", "R", "NB", "D", "C", "QZ", "E",
                                                           "G", "H", "I",  "L", "K", "M",  "F",
                                                           "P", "S", "T",  "W", "Y", "V",  "-?X"};

using CodeTable = std::array<std::int8_t, 256>;

constexpr CodeTable MakeTable(Alphabet_Code alphabet) {
  CodeTable table{};
  for (std::int8_t& code : table) code = -1;
  const int codes = alphabet == kNucleotides ? static_cast<int>(kNucleotideCodes.size())
                                             : static_cast<int>(kAminoAcidCodes.size());
  for (int code = 0; code < codes; ++code) {
    const std::string_view characters =
        alphabet == kNucleotides ? kNucleotideCodes[code].characters : kAminoAcidCodes[code];
    for (const char character : characters) {
      table[static_cast<unsigned char>(character)] = static_cast<std::int8_t>(code);
    }
  }
  return table;
}

// FindCode uses the alphabet as an index, so this order must match the values of Alphabet_Code.
constexpr std::array<CodeTable, 2> kTables{MakeTable(kNucleotides), MakeTable(kAminoAcids)};

int FindCode(char character, Alphabet_Code alphabet) {
  return kTables[alphabet][static_cast<unsigned char>(character)];
}

// The states of a character as sequences hold them after reading, or 0.
std::int32_t StatesInSequence(char character, Alphabet_Code alphabet) {
  const std::string_view normalised = alphabet == kNucleotides ? "-?NOU" : "-?";
  const int code = FindCode(character, alphabet);
  if (code < 0 || normalised.find(character) != std::string_view::npos) return 0;
  return StatesOfCode(code, alphabet);
}

}  // namespace

int CountCodes(Alphabet_Code alphabet) {
  return static_cast<int>(alphabet == kNucleotides ? kNucleotideCodes.size()
                                                   : kAminoAcidCodes.size());
}

int Assign_State_With_Ambiguity(char character, Alphabet_Code alphabet) {
  const int code = FindCode(character, alphabet);
  if (code < 0) {
    Sorrel_Printf("\n. Unknown character state : %c\n", character);
    Warn_And_Exit("\n. Init failed (check the data type)\n");
  }
  return code;
}

// The code must be a valid one: -1 would reach in front of the list or shift by a negative count.
std::int32_t StatesOfCode(int code, Alphabet_Code alphabet) {
  if (alphabet == kNucleotides) return kNucleotideCodes[code].states;
  return code < 20 ? 1 << code : kAllAminoAcids;
}

int Assign_State(char character, Alphabet_Code alphabet) {
  const int code = FindCode(character, alphabet);
  // An unknown character has code -1, which passes the test and is returned as it is; codes for
  // several states become -1 too.
  return code < (alphabet == kNucleotides ? 4 : 20) ? code : -1;
}

bool Is_Ambigu(char character, Alphabet_Code alphabet) {
  if (alphabet == kNucleotides) return Assign_State(character, alphabet) < 0;
  return std::string_view("-.?X").find(character) != std::string_view::npos;
}

bool Are_Compatible(char first, char second, Alphabet_Code alphabet) {
  const std::int32_t states = StatesInSequence(first, alphabet);
  if (states == 0) {
    Sorrel_Printf("\n. Err. in Are_Compatible\n");
    Sorrel_Printf("\n. Please check that characters `%c` and `%c`\n", first, second);
    Sorrel_Printf("  correspond to existing %s.\n",
                  alphabet == kNucleotides ? "nucleotides" : "amino-acids");
    Warn_And_Exit("\n");
  }
  // R and M share A, as 0b0101 & 0b0011 is 0b0001, while R and Y, 0b0101 and 0b1010, share
  // nothing.
  return (states & StatesInSequence(second, alphabet)) != 0;
}

}  // namespace sorrel
