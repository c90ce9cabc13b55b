#pragma once

#include <cstdint>

#include "sorrel/records/settings.hpp"

namespace sorrel {

// A character that a sequence may hold has a state code (equal codes mean the same), and each code
// stands for a set of states: one for A, two for R, all of them for X.

// The code of a character; the run ends when it has none.
int Assign_State_With_Ambiguity(char character, Alphabet_Code alphabet);

// The states of a code, one bit each.
std::int32_t StatesOfCode(int code, Alphabet_Code alphabet);

// How many codes there are. The codes below the number of states are those states.
int CountCodes(Alphabet_Code alphabet);

// The single state that a character names, or -1.
int Assign_State(char character, Alphabet_Code alphabet);

bool Is_Ambigu(char character, Alphabet_Code alphabet);

// Whether two characters can stand for the same state. The run ends when the first is none.
bool Are_Compatible(char first, char second, Alphabet_Code alphabet);

}  // namespace sorrel
