// Counts the IUPAC nucleotide letters of the sequences on standard input.

#include <algorithm>
#include <array>
#include <cctype>
#include <cstdio>
#include <numeric>
#include <string_view>
#include <vector>

namespace quokka {
namespace {

// The place of a letter here is its index in Composition, and PrintCodes may only be given letters
// that stand here.
constexpr std::string_view kCodes = "GAVMSTUCNYWDHKRB";
using Composition = std::array<long, kCodes.size()>;

// For each character the place of its code in kCodes, or the one behind them when it has none.
constexpr std::array<unsigned char, 256> PlaceCodes() {
  std::array<unsigned char, 256> places{};
  places.fill(kCodes.size());
  for (std::size_t i = 0; i < kCodes.size(); ++i) {
    const char code = kCodes[i];
    // Capital and small letters share a place, so A and a are counted together.
    places[code] = places[code - 'A' + 'a'] = static_cast<unsigned char>(i);
  }
  return places;
}

long READLIB(std::FILE* file, Composition& AACOMP) {
  constexpr std::array<unsigned char, 256> kPlaces = PlaceCodes();
  // The extra counter takes the characters without a code, which spares a test for each one;
  // copy_n then leaves it out of the result.
  std::array<long, kCodes.size() + 1> counts{};
  std::vector<char> block(std::size_t{1} << 16);
  bool isRemark = false;  // up to the end of the line
  while (const std::size_t size = std::fread(block.data(), 1, block.size(), file)) {
    const char* next = block.data();
    const char* const end = next + size;
    while (next != end) {
      // A remark can run past the end of a block. find then gives end, isRemark stays true and the
      // next block goes on looking for the line end.
      if (isRemark) {
        next = std::find(next, end, '\n');
        isRemark = next == end;
      }
      for (; next != end && !isRemark; ++next) {
        // Without the cast, bytes from 128 up would be negative indices where char is signed.
        ++counts[kPlaces[static_cast<unsigned char>(*next)]];
        isRemark = *next == ';' || *next == '>';
      }
    }
  }
  std::copy_n(counts.begin(), AACOMP.size(), AACOMP.begin());
  return std::accumulate(AACOMP.begin(), AACOMP.end(), 0L);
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
  // fread returns 0 at the end and may do so on an error too, so the error flag has to tell them
  // apart.
  const bool readFailed = std::ferror(stdin) != 0;
  quokka::REPORT(stdout, AACOMP, DBSIZE);
  // Buffered text may leave the program only at the flush, so a failure can show up as late as
  // here.
  const bool writeFailed = std::fflush(stdout) != 0 || std::ferror(stdout) != 0;
  if (readFailed) std::fputs("QUOKKA: standard input could not be read\n", stderr);
  if (writeFailed) std::fputs("QUOKKA: the report could not be written\n", stderr);
  return readFailed || writeFailed ? 1 : 0;
}
