/*
 * Sets up and releases the global taxon set. AllocTaxa needs defTaxa and numTaxa beforehand and
 * gives the per-taxon lists one entry for each taxon; if that fails, FreeTaxa discards the whole
 * set along with user trees, constraints and characters.
 */
#include "kestrel/records/taxa.hpp"

#include <algorithm>

#include "kestrel/base/memory.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/user_trees.hpp"

namespace kestrel {
namespace {

Status MakeRoom() {
  if (!taxa.taxaInfo.empty()) return ERROR;
  if (!userTree.empty()) return Refuse("Previous user trees not freed\n");
  const std::size_t count = taxa.numTaxa;
  if (SafeRealloc(taxa.taxaInfo, count) != NO_ERROR) return ERROR;
  if (SafeRealloc(taxa.tipCalibration, count) != NO_ERROR) return ERROR;
  return SafeRealloc(taxa.speciespartitionId, count);
}

}  // namespace

Status AllocTaxa() {
  if (!taxa.defTaxa) return Refuse("Number of taxa not defined\n");
  if (taxa.numTaxa == 0) return Refuse("Number of taxa is 0\n");
  if (MakeRoom() != NO_ERROR) {
    PrintMessage("Problem allocating taxon set\n");
    FreeTaxa();
    return ERROR;
  }
  for (int i = 0; i < taxa.numTaxa; ++i) taxa.speciespartitionId[i] = {i + 1};
  ResetTranslateTable();
  PrintMessage("Allocated taxon set\n");
  return NO_ERROR;
}

void FreeTaxa() {
  const bool wereDefined = !taxa.taxaInfo.empty();
  if (!userTree.empty()) PrintMessage("Deleting user trees\n");
  // The trees go before the taxa because tree nodes may point at entries of tipCalibration.
  userTree.clear();
  FreeCharacters();
  ResetTaxaFlags();
  if (wereDefined) PrintMessage("Deleting previously defined taxon set\n");
}

void ResetTaxaFlags() {
  constraints = {};
  taxa = {};
}

void SetSpeciespartition(int s) {
  taxa.speciespartitionNum = s;
  taxa.numSpecies = 0;
  for (const std::vector<int>& species : taxa.speciespartitionId) {
    // Species are numbered from 1, so the highest number is the count: 1, 2, 2, 3 means 3 species.
    taxa.numSpecies = std::max(taxa.numSpecies, species[s]);
  }
}

}  // namespace kestrel
