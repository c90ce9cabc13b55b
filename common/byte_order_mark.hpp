#pragma once

#include <cstdio>
#include <istream>

namespace common {

// Passes over the three bytes that some editors write in front of UTF-8 text.
void SkipByteOrderMark(std::istream& file);
void SkipByteOrderMark(std::FILE* file);

}  // namespace common
