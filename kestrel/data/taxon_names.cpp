/*
 * Collects the names of a taxlabels command one token at a time. DoTaxlabelsParm takes the tokens
 * and sets parser.expecting for the next one, AddTaxonName checks and stores a name, and
 * DoTaxlabels closes the list when the command ends. Once taxa.isTaxsetDef is set, a further
 * command adds no names but offers to delete the ones that are there.
 */
#include "kestrel/data/taxon_names.hpp"

#include <unordered_set>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/data/set_lists.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

// The names of taxa.taxaNames in lower case.
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
std::unordered_set<std::string> usedNames;

// The user may give up the labels that are there; nothing changes otherwise.
void OfferToDeleteTaxa() {
  PrintMessage("A set of taxon labels has already been defined\n");
  const char* const question = characters.defMatrix
                                   ? "Do you want to delete the current character matrix"
                                   : "Do you want to delete the current set of taxon labels";
  // The root alone asks and the others put in 0, so the sum is the root's answer and the processes
  // take the same branch below.
  int isWanted = IsRoot() && WantTo(question) ? 1 : 0;
  SumToAll({&isWanted, 1});
  if (isWanted == 0) return;
  FreeModel();
  FreeMatrix();
}

}  // namespace

Status AddTaxonName(const std::string& name) {
  if (name.size() > kLongestName) {
    return Refuse("Taxon name %s is too long. Maximun %zu characters is allowed.\n", name.c_str(),
                  kLongestName);
  }
  // An empty list marks a new start, such as after a deletion; without this the set would still
  // refuse the names of the former list.
  if (taxa.taxaNames.empty()) usedNames.clear();
  if (!usedNames.insert(Lowered(name)).second) {
    return Refuse("Taxon label '%s' is included twice in list of taxon labels\n", name.c_str());
  }
  taxa.taxaNames.push_back(name);
  return NO_ERROR;
}

void FinishTaxonNames() {
  taxa.isTaxsetDef = YES;
  if (!taxa.speciespartitionNames.empty()) return;
  taxa.speciespartitionNames.emplace_back("Default");
  taxa.speciesNameSets.push_back({taxa.taxaNames});
}

Status DoTaxlabelsParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (!execution.inTaxaBlock) {
    return Refuse("You must be in a taxa block to read a taxlabels command\n");
  }
  if (!taxa.defTaxa) {
    return Refuse("The number of taxa must be given before a set of taxon labels can be read\n");
  }
  if (taxa.isTaxsetDef) {
    // foundFirst is set by the first label, so a command with several labels puts the question
    // once.
    if (!parser.foundFirst) OfferToDeleteTaxa();
    parser.foundFirst = YES;
    parser.expecting = kFirstItem | Expecting(TOKEN_SEMICOLON);
    return NO_ERROR;
  }
  ++taxa.numNamedTaxa;
  parser.expecting = kFirstItem;
  // With ntax=3 the semicolon is let in from the third name on, so a list that is too short fails
  // in the parser.
  if (taxa.numNamedTaxa >= taxa.numTaxa) parser.expecting |= Expecting(TOKEN_SEMICOLON);
  // Labels without a taxon are accepted, but there is nothing to name.
  return taxa.numNamedTaxa > taxa.numTaxa ? NO_ERROR : AddTaxonName(tkn);
}

Status DoTaxlabels() {
  if (taxa.defTaxa) FinishTaxonNames();
  return NO_ERROR;
}

}  // namespace kestrel
