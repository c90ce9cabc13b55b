#pragma once

#include <string_view>

namespace vexil {

// A set of nucleotides is a code of four bits, A = 1, C = 2, G = 4 and T = 8, and stands at this
// place as a letter.
inline constexpr std::string_view Default_DNA_Trans = "-acmgrsvtwyhkdbn";

// The code of a character, or -1 after a message on standard error.
int Default_IUPAC_Trans(char element);

// The letter of the complementary nucleotides in the element's case, '-' for what has no code.
char ComplementOf(char element);

}  // namespace vexil
