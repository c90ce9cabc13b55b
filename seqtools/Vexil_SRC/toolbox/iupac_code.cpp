/*
 * Translates between nucleotide letters and four-bit sets, whose value is the letter's place in
 * Default_DNA_Trans.
 */
#include "seqtools/Vexil_SRC/toolbox/iupac_code.hpp"

#include <cstdio>

#include "seqtools/Vexil_SRC/toolbox/letter_case.hpp"

namespace vexil {
namespace {

int FindCode(char element) {
  const char letter = LowerCase(element);
  // Two letters outside the table: 'u' counts as t, and 'p' as a or g.
  if (letter == 'u') return 8;
  if (letter == 'p') return 5;
  const std::size_t code = Default_DNA_Trans.find(letter);
  return code == std::string_view::npos ? -1 : static_cast<int>(code);
}

}  // namespace

int Default_IUPAC_Trans(char element) {
  const int code = FindCode(element);
  if (code < 0) std::fprintf(stderr, "Character %c is not IUPAC coded.\n", element);
  return code;
}

char ComplementOf(char element) {
  const int code = FindCode(element);
  if (code < 0) return '-';
  // A pairs with T and C with G, so the bits change places.
  const int complement = (code & 1) << 3 | (code & 2) << 1 | (code & 4) >> 1 | (code & 8) >> 3;
  const char letter = Default_DNA_Trans[complement];
  return IsLowerCase(element) ? letter : UpperCase(letter);
}

}  // namespace vexil
