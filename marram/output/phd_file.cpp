/*
 * Builds a phd file as one text, with a comment block followed by a line for each of the program's
 * own calls, and then saves it in one go.
 */
#include "marram/output/phd_file.hpp"

#include <array>
#include <cctype>
#include <cstdio>
#include <ctime>

#include "common/format.hpp"
#include "common/save_file.hpp"

namespace marram {
namespace {

// Local time in the form that phd files use; %e pads a one-digit day with a space. localtime_r
// fills the caller's struct instead of a shared one.
std::string WriteTime() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  std::array<char, 64> text{};
  std::strftime(text.data(), text.size(), "%a %b %e %T %Y", &local);
  return text.data();
}

}  // namespace

bool writePHDFile(const std::string& fileName, const std::string& chromatogramName,
                  const Chromatogram& chromatogram) {
  const char* const name = chromatogramName.c_str();
  std::string text =
      common::Format("BEGIN_SEQUENCE %s\n\nBEGIN_COMMENT\n\nCHROMAT_FILE: %s\n", name, name);
  text += "ABI_THUMBPRINT: 123456789\nPHRED_VERSION: 010602\nCALL_METHOD: Marram\n";
  text += "QUALITY_LEVELS: 99\nTIME: " + WriteTime() + "\nTRACE_ARRAY_MIN_INDEX: 0\n";
  // The index of the last point, so 30 points give 29.
  text += common::Format("TRACE_ARRAY_MAX_INDEX: %i\n", chromatogram.max_num() - 1);
  text += "\nEND_COMMENT\n\nBEGIN_DNA\n";
  for (const MrmCall& call : chromatogram.MY_CALL) {
    // tolower is undefined for negative values other than EOF, which a plain char can hold, hence
    // the cast. The quality loses its fraction, so 28.9 is written as 28.
    text += common::Format("%c %i %i\n", std::tolower(static_cast<unsigned char>(call.base)),
                           static_cast<int>(call.quality), call.location);
  }
  text += "END_DNA\n\nEND_SEQUENCE\n";
  if (common::SaveFile(fileName, text)) return true;
  std::printf("cannot open %s\n\n", fileName.c_str());
  return false;
}

}  // namespace marram
