#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

namespace tarpan {

// Data types of alignment columns: rows of pLengths. Multi-state partitions can have fewer states.
inline constexpr int MIN_MODEL = -1;
inline constexpr int BINARY_DATA = 0;
inline constexpr int DNA_DATA = 1;
inline constexpr int AA_DATA = 2;
inline constexpr int SECONDARY_DATA = 3;
inline constexpr int SECONDARY_DATA_6 = 4;
inline constexpr int SECONDARY_DATA_7 = 5;
inline constexpr int GENERIC_32 = 6;
inline constexpr int GENERIC_64 = 7;
inline constexpr int MAX_MODEL = 8;

inline constexpr bool IsSecondary(int dataType) {
  return dataType >= SECONDARY_DATA && dataType <= SECONDARY_DATA_7;
}

struct dataTypeLengths {
  int eigenValueCount, eigenVectorLength, inverseEigenVectorLength;
  int substitutionRateCount, frequencyCount, tipVectorTableLength;
  int undeterminedCode;                  // the character that allows every state: the highest code
  std::string_view inverseMeaningTable;  // the character of each code; empty when there is none
  int stateCount;
  bool smoothFreqs;
  std::span<const std::uint32_t> bitVectorTable;  // the states of each code as a bit set

  // Part of the record, but no run reads them.
  int leftMatrixLength, rightMatrixLength, symmetryTableLength, frequencyGroupTableLength;
  bool nonGtr;
};

// One row for each data type.
extern const std::array<dataTypeLengths, MAX_MODEL> pLengths;

char getInverseMeaning(int dataType, std::uint8_t code);
int getUndetermined(int dataType);
int getStates(int dataType);
std::span<const std::uint32_t> getBitVector(int dataType);
bool getSmoothFreqs(int dataType);

}  // namespace tarpan
