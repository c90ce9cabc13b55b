/*
 * Collects the taxon and character counts of one command token by token, then makes room for the
 * data when the command ends. DoDimensionsParm checks the block at the '=' and keeps the counts in
 * `dimensions`, which DoDimensions reads last. There the counts are checked first, old data are
 * released next and new arrays come after that, so counts that do not fit cost no data.
 */
#include "kestrel/data/dimensions_command.hpp"

#include <algorithm>
#include <cstdint>
#include <optional>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/data/set_lists.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/language/value_options.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

// What the command gives. Nothing changes before its end: the counts have to fit the data.
struct Dimensions {
  std::optional<int> ntax;
  std::optional<int> nchar;
};
Dimensions dimensions;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

Status CheckPlaceOf(std::string_view parmName) {
  if (parmName == "Ntax" && execution.inCharactersBlock) {
    return Refuse("You cannot define ntax in a characters block\n");
  }
  if (parmName == "Nchar" && execution.inTaxaBlock) {
    return Refuse("You cannot define nchar in a taxa block\n");
  }
  return NO_ERROR;
}

// Every entry takes a character of the text.
Status CheckCounts() {
  // A characters block gives no ntax, so the taxa already there count; a taxa block gives no
  // nchar, which then counts as 1.
  const int ntax = dimensions.ntax.value_or(taxa.numTaxa);
  const int nchar = dimensions.nchar.value_or(1);
  // 64 bits keep the product whole: 100000 taxa by 100000 characters is 10000000000, beyond a
  // 32-bit int. With nchar=0 the taxa alone still have to fit.
  if (std::int64_t{ntax} * std::max(nchar, 1) <= execution.mostEntries) return NO_ERROR;
  return Refuse("There is no room for so many taxa or characters %s\n",
                execution.numOpenExeFiles > 0 ? "in the file" : "at the prompt");
}

Status MakeTaxa() {
  if (dimensions.ntax) {
    taxa.numTaxa = *dimensions.ntax;
    taxa.defTaxa = YES;
  }
  return AllocTaxa();
}

Status MakeMatrix() {
  // Taxa that are already there stay as they are, which lets a characters block add a matrix to
  // them.
  if (taxa.taxaInfo.empty() && MakeTaxa() != NO_ERROR) return ERROR;
  if (dimensions.nchar) {
    characters.numChar = *dimensions.nchar;
    characters.defChars = YES;
  }
  return AllocCharacters();
}

}  // namespace

Status DoDimensionsParm(std::string_view parmName, const std::string& tkn) {
  // The first token of a command drops the counts of the one before, or a lone ntax would be
  // joined by an old nchar.
  if (parser.inValidCommand) dimensions = {};
  parser.inValidCommand = NO;
  if (parser.expecting == Expecting(TOKEN_EQUALS) && CheckPlaceOf(parmName) != NO_ERROR) {
    return ERROR;
  }
  if (!StepToValue(kNumberValue)) return NO_ERROR;
  // A repeated option replaces its count: nchar=7 and then nchar=20 leaves 20.
  const std::optional<int> count = ReadInteger(tkn);
  if (!count) return Refuse("Invalid argument for %s\n", std::string(parmName).c_str());
  (parmName == "Ntax" ? dimensions.ntax : dimensions.nchar) = count;
  return NO_ERROR;
}

Status DoDimensions() {
  if (execution.inDataBlock && !(dimensions.ntax && dimensions.nchar)) {
    return Refuse("Expecting both Ntax and Nchar to be defined in a data block\n");
  }
  if (!execution.inDataBlock && !execution.inCharactersBlock && !execution.inTaxaBlock) {
    return Refuse("Dimensions can only be defined in a data, characters or taxa block\n");
  }
  if (CheckCounts() != NO_ERROR) return ERROR;
  FreeModel();  // a second command releases the data that it was made from
  if (execution.inTaxaBlock) {
    if (MakeTaxa() != NO_ERROR) return ERROR;
    PrintMessage("Defining new set of %d taxa\n", taxa.numTaxa);
    return NO_ERROR;
  }
  if (MakeMatrix() != NO_ERROR) return ERROR;
  if (execution.inDataBlock) {
    PrintMessage("Defining new matrix with %d taxa and %d characters\n", taxa.numTaxa,
                 characters.numChar);
  } else {
    PrintMessage("Defining new character matrix with %d characters\n", characters.numChar);
  }
  return NO_ERROR;
}

}  // namespace kestrel
