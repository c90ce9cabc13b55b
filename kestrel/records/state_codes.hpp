#pragma once

#include <array>
#include <string>

#include "kestrel/base/types.hpp"

namespace kestrel {

enum DataTypeCode {
  DNA = 1,
  RNA = 2,
  PROTEIN = 3,
  RESTRICTION = 4,
  STANDARD = 5,
  MIXED = 6,  // of a whole matrix only
  CONTINUOUS = 7,
};

// An entry of the data matrix is a set of states, bit k for state k, or one of these two codes. A
// continuous entry is the value times 1000.
inline constexpr int MISSING = 10000000;
inline constexpr int GAP = 10000001;

// The order of states: A C G T; A R N D C Q E G H I L K M F P S T W Y V; 0 1; 0 to 9.

// The two nucleotides of each doublet AA, AC, ... TT, as codes.
struct DoubletInfo {
  int first = 0;
  int second = 0;
};
inline constexpr std::array<DoubletInfo, 16> doublet = [] {
  std::array<DoubletInfo, 16> doublets{};
  for (int i = 0; i < 16; ++i) doublets[i] = {1 << (i / 4), 1 << (i % 4)};
  return doublets;
}();

// The code of a matrix symbol. ERROR with a message, and code -1, for a symbol that isn't known.
Status CharacterCode(char symbol, int& code, int dataType);

// The code of a symbol, -1 for an unknown one.
int NucID(char symbol);
int ProtID(char symbol);
int KSResID(char symbol);
int StandID(char symbol);

// The symbol that shows a code, a blank for a code that the type doesn't have.
char WhichNuc(int code);
char WhichAA(int code);
char WhichRes(int code);
char WhichStand(int code);
double WhichCont(int code);

// The label of a state, '?' when there is no such state.
char StateCode_NUC4(int state);
char StateCode_AA(int state);
char StateCode_Std(int state);
std::string State_DOUBLET(int state);
std::string State_CODON(int state, int division);

bool IsMissing(int code, int dataType);
bool IsAmbig(int code, int dataType);
int NBits(int code);                          // size of a set of states
int CharacterNumber(int code, int dataType);  // how many states the code implies

}  // namespace kestrel
