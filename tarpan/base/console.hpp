#pragma once

#include <cstdio>
#include <string>

namespace tarpan {

// The file that keeps a copy of every report line. printBothOpen creates it at its first line,
// which fails when another run has created it meanwhile, and appends from then on.
struct InfoFile {
  std::string infoFileName;  // empty: the lines go to the screen only
  bool created = false;      // by this run
};
inline InfoFile infoFile;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// Formats the text into the file and onto the screen.
[[gnu::format(printf, 2, 3)]] void printBoth(std::FILE* file, const char* format, ...);

// A report line: on the screen and in the info file, which is complete on disk afterwards.
[[gnu::format(printf, 1, 2)]] void printBothOpen(const char* format, ...);

// Text for the info file alone.
void WriteInfo(const std::string& text);

// Seconds on the wall clock.
double gettime();

}  // namespace tarpan
