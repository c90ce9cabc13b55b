/*
 * Reads a list of divisions token by token and names the divisions that a command applies to.
 * TakeToken follows parser.expecting and sets what may come next; numbers become flags, one by
 * division, so that duplicates and the order of input don't matter. TargetDivisions reads an empty
 * list as all divisions, and the closing message is built on that.
 */
#include "kestrel/model_commands/division_lists.hpp"

#include <numeric>
#include <optional>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/characters.hpp"

namespace kestrel {

void DivisionList::Clear() {
  // The flags also give the highest number that TakeNumber accepts, so the count of divisions must
  // be set before.
  flags_.assign(characters.numCurrentDivisions, NO);
  fromI_ = -1;
  foundDash_ = NO;
}

Status DivisionList::TakeToken(const std::string& tkn) {
  switch (parser.expecting) {
    case Expecting(TOKEN_EQUALS):
      parser.expecting = Expecting(TOKEN_LEFTPAREN);
      return NO_ERROR;
    case Expecting(TOKEN_LEFTPAREN):
      Clear();
      parser.expecting = Expecting(TOKEN_NUMBER) | Expecting(TOKEN_WORD);
      return NO_ERROR;
    case Expecting(TOKEN_WORD):
      if (IsSame("All", tkn) == kDifferent) {
        return Refuse("Do not understand delimiter \"%s\"\n", tkn.c_str());
      }
      flags_.assign(flags_.size(), YES);
      // Nothing may stand beside 'all'. No number is pending either, so the ')' adds nothing.
      parser.expecting = Expecting(TOKEN_RIGHTPAREN);
      return NO_ERROR;
    case Expecting(TOKEN_NUMBER):
      return TakeNumber(tkn);
    case Expecting(TOKEN_DASH):
      foundDash_ = YES;
      parser.expecting = Expecting(TOKEN_NUMBER);
      return NO_ERROR;
    case Expecting(TOKEN_COMMA):
      AddPending();
      parser.expecting = Expecting(TOKEN_NUMBER);
      return NO_ERROR;
    case Expecting(TOKEN_RIGHTPAREN):
      AddPending();
      parser.expecting = Expecting(TOKEN_PARAMETER) | Expecting(TOKEN_SEMICOLON);
      return NO_ERROR;
    default:
      return ERROR;
  }
}

Status DivisionList::TakeNumber(const std::string& tkn) {
  const std::optional<int> number = ReadInteger(tkn);
  if (!number || *number < 1 || *number > static_cast<int>(flags_.size())) {
    return Refuse("Partition delimiter is too large\n");
  }
  // A number first waits in fromI_, as a dash may make it the start of a range. In '1-3', 1 waits
  // as 0, and 3 then sets flags 0 to 2 and leaves nothing pending.
  if (foundDash_ && fromI_ >= 0) {
    for (int division = fromI_; division < *number; ++division) flags_[division] = YES;
    fromI_ = -1;
  } else {
    fromI_ = *number - 1;
  }
  foundDash_ = NO;
  parser.expecting = Expecting(TOKEN_COMMA) | Expecting(TOKEN_DASH) | Expecting(TOKEN_RIGHTPAREN);
  return NO_ERROR;
}

// Runs at a comma or ')', where a waiting number turns out to stand alone. After a range there is
// none.
void DivisionList::AddPending() {
  if (fromI_ >= 0) flags_[fromI_] = YES;
  fromI_ = -1;
}

std::vector<int> DivisionList::Selected() const {
  std::vector<int> divisions;
  for (std::size_t i = 0; i < flags_.size(); ++i) {
    if (flags_[i]) divisions.push_back(static_cast<int>(i));
  }
  return divisions;
}

std::vector<int> TargetDivisions() {
  std::vector<int> divisions = activeParts.Selected();
  if (!divisions.empty()) return divisions;
  divisions.resize(characters.numCurrentDivisions);
  std::iota(divisions.begin(), divisions.end(), 0);
  return divisions;
}

std::string PartitionSuffix(int division) {
  // A sole division goes unnamed unless it was selected.
  if (characters.numCurrentDivisions == 1 && activeParts.Selected().empty()) return "";
  return " for partition " + std::to_string(division + 1);
}

void ReportTargets(const char* what, const char* indent) {
  const std::vector<int> divisions = TargetDivisions();
  const int count = static_cast<int>(divisions.size());
  if (characters.numCurrentDivisions == 1) {
    PrintMessage("Successfully set %s parameters\n", what);
    return;
  }
  if (count == characters.numCurrentDivisions) {
    PrintMessage("Successfully set %s parameters to all\n", what);
    PrintMessage("%sapplicable data partitions \n", indent);
    return;
  }
  std::string list = count == 1 ? "partition" : "partitions";
  for (int i = 0; i < count; ++i) {
    if (i > 0 && i == count - 1) list += " and";
    list += " " + std::to_string(divisions[i] + 1);
    // Three get commas, as in '1, 2, and 4'; two are joined by 'and' alone.
    if (count > 2 && i < count - 1) list += ",";
  }
  PrintMessage("Successfully set %s parameters to\n", what);
  PrintMessage("%s (if applicable)\n", list.c_str());
}

}  // namespace kestrel
