// Counts the IUPAC nucleotide letters of the sequences on standard input.

#include <array>
#include <cctype>
#include <cstdio>
#include <string_view>

#include "seqtools/quokka/p2c_runtime.hpp"

namespace quokka {
namespace {

constexpr std::string_view kCodes = "GAVMSTUCNYWDHKRB";
using Composition = std::array<long, kCodes.size()>;

void SkipLine(std::FILE* file) {
  while (!P_eoln(file)) std::getc(file);
  std::getc(file);
}

long READLIB(std::FILE* file, Composition& AACOMP) {
  long DBSIZE = 0;
  while (!P_eof(file)) {
    const int character = std::getc(file);
    if (character == ';' || character == '>') {
      SkipLine(file);
      continue;
    }
    const std::size_t code = kCodes.find(static_cast<char>(std::toupper(character)));
    if (code == std::string_view::npos) continue;
    ++AACOMP[code];
    ++DBSIZE;
  }
  return DBSIZE;
}

void PrintCodes(std::FILE* file, std::string_view codes, const Composition& AACOMP, long DBSIZE) {
  for (const char code : codes) {
    const long count = AACOMP[kCodes.find(code)];
    std::fprintf(file, "%c%c%11ld (%5.3f)\n", code, std::tolower(code), count,
                 static_cast<double>(count) / static_cast<double>(DBSIZE));
  }
}

void REPORT(std::FILE* file, const Composition& AACOMP, long DBSIZE) {
  std::fputs("QUOKKA       Version  3/01/03\n\n\n", file);
  std::fputs("Purines:\n", file);
  PrintCodes(file, "GA", AACOMP, DBSIZE);
  std::fputs("Pyrimidines:\n", file);
  PrintCodes(file, "TUC", AACOMP, DBSIZE);
  std::fputs("Ambiguous:\n", file);
  PrintCodes(file, "VMSNYWDHKRB", AACOMP, DBSIZE);
  std::fprintf(file, "Total = %5ld\n", DBSIZE);
}

}  // namespace
}  // namespace quokka

int main() {
  quokka::Composition AACOMP{};
  const long DBSIZE = quokka::READLIB(stdin, AACOMP);
  const bool readFailed = std::ferror(stdin) != 0;
  quokka::REPORT(stdout, AACOMP, DBSIZE);
  const bool writeFailed = std::fflush(stdout) != 0 || std::ferror(stdout) != 0;
  if (readFailed) std::fputs("QUOKKA: standard input could not be read\n", stderr);
  if (writeFailed) std::fputs("QUOKKA: the report could not be written\n", stderr);
  return readFailed || writeFailed ? 1 : 0;
}
