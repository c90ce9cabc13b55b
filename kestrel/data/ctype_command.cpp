/*
 * Gives characters an ordering with commands such as "ctype ordered: 1-3;". DoCtypeParm takes the
 * command token by token: the name of the ordering is kept in charOrdering, and the characters
 * after the colon are gathered in the shared list of setDefinition. DoCtype then applies the
 * stored ordering to the gathered characters, so it depends on both having been filled by the same
 * command. Characters whose type can't take the ordering are passed over with a message.
 */
#include "kestrel/data/ctype_command.hpp"

#include <algorithm>
#include <array>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/data/set_lists.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

constexpr ListStyle kCtype = {"Character", "ctype", kAfterNumber};

// The ordering that the current command gives.
int charOrdering = UNORDERED;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

struct OrderingName {
  const char* name;
  Ordering ordering;
};
// The names start with four different letters, so even a single letter fits one entry at most and
// the order of the table does not matter.
constexpr auto kOrderings = std::to_array<OrderingName>({
    {"Ordered", ORDERED},
    {"Unordered", UNORDERED},
    {"Dollo", DOLLO},
    {"Irreversible", IRREVERSIBLE},
});

// A beginning of the name will do.
const OrderingName* FindOrdering(const std::string& word) {
  const auto* const found = std::ranges::find_if(kOrderings, [&word](const OrderingName& entry) {
    return IsConsistentWith(word, entry.name);
  });
  return found == kOrderings.end() ? nullptr : found;
}

Status StartCtype(const std::string& word) {
  const OrderingName* const entry = FindOrdering(word);
  // An unknown word is refused before charOrdering or the shared list is touched.
  if (entry == nullptr) return Refuse("Do not understand delimiter \"%s\"\n", word.c_str());
  charOrdering = entry->ordering;
  setDefinition.list.Start(characters.numChar, kCtype);
  PrintMessage("Setting characters to %s\n", word.c_str());
  parser.expecting = Expecting(TOKEN_COLON);
  return NO_ERROR;
}

Status TakeWord(const std::string& tkn) {
  SetList& list = setDefinition.list;
  int set = 0;
  // Character sets come before orderings, so a set named dollo stays usable: "ordered: DOLLO;"
  // takes its characters instead of being refused as a second ordering.
  if (CheckString(characters.charSetNames, tkn, set) == NO_ERROR) return list.TakeCharset(tkn);
  if (FindOrdering(tkn) != nullptr) {
    return Refuse("You cannot specify more than one ordering with a single use of ctype\n");
  }
  // Unlike an ordering, "all" can't be shortened: "al" is looked up as a character set and refused
  // there.
  if (IsSame(tkn, "All") != kEqual) return list.TakeCharset(tkn);
  parser.expecting = Expecting(TOKEN_SEMICOLON);
  // A number or range before "all" is still settled, so that an error in it refuses the command.
  if (list.AddPending() != NO_ERROR) return ERROR;
  std::ranges::fill(list.Ids(), list.Group());
  return NO_ERROR;
}

// Why characters of a type can't be ordered, by DataTypeCode; null where they can.
constexpr auto kObstacles = std::to_array<const char*>({
    nullptr,
    "Ctype not applied to DNA states which must be unordered",
    "Ctype not applied to RNA states which must be unordered",
    "Ctype not applied to amino acid states which must be unordered",
    "Ctype not applied to restriction site states which must be unordered",
    nullptr,
    nullptr,
    "Ctype not applied to continuous characters",
});

}  // namespace

Status DoCtypeParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before typesets can be defined\n");
  }
  // A case matches only when parser.expecting equals the mark of that single token kind. Tokens
  // other than the name, the colon and words go to the list, which handles numbers and ranges.
  switch (parser.expecting) {
    case Expecting(TOKEN_PARAMETER):
      return StartCtype(tkn);
    case Expecting(TOKEN_COLON):
      parser.expecting = kFirstItem;
      return NO_ERROR;
    case Expecting(TOKEN_WORD):
      return TakeWord(tkn);
    default:
      return setDefinition.list.TakeToken(tkn);
  }
}

Status DoCtype() {
  SetList& list = setDefinition.list;
  // The last number or range may still be pending when the command ends.
  if (list.AddPending() != NO_ERROR) return ERROR;
  std::array<bool, kObstacles.size()> isReported{};
  int count = 0;
  for (int i = 0; i < characters.numChar; ++i) {
    CharInfo& info = characters.charInfo[i];
    if (list.Ids()[i] == 0) continue;
    const char* const obstacle = kObstacles[info.charType];
    // Any type may be unordered, so obstacles count only for the other orderings. That is why
    // "unord: all;" also counts nucleotides.
    if (charOrdering != UNORDERED && obstacle != nullptr) {
      if (!isReported[info.charType]) PrintMessage("%s\n", obstacle);
      isReported[info.charType] = YES;
      continue;
    }
    // A changed ordering outdates the analysis setup; giving a character the ordering it already
    // has keeps it.
    if (info.ordering != charOrdering) analysis.setUpAnalysisSuccess = NO;
    info.ordering = charOrdering;
    ++count;
  }
  if (count == 0) {
    PrintMessage("No standard characters found to apply ctype to\n");
  } else {
    PrintMessage("Ctype was applied to %d standard characters\n", count);
  }
  return NO_ERROR;
}

}  // namespace kestrel
