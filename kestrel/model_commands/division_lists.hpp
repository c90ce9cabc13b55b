#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

// A list of divisions while a command reads it, such as "=(1-3,5)" or "=(all)".
class DivisionList {
 public:
  void Clear();  // none of the current divisions is in the list

  // A token from the '=' to the ')'. Tells the parser what may follow it; after the ')' that is
  // another parameter or the end of the command. ERROR after a message.
  Status TakeToken(const std::string& tkn);

  std::vector<int> Selected() const;  // ascending, from 0

 private:
  Status TakeNumber(const std::string& tkn);
  void AddPending();

  std::vector<bool> flags_;  // of all divisions
  int fromI_ = -1;           // the number that waits for a '-', -1 for none
  bool foundDash_ = NO;
};

// The divisions to which the options of lset, prset and report go: the applyto option fills it,
// each of these commands clears it at its first parameter.
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline DivisionList activeParts;

// The divisions of activeParts, or all when there are none.
std::vector<int> TargetDivisions();

// What a message about one of the targets ends with: " for partition 2", or nothing when the
// command can only mean the one division that there is.
std::string PartitionSuffix(int division);

// The end of a command: "Successfully set <what> parameters" and to which divisions. `indent` is
// put in front of the second line when that is all of them.
void ReportTargets(const char* what, const char* indent);

}  // namespace kestrel
