/*
 * Checks a line of input for characters that commands can't hold, before the line is parsed. The
 * first such character is looked up, its place is stored in the parser, and the parser's state
 * decides whether it is an error. For a Matrix command, the counts of characters stored so far
 * tell which part of the matrix is concerned. The check relies on the comment depth and block
 * flags that earlier lines left behind.
 */
#include "kestrel/language/character_check.hpp"

#include <algorithm>

#include "kestrel/base/printing.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

constexpr const char* kBlanks = " \t";

bool IsAllowed(char c) { return (c >= ' ' && c <= '~') || IsWhite(c) != 0; }

// The first character that isn't allowed, npos when all are.
std::size_t FindUnknown(std::string_view text) {
  // A comment may have begun on an earlier line, so counting starts at the parser's depth and not
  // at 0.
  int depth = parser.numComments;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '[') ++depth;
    if (depth == 0 && !IsAllowed(text[i])) return i;
    if (text[i] == ']' && depth > 0) --depth;
  }
  return std::string_view::npos;
}

// The taxon of the last row that has begun, -1 before the first one.
int LastTaxonRead() {
  int last = -1;
  for (int i = 0; i < static_cast<int>(taxa.taxaInfo.size()); ++i) {
    // A later block of an interleaved matrix goes through the taxa again.
    const int inFirst = characters.isInterleaved ? taxa.taxaInfo[0].charCount : 1;
    // With three interleaved taxa, counts of 20, 20 and 10 give 1, since the third taxon has no
    // row in this block yet. The minimum of 1 leaves out taxa without characters while the first
    // count is still 0.
    if (taxa.taxaInfo[i].charCount >= std::max(inFirst, 1)) last = i;
  }
  return last;
}

void ReportName(int lastTaxon) {
  if (lastTaxon < 0) {
    PrintMessage("The error is in the first taxon name\n");
    return;
  }
  PrintMessage("The error is in the name of the taxon following taxon %s\n",
               taxa.taxaNames[lastTaxon].c_str());
  if (characters.isInterleaved) PrintMessage("in one of the interleaved data blocks\n");
}

// Tells whether the character at `position` belongs to a taxon's name or to its states.
void ReportPlaceInMatrix(std::string_view line, std::size_t position) {
  const int last = LastTaxonRead();
  int taxon = last;
  std::size_t statesAt = 0;
  // Such a row continues without a name, so its states start with the line itself.
  const bool rowGoesOn =
      last >= 0 && !characters.isInterleaved && taxa.taxaInfo[last].charCount < characters.numChar;
  if (!rowGoesOn) {
    const std::size_t nameEnd = line.find_first_of(kBlanks, line.find_first_not_of(kBlanks));
    if (position < nameEnd) return ReportName(last);
    // After the last taxon the next block begins with the first one again: (2 + 1) % 3 is 0. The
    // maximum prevents a division by zero while no taxa are known.
    taxon = (last + 1) % std::max(taxa.numTaxa, 1);
    statesAt = line.find_first_not_of(kBlanks, nameEnd);
  }
  const int read = taxa.taxaInfo.empty() ? 0 : taxa.taxaInfo[taxon].charCount;
  PrintMessage("The error is in character %d for taxon %s\n",
               static_cast<int>(position - statesAt) + read + 1, "???");
}

}  // namespace

Status CheckStringValidity(std::string_view text) {
  if (execution.inForeignBlock) return NO_ERROR;
  const std::size_t unknown = FindUnknown(text);
  if (unknown == std::string_view::npos) return NO_ERROR;
  parser.position = static_cast<int>(unknown) + 1;
  if (parser.commandPtr == nullptr && !parser.atFileStart) return ERROR;
  const char c = text[unknown];
  PrintMessage("Unknown character \"%c\" (ASCII code %d)\n", c, static_cast<signed char>(c));
  // Text before the first command doesn't stop the file here; EndFile refuses the file if no
  // command follows.
  if (parser.atFileStart) {
    execution.hasUnknownText = YES;
    PrintMessage("Assuming irrelevant characters at beginning of file; processing continues\n");
    return NO_ERROR;
  }
  // commandPtr isn't null here, as both cases that allow a null one have returned above.
  if (parser.commandPtr->name == std::string_view("Matrix")) ReportPlaceInMatrix(text, unknown);
  return ERROR;
}

}  // namespace kestrel
