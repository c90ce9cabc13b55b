#pragma once

#include <span>
#include <string>
#include <vector>

#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/types.hpp"
#include "kestrel/language/tokens.hpp"

namespace kestrel {

inline constexpr std::size_t kLongestName = 99;  // of taxa, sets and partitions

// Gives the elements i to j the id, or every k-th of them when k is not negative; a negative j
// stands for element i alone. ERROR at an element that has an id already.
Status AddToGivenSet(int i, int j, int k, int id, std::span<int> set);

// How a command speaks of its list, and the token types that may follow a number in it.
struct ListStyle {
  const char* element;  // "Character" in "Character number 7 is out of range"
  const char* list;     // "charset" in "Improperly formatted charset"
  int afterNumber;
};
inline constexpr int kAfterNumber = Expecting(TOKEN_SEMICOLON) | Expecting(TOKEN_DASH) |
                                    Expecting(TOKEN_WORD) | Expecting(TOKEN_NUMBER) |
                                    Expecting(TOKEN_BACKSLASH);
inline constexpr int kFirstItem = Expecting(TOKEN_WORD) | Expecting(TOKEN_NUMBER);

// A list of characters or taxa while a command reads it, such as "1-9\3 12 . stems": every third
// element of a range, an element, the last one and the members of a named set. Functions that take
// a token tell the parser what may follow it.
class SetList {
 public:
  // An empty list of some of `elements` elements, which will get the id 1.
  void Start(int elements, const ListStyle& style);

  // A number, '-' or step sign; parser.expecting says which. ERROR after a message.
  Status TakeToken(const std::string& tkn);

  // A name; ERROR with a message when there is none like it. Its members may be in the list
  // already.
  Status TakeCharset(const std::string& name);
  Status TakeTaxa(const std::string& name);  // of a taxon or of a taxon set
  Status TakeElement(int element);
  void ExpectAfterName() const;  // for commands that know names of their own

  // Adds the last number or range, which waits for a '-' or a step. Call it at the end of the list.
  Status AddPending();
  Status NextGroup();  // ends a list; what follows gets the next id

  int Group() const { return id_; }
  std::span<int> Ids() { return tempSet_; }  // of all elements, 0 for those outside the list

 private:
  Status TakeNumber(int number);
  Status TakeMembers(const BitSet& members);
  Status RefuseFormat() const;

  ListStyle style_{};
  std::vector<int> tempSet_;
  int id_ = 1;
  // The number or range that waits, from 0; -1 for what isn't there.
  int fromI_ = -1;
  int toJ_ = -1;
  int step_ = -1;
  bool foundDash_ = NO;   // the end of the range is due
  bool foundSlash_ = NO;  // the step is due
};

// The list of the current command and the name that it defines.
struct SetDefinition {
  std::string tempSetName;
  SetList list;
};
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline SetDefinition setDefinition;

}  // namespace kestrel
