/*
 * Reads the charset and taxset commands token by token and stores the result as a named bit set.
 * The parameter functions get one token per call and tell its kind from parser.expecting, while
 * the name and the list build up in the shared setDefinition. DoCharset and DoTaxaset belong after
 * the last token, when they copy the list to the records of characters or taxa. Until then nothing
 * is stored, so a refused command leaves the sets as they were.
 */
#include "kestrel/data/set_commands.hpp"

#include <span>

#include "kestrel/base/printing.hpp"
#include "kestrel/data/set_lists.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

constexpr ListStyle kCharset = {"Character", "charset", kAfterNumber};
constexpr ListStyle kTaxset = {"Taxon", "taxset", kAfterNumber};

// `kind` is "Charset" or "Taxset".
Status TakeName(const std::string& name, const char* kind, std::span<const std::string> used) {
  if (name.size() > kLongestName) return Refuse("%s name is too long\n", kind);
  int index = 0;
  // NO_ERROR means that the name was found, so here success is the reason to refuse.
  if (CheckString(used, name, index) == NO_ERROR) {
    return Refuse("%s name has been used previously\n", kind);
  }
  setDefinition.tempSetName = name;
  parser.expecting = Expecting(TOKEN_EQUALS);
  return NO_ERROR;
}

Status StartCharset(const std::string& name) {
  // Digits and points alone would read as a number in a later list. Names such as "123", "2.5" and
  // "." are refused, and so is an empty one.
  if (name.find_first_not_of("0123456789.") == std::string::npos) {
    return Refuse("Charset name may not be a number\n");
  }
  if (TakeName(name, "Charset", characters.charSetNames) != NO_ERROR) return ERROR;
  setDefinition.list.Start(characters.numChar, kCharset);
  PrintMessage("Defining charset called %s\n", name.c_str());
  return NO_ERROR;
}

Status StartTaxset(const std::string& name) {
  if (TakeName(name, "Taxset", taxa.taxaSetNames) != NO_ERROR) return ERROR;
  setDefinition.list.Start(taxa.numTaxa, kTaxset);
  PrintMessage("Defining taxset called %s\n", name.c_str());
  return NO_ERROR;
}

// `kind` is "charsets" or "taxsets".
Status TakeToken(const std::string& tkn, const char* kind, Status (*start)(const std::string&),
                 Status (SetList::*takeWord)(const std::string&)) {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before %s can be defined\n", kind);
  }
  // On entry parser.expecting holds the type of this token; each accepted token must replace it
  // with the types that may follow.
  switch (parser.expecting) {
    case Expecting(TOKEN_PARAMETER):
      return start(tkn);
    case Expecting(TOKEN_EQUALS):
      parser.expecting = kFirstItem;
      return NO_ERROR;
    case Expecting(TOKEN_WORD):
      return (setDefinition.list.*takeWord)(tkn);
    default:
      return setDefinition.list.TakeToken(tkn);
  }
}

// Adds the set that has been read to a list of sets and their names.
Status Store(std::vector<std::string>& names, std::vector<BitSet>& sets) {
  SetList& list = setDefinition.list;
  // The last number or range still waits in the list, so a repeat at the very end, as in "1 2 1",
  // is found only here, before anything is stored.
  if (list.AddPending() != NO_ERROR) return ERROR;
  // The count of names serves as the index of the new set, so the name may be added only
  // afterwards.
  AddBitfield(sets, static_cast<int>(names.size()), list.Ids());
  names.push_back(setDefinition.tempSetName);
  return NO_ERROR;
}

}  // namespace

Status DoCharsetParm(std::string_view /*parmName*/, const std::string& tkn) {
  return TakeToken(tkn, "charsets", StartCharset, &SetList::TakeCharset);
}

Status DoCharset() { return Store(characters.charSetNames, characters.charSet); }

Status DoTaxasetParm(std::string_view /*parmName*/, const std::string& tkn) {
  return TakeToken(tkn, "taxsets", StartTaxset, &SetList::TakeTaxa);
}

Status DoTaxaset() { return Store(taxa.taxaSetNames, taxa.taxaSet); }

}  // namespace kestrel
