/*
 * Holds one row of sizes and code tables for each data type, and the lookups that read them. Row
 * derives the array lengths from the number of states and the undetermined code. The bit tables
 * turn a character code into the set of states it allows, with bit s standing for state s.
 */
#include "tarpan/records/data_types.hpp"

#include <array>
#include <cassert>

namespace tarpan {
namespace {

using Codes256 = std::array<std::uint32_t, 256>;

// For types whose codes are already bit sets: DNA code 5 is A or G, bits 0 and 2.
constexpr Codes256 kIdentity = [] {
  Codes256 table{};
  for (std::uint32_t code = 0; code < table.size(); ++code) table[code] = code;
  return table;
}();

// Codes 0 to 19 are single states and 22 sets all twenty bits. Entry 23 stays 0; it lies above the
// undetermined code.
constexpr std::array<std::uint32_t, 24> kProtein = [] {
  std::array<std::uint32_t, 24> table{};
  for (std::uint32_t state = 0; state < 20; ++state) table[state] = 1U << state;
  table[20] = 1U << 2 | 1U << 3;  // B: N or D
  table[21] = 1U << 5 | 1U << 6;  // Z: Q or E
  table[22] = (1U << 20) - 1;
  return table;
}();

// The high and the low half of a pair's code are the bases that each of its columns allows.
constexpr Codes256 kPairs = [] {
  Codes256 table{};
  for (std::uint32_t code = 0; code < table.size(); ++code) {
    for (std::uint32_t first = 0; first < 4; ++first) {
      // A pair's state is 4 * first + second, so each first base allowed puts the low half into
      // its own group of four bits. Code 0x52 gives 0x2 | 0x2 << 8 = 0x202.
      if ((code >> 4 & 1U << first) != 0) table[code] |= (code & 15) << 4 * first;
    }
  }
  return table;
}();

constexpr std::array<std::uint32_t, 33> kGeneric = [] {
  std::array<std::uint32_t, 33> table{};
  // The code for all states is set apart from the loop, since shifting a 32-bit value by 32 is
  // undefined.
  for (std::uint32_t state = 0; state < 32; ++state) table[state] = 1U << state;
  table[32] = ~0U;
  return table;
}();

constexpr dataTypeLengths Row(int states, int undetermined, std::string_view characters,
                              bool smoothFreqs, std::span<const std::uint32_t> bitVectors) {
  return {
      .eigenValueCount = states - 1,
      .eigenVectorLength = states * states,
      .inverseEigenVectorLength = states * (states - 1),
      .substitutionRateCount = states * (states - 1) / 2,
      .frequencyCount = states,
      .tipVectorTableLength = states * (undetermined + 1),
      .undeterminedCode = undetermined,
      .inverseMeaningTable = characters,
      .stateCount = states,
      .smoothFreqs = smoothFreqs,
      .bitVectorTable = bitVectors,
      .leftMatrixLength = states * states,
      .rightMatrixLength = states * states,
      .symmetryTableLength = states * (states - 1) / 2,
      .frequencyGroupTableLength = states,
      .nonGtr = false,
  };
}

const dataTypeLengths& RowOf(int dataType) {
  assert(dataType > MIN_MODEL && dataType < MAX_MODEL);
  return pLengths[dataType];
}

}  // namespace

// The order must follow the data type constants, because they index this table. The last row has
// no bit table, so its span must not be indexed.
const std::array<dataTypeLengths, MAX_MODEL> pLengths = {
    Row(2, 3, "_01-", false, kIdentity),
    Row(4, 15, "_ACMGRSVTWYHKDB-", false, kIdentity),
    Row(20, 22, "ARNDCQEGHILKMFPSTWYVBZ-", true, kProtein),
    Row(16, 255, "", true, kPairs),
    Row(6, 63, "", true, kIdentity),
    Row(7, 127, "", true, kIdentity),
    Row(32, 32, "0123456789ABCDEFGHIJKLMNOPQRSTUV-", true, kGeneric),
    Row(64, 64, "", true, {}),
};

char getInverseMeaning(int dataType, std::uint8_t code) {
  const std::string_view characters = RowOf(dataType).inverseMeaningTable;
  // Types without a character table fail here for every code.
  assert(code < characters.size());
  return characters[code];
}

int getUndetermined(int dataType) { return RowOf(dataType).undeterminedCode; }
int getStates(int dataType) { return RowOf(dataType).stateCount; }
std::span<const std::uint32_t> getBitVector(int dataType) { return RowOf(dataType).bitVectorTable; }
bool getSmoothFreqs(int dataType) { return RowOf(dataType).smoothFreqs; }

}  // namespace tarpan
