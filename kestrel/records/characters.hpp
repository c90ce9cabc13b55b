#pragma once

#include <string>
#include <vector>

#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/types.hpp"

namespace kestrel {

enum Ordering { UNORDERED = 0, ORDERED = 1, DOLLO = 2, IRREVERSIBLE = 3 };

struct CharInfo {
  bool isExcluded = NO;
  int numStates = 0;      // highest state seen plus 1
  int charType = 0;       // a DataTypeCode
  bool isMissAmbig = NO;  // some taxon has a missing or ambiguous entry
  int ordering = UNORDERED;
  int expandedId = 0;  // number of the doublet or codon that it belongs to, from 1; 0 for none
  int pairNumber = 0;  // from 1; 0 for none
  bool breakAfter = NO;
};

// The characters of the data, excluded ones included, and what is defined on them.
struct Characters {
  int numChar = 0;
  bool defChars = NO;   // the number of characters is given
  bool defMatrix = NO;  // a matrix was read completely
  bool matrixHasPoly = NO;
  bool defPairs = NO;

  // What the format command says.
  bool isMixed = NO;
  int dataType = 0;  // a DataTypeCode, 0 for none
  bool isInterleaved = NO;
  char matchId = 0;  // 0 where no symbol is set
  char gapId = 0;
  char missingId = 0;

  std::vector<CharInfo> charInfo;
  std::vector<int> matrix;  // codes, taxon after taxon; grows while it is read

  std::vector<std::string> charSetNames;
  std::vector<BitSet> charSet;

  // Partitions into divisions, which are counted from 1.
  std::vector<std::string> partitionNames;
  std::vector<std::vector<int>> partitionId;  // [character][partition]
  int partitionNum = 0;                       // the current one
  int numCurrentDivisions = 0;                // in the current one
  int numDivisions = 1;                       // in the default one

  int numCharSets() const { return static_cast<int>(charSetNames.size()); }
  int numDefinedPartitions() const { return static_cast<int>(partitionNames.size()); }
  int Entry(int taxon, int character) const {
    return matrix[static_cast<std::size_t>(taxon) * numChar + character];
  }
  int DivisionOf(int character) const { return partitionId[character][partitionNum] - 1; }
};
inline Characters characters;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// Makes room for characters.numChar characters of taxa.numTaxa taxa. ERROR after a message; taxa
// and characters are then released.
Status AllocCharacters();
Status AllocMatrix();  // taxa, unless they are there, and characters
void FreeCharacters();
void FreeMatrix();  // characters and taxa
void ResetCharacterFlags();

}  // namespace kestrel
