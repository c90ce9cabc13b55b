/*
 * Reads a speciespartition command, which divides all taxa into named species, and stores it once
 * it passes the checks. The list in setDefinition gives each taxon the id of its species, counted
 * from 1, and tempNames gathers the names in the same order. A comma starts the next species, and
 * parser.foundFirst tells whether its name has been read. DoSpeciespartition must follow the last
 * token; it checks everything before it changes the records of taxa.
 */
#include "kestrel/data/species_partitions.hpp"

#include <algorithm>
#include <utility>

#include "kestrel/base/printing.hpp"
#include "kestrel/data/set_lists.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

// The comma is allowed after numbers and, through ExpectAfterName, after names of taxa, where it
// ends a species.
constexpr ListStyle kSpeciespartition = {"Tip", "speciespartition",
                                         kAfterNumber | Expecting(TOKEN_COMMA)};

// Names of the species that the command has defined so far.
std::vector<std::string> tempNames;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

Status StartSpeciespartition(const std::string& name) {
  if (name.size() > kLongestName) {
    return Refuse("Partition name is too long. Max 100 characters\n");
  }
  int index = 0;
  if (CheckString(taxa.speciespartitionNames, name, index) == NO_ERROR) {
    return Refuse("Speciespartition name '%s' has been used previously\n", name.c_str());
  }
  setDefinition.tempSetName = name;
  setDefinition.list.Start(taxa.numTaxa, kSpeciespartition);
  // A refused command leaves its species names behind, and they would shift the names of this
  // partition.
  tempNames.clear();
  parser.foundFirst = NO;
  parser.expecting = Expecting(TOKEN_EQUALS);
  PrintMessage("Defining speciespartition called %s\n", name.c_str());
  return NO_ERROR;
}

// The first word of a species is its name, the others are taxa.
Status TakeWord(const std::string& tkn) {
  if (!parser.foundFirst) {
    tempNames.push_back(tkn);
    parser.foundFirst = YES;
    parser.expecting = Expecting(TOKEN_COLON);
    return NO_ERROR;
  }
  int taxon = 0;
  // Only taxa are looked up here, so the name of a taxon set is refused, unlike in a taxset
  // command.
  if (CheckString(taxa.taxaNames, tkn, taxon) != NO_ERROR) {
    return Refuse("Could not find a tip called %s\n", tkn.c_str());
  }
  return setDefinition.list.TakeElement(taxon);
}

Status StartNextSpecies() {
  // Enters the last number of the species that ends, then moves to the next id.
  if (setDefinition.list.NextGroup() != NO_ERROR) return ERROR;
  // Group() already counts the species that begins. With 4 taxa the fifth gets past this, as 5 is
  // not above 5, and CheckSpecies refuses it at the end; the sixth is refused here.
  if (setDefinition.list.Group() > taxa.numTaxa + 1) {
    return Refuse("Too many speciespartitions (expecting maximum %d speciespartitions)\n",
                  taxa.numTaxa);
  }
  parser.foundFirst = NO;
  parser.expecting = Expecting(TOKEN_WORD);
  return NO_ERROR;
}

// Every taxon is in a species, and every species has taxa.
Status CheckSpecies(std::span<const int> species) {
  // An id of 0 belongs to a taxon that the list didn't name.
  const auto missing = std::ranges::find(species, 0);
  if (missing != species.end()) {
    return Refuse("Tip %d not included in speciespartition\n",
                  static_cast<int>(missing - species.begin()) + 1);
  }
  for (int i = 0; i < taxa.numTaxa; ++i) {
    if (species[i] > taxa.numTaxa) {
      return Refuse("Speciespartition index for tip %d out of bound (%d)\n", i + 1, species[i]);
    }
  }
  // A species can end up empty although something was listed for it: "X: ape, Y: ape 2-4" moves
  // ape to species 2 and leaves species 1 without taxa.
  for (int s = 1; s <= setDefinition.list.Group(); ++s) {
    if (std::ranges::find(species, s) == species.end()) {
      return Refuse("Could not find a single tip for species %d\n", s);
    }
  }
  return NO_ERROR;
}

}  // namespace

Status DoSpeciespartitionParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (!taxa.isTaxsetDef) {
    return Refuse("A matrix or taxaset must be specified before partitions can be defined\n");
  }
  // The value is the type of the current token. Numbers, dashes and step signs reach the default
  // and go to the list.
  switch (parser.expecting) {
    case Expecting(TOKEN_PARAMETER):
      return StartSpeciespartition(tkn);
    case Expecting(TOKEN_EQUALS):
      parser.expecting = Expecting(TOKEN_WORD);
      return NO_ERROR;
    case Expecting(TOKEN_COLON):
      parser.expecting = kFirstItem;
      return NO_ERROR;
    case Expecting(TOKEN_COMMA):
      return StartNextSpecies();
    case Expecting(TOKEN_WORD):
      return TakeWord(tkn);
    default:
      return setDefinition.list.TakeToken(tkn);
  }
}

Status DoSpeciespartition() {
  SetList& list = setDefinition.list;
  // The last number has to be entered before the check, or its taxon would seem to be missing.
  if (list.AddPending() != NO_ERROR || CheckSpecies(list.Ids()) != NO_ERROR) return ERROR;
  // The outer index is the taxon and the inner one the partition, so every taxon must get an id
  // for the partitions to stay aligned with their names.
  for (int i = 0; i < taxa.numTaxa; ++i) taxa.speciespartitionId[i].push_back(list.Ids()[i]);
  taxa.speciespartitionNames.push_back(setDefinition.tempSetName);
  // The name of the species with id s is at s - 1. The names are moved out, and the next command
  // clears the vector before using it.
  taxa.speciesNameSets.push_back({std::move(tempNames)});
  return NO_ERROR;
}

}  // namespace kestrel
