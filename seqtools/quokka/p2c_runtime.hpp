#pragma once

#include <cstdio>

namespace quokka {

// True at a line end and at the end of input. Neither test consumes anything.
bool P_eoln(std::FILE* file);
bool P_eof(std::FILE* file);

}  // namespace quokka
