/*
 * Turns a list of numbers, ranges, steps and names into an array with one id per element. A number
 * can't be entered at once, because a dash or step may follow, so it waits in fromI_, toJ_ and
 * step_ until the next number, name or end of the list. A name enters its elements directly, after
 * what waited. Start must come first and AddPending last, or the final number is lost.
 */
#include "kestrel/data/set_lists.hpp"

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {

Status AddToGivenSet(int i, int j, int k, int id, std::span<int> set) {
  if (id <= 0) return Refuse("The id for a temporary set should be greater than 0\n");
  if (i < 0 || (j < 0 && k >= 0)) return ERROR;
  const int last = j < 0 ? i : j;
  // A negative k steps by 1. For "1-9\3" i is 0, j is 8 and k is 3, which gives 0, 3 and 6, the
  // elements 1, 4 and 7. k must not be 0, or c would never advance; TakeNumber accepts steps from
  // 2 up.
  for (int c = i; c <= last; c += k < 0 ? 1 : k) {
    if (set[c] != 0) return Refuse("Character %d defined more than once\n", c + 1);
    set[c] = id;
  }
  return NO_ERROR;
}

void SetList::Start(int elements, const ListStyle& style) {
  *this = {};
  // The reset above clears the style as well, so it is set afterwards.
  style_ = style;
  tempSet_.resize(elements);
}

Status SetList::RefuseFormat() const { return Refuse("Improperly formatted %s\n", style_.list); }

Status SetList::TakeToken(const std::string& tkn) {
  // A sign only leaves a note for the number after it; TakeNumber then knows whether that is the
  // end of a range or a step.
  if (parser.expecting != Expecting(TOKEN_NUMBER)) {
    foundDash_ = parser.expecting == Expecting(TOKEN_DASH);
    foundSlash_ = !foundDash_;
    parser.expecting = Expecting(TOKEN_NUMBER);
    return NO_ERROR;
  }
  const int last = static_cast<int>(tempSet_.size());
  // A point stands for the last element. Text that gives no integer fails the range check below,
  // like 0.
  const std::optional<int> number = tkn == "." ? last : ReadInteger(tkn);
  if (!number || *number < 1 || *number > last) {
    return Refuse("%s number %s is out of range (should be between %d and %d)\n", style_.element,
                  tkn.c_str(), 1, last);
  }
  parser.expecting = style_.afterNumber;
  return TakeNumber(*number);
}

Status SetList::TakeNumber(int number) {
  if (foundDash_) {
    // A dash needs a waiting number that has no end yet, which refuses "1-4-8".
    if (fromI_ < 0 || toJ_ >= 0) return RefuseFormat();
    toJ_ = number - 1;
    foundDash_ = NO;
    return NO_ERROR;
  }
  if (foundSlash_) {
    // toJ_ is -1 without a range, so this refuses "4\2" as well as "5-3\2" and a second step.
    if (toJ_ <= fromI_ || step_ >= 0 || number < 2) return RefuseFormat();
    step_ = number;
    foundSlash_ = NO;
    return NO_ERROR;
  }
  // A plain number ends whatever waited and then waits itself.
  if (AddPending() != NO_ERROR) return ERROR;
  fromI_ = number - 1;
  return NO_ERROR;
}

Status SetList::AddPending() {
  // With nothing waiting this succeeds and changes nothing, so calling it twice does no harm.
  if (fromI_ >= 0 && AddToGivenSet(fromI_, toJ_, step_, id_, tempSet_) != NO_ERROR) return ERROR;
  fromI_ = toJ_ = step_ = -1;
  return NO_ERROR;
}

Status SetList::NextGroup() {
  // The waiting number belongs to the group that ends, so it must be entered before the id goes
  // up.
  if (AddPending() != NO_ERROR) return ERROR;
  ++id_;
  return NO_ERROR;
}

void SetList::ExpectAfterName() const {
  constexpr int kOnlyAfterNumbers = Expecting(TOKEN_DASH) | Expecting(TOKEN_BACKSLASH);
  // After a name no number waits that a dash or step could extend. The other types stay, such as
  // the comma of a speciespartition.
  parser.expecting = style_.afterNumber & ~kOnlyAfterNumbers;
}

Status SetList::TakeElement(int element) {
  ExpectAfterName();
  // What waits goes in before the name. The other way round, "1 ape" with ape as taxon 1 would be
  // refused as a repeat.
  if (AddPending() != NO_ERROR) return ERROR;
  // No check for an earlier id: an element named again moves to the current group.
  tempSet_[element] = id_;
  return NO_ERROR;
}

Status SetList::TakeMembers(const BitSet& members) {
  ExpectAfterName();
  if (AddPending() != NO_ERROR) return ERROR;
  const int elements = static_cast<int>(tempSet_.size());
  for (int i = FirstTaxonInPartition(members); i < elements; i = NextTaxonInPartition(i, members)) {
    tempSet_[i] = id_;
  }
  return NO_ERROR;
}

Status SetList::TakeCharset(const std::string& name) {
  int set = 0;
  if (CheckString(characters.charSetNames, name, set) != NO_ERROR) {
    return Refuse("Could not find a character set called %s\n", name.c_str());
  }
  return TakeMembers(characters.charSet[set]);
}

Status SetList::TakeTaxa(const std::string& name) {
  int index = 0;
  // The names of taxa come first, so a taxon hides a taxon set of the same name.
  if (CheckString(taxa.taxaNames, name, index) == NO_ERROR) return TakeElement(index);
  if (CheckString(taxa.taxaSetNames, name, index) != NO_ERROR) {
    return Refuse("Could not find a taxset called %s\n", name.c_str());
  }
  return TakeMembers(taxa.taxaSet[index]);
}

}  // namespace kestrel
