/*
 * Leaves characters and taxa out of the analysis and takes them back by setting a flag in their
 * records. Each command has two steps that share setDefinition.list: the function for parameters
 * gets one token at a time and marks elements in the list, and the function for the end adds the
 * number still waiting and carries the marks over to the flags. Leaving elements out sets the
 * analysis up again at once, while taking them back only marks it as out of date.
 */
#include "kestrel/data/exclusion_commands.hpp"

#include <algorithm>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/data/set_lists.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

// Steps such as 1-4\2 are for characters; without the backslash the parser refuses them for taxa.
constexpr int kAfterTaxon = kAfterNumber & ~Expecting(TOKEN_BACKSLASH);
constexpr ListStyle kExclude = {"Character", "exclude set", kAfterNumber};
constexpr ListStyle kInclude = {"Character", "include set", kAfterNumber};
constexpr ListStyle kDelete = {"Taxon", "delete set", kAfterTaxon};
constexpr ListStyle kRestore = {"Taxon", "restore set", kAfterTaxon};

// Starts the list with the command's first token. `action` is the command in words.
Status PrepareList(const char* action, int elements, const ListStyle& style) {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before you can %s\n", action);
  }
  // Only the first token may start the list, or each later one would wipe the elements before it.
  if (!parser.foundFirst) setDefinition.list.Start(elements, style);
  parser.foundFirst = YES;
  return NO_ERROR;
}

bool IsNameIn(const std::vector<std::string>& names, const std::string& name) {
  int index = 0;
  return CheckString(names, name, index) == NO_ERROR;
}

// A number before a keyword still waits: it counts as a repetition when it is added.
Status TakeCharacters(const std::string& tkn) {
  SetList& list = setDefinition.list;
  if (parser.expecting != Expecting(TOKEN_WORD)) return list.TakeToken(tkn);
  const bool isAll = IsConsistentWith(tkn, "All");
  const bool isKeyword = isAll || IsConsistentWith(tkn, "Missambig");
  // A character set that is called like a keyword, or like its beginning, wins: with a set named
  // a, "exclude A" means that set and not all characters.
  if (!isKeyword || IsNameIn(characters.charSetNames, tkn)) return list.TakeCharset(tkn);
  // The marks go straight into the list, with no check for duplicates. In "exclude 3 all;" the 3
  // is added afterwards, finds itself marked and is refused.
  for (int i = 0; i < characters.numChar; ++i) {
    if (isAll || characters.charInfo[i].isMissAmbig) list.Ids()[i] = list.Group();
  }
  list.ExpectAfterName();
  return NO_ERROR;
}

// The same holds for "all" in restore, not in delete.
Status TakeTaxa(const std::string& tkn, bool isDelete) {
  SetList& list = setDefinition.list;
  if (parser.expecting != Expecting(TOKEN_WORD)) return list.TakeToken(tkn);
  const bool isAll = IsConsistentWith(tkn, "All") && !IsNameIn(taxa.taxaNames, tkn) &&
                     !IsNameIn(taxa.taxaSetNames, tkn);
  if (!isAll) return list.TakeTaxa(tkn);
  // Adding the number first lets "delete 3 all;" pass: the 3 is marked once and then marked again
  // by the fill, which checks nothing.
  if (isDelete && list.AddPending() != NO_ERROR) return ERROR;
  std::ranges::fill(list.Ids(), list.Group());
  list.ExpectAfterName();
  return NO_ERROR;
}

// Sets a flag of the elements in the list; the analysis then has to follow. `already` is said once,
// when some have it.
template <class Element>
void SetFlags(std::vector<Element>& elements, bool Element::*flag, bool value,
              const char* already) {
  const std::span<const int> ids = setDefinition.list.Ids();
  bool someHaveIt = NO;
  for (std::size_t i = 0; i < elements.size(); ++i) {
    // 0 means that the element is not in the list.
    if (ids[i] == 0) continue;
    bool& current = elements[i].*flag;
    if (current == value && !someHaveIt) PrintMessage("%s\n", already);
    someHaveIt = someHaveIt || current == value;
    // Compared before the flag is overwritten below. Elements that already have the value leave a
    // finished set-up valid.
    if (current != value) analysis.setUpAnalysisSuccess = NO;
    current = value;
  }
}

}  // namespace

Status DoExcludeParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (PrepareList("exclude characters", characters.numChar, kExclude) != NO_ERROR) return ERROR;
  return TakeCharacters(tkn);
}

Status DoExclude() {
  PrintMessage("Excluding character(s)\n");
  // The last number or range waits for what might follow it, so it is added here. An error returns
  // before a flag has changed.
  if (setDefinition.list.AddPending() != NO_ERROR) return ERROR;
  SetFlags(characters.charInfo, &CharInfo::isExcluded, YES, "Some characters already excluded");
  // The characters are excluded whether or not the rest can be analysed.
  static_cast<void>(SetUpAnalysis(settings.globalSeed));
  return NO_ERROR;
}

Status DoIncludeParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (PrepareList("include characters", characters.numChar, kInclude) != NO_ERROR) return ERROR;
  return TakeCharacters(tkn);
}

Status DoInclude() {
  PrintMessage("Including character(s)\n");
  if (setDefinition.list.AddPending() != NO_ERROR) return ERROR;
  // No set-up follows here; a changed flag has cleared setUpAnalysisSuccess instead.
  SetFlags(characters.charInfo, &CharInfo::isExcluded, NO, "Some characters already included");
  return NO_ERROR;
}

Status DoDeleteParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (PrepareList("delete taxa", taxa.numTaxa, kDelete) != NO_ERROR) return ERROR;
  return TakeTaxa(tkn, YES);
}

Status DoDelete() {
  PrintMessage("Excluding taxa\n");
  if (setDefinition.list.AddPending() != NO_ERROR) return ERROR;
  SetFlags(taxa.taxaInfo, &TaxaInfo::isDeleted, YES, "Some taxa already excluded");
  static_cast<void>(SetUpAnalysis(settings.globalSeed));
  return NO_ERROR;
}

Status DoRestoreParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (PrepareList("restore taxa", taxa.numTaxa, kRestore) != NO_ERROR) return ERROR;
  return TakeTaxa(tkn, NO);
}

Status DoRestore() {
  PrintMessage("Restore taxa\n");
  if (setDefinition.list.AddPending() != NO_ERROR) return ERROR;
  SetFlags(taxa.taxaInfo, &TaxaInfo::isDeleted, NO, "Some taxa already included");
  // The local taxa have to follow the restored ones at once, as no set-up runs here.
  SetLocalTaxa();
  return NO_ERROR;
}

}  // namespace kestrel
