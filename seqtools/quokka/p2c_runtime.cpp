/*
 * Tests for the end of a line or of the input by looking one character ahead.
 */
#include "seqtools/quokka/p2c_runtime.hpp"

namespace quokka {
namespace {

// ungetc given EOF changes nothing and returns EOF, so the end needs no special case.
int NextCharacter(std::FILE* file) { return std::ungetc(std::getc(file), file); }

}  // namespace

bool P_eoln(std::FILE* file) {
  const int next = NextCharacter(file);
  return next == EOF || next == '\n';
}

bool P_eof(std::FILE* file) { return NextCharacter(file) == EOF; }

}  // namespace quokka
