/*
 * Allocates and releases the records of the characters. AllocMatrix makes the taxa if needed and
 * then the characters; a failure in MakeRoom ends in FreeMatrix, which releases both. The sizes
 * come from numTaxa and numChar, so these must be set before.
 */
#include "kestrel/records/characters.hpp"

#include <exception>

#include "kestrel/base/memory.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

Status ReserveMatrix() {
  // Widened before the multiplication, so that a large matrix doesn't overflow int.
  const std::size_t entries = static_cast<std::size_t>(taxa.numTaxa) * characters.numChar;
  try {
    // Only reserves, so the matrix stays empty until entries are appended.
    characters.matrix.reserve(entries);
    return NO_ERROR;
  } catch (const std::exception&) {
    ReportOutOfMemory();
    return Refuse("Problem allocating matrix (%zu)\n", entries * sizeof(int));
  }
}

Status MakeRoom() {
  // Refuses to allocate twice; AllocCharacters prints the message.
  if (!characters.charInfo.empty()) return ERROR;
  if (characters.numChar == 0) return Refuse("Number of characters is 0\n");
  if (ReserveMatrix() != NO_ERROR) return ERROR;
  const std::size_t count = characters.numChar;
  if (SafeRealloc(characters.charInfo, count) != NO_ERROR) {
    return Refuse("Problem allocating charInfo (%zu)\n", count * sizeof(CharInfo));
  }
  return SafeRealloc(characters.partitionId, count);
}

}  // namespace

Status AllocCharacters() {
  if (MakeRoom() != NO_ERROR) {
    PrintMessage("Problem allocating matrix\n");
    FreeMatrix();
    return ERROR;
  }
  // One partition, with the character in no division yet, as divisions count from 1.
  for (std::vector<int>& divisions : characters.partitionId) divisions = {0};
  PrintMessage("Allocated matrix\n");
  return NO_ERROR;
}

Status AllocMatrix() {
  if (taxa.taxaInfo.empty() && AllocTaxa() != NO_ERROR) return ERROR;
  return AllocCharacters();
}

void FreeCharacters() {
  for (TaxaInfo& taxon : taxa.taxaInfo) taxon.charCount = 0;
  links = {};
  ResetCharacterFlags();
}

void FreeMatrix() {
  FreeCharacters();
  FreeTaxa();
}

void ResetCharacterFlags() { characters = {}; }

}  // namespace kestrel
