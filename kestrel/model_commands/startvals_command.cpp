/*
 * Reads the settings of startvals token by token and applies each as soon as it is complete. On
 * entry parser.expecting tells the kind of the token at hand, and before returning the code sets
 * it to the kinds that may follow. What was read so far is kept between calls in the one global
 * setting, which a new parameter name clears. The '=' decides the rest: FindParam looks up the
 * name and opens the way for a tree or for a list of numbers.
 */
#include "kestrel/model_commands/startvals_command.hpp"

#include <optional>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model/user_tree_values.hpp"
#include "kestrel/model_commands/chain_settings.hpp"
#include "kestrel/model_commands/start_numbers.hpp"
#include "kestrel/model_commands/start_trees.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

constexpr int kAfterSetting = Expecting(TOKEN_PARAMETER) | Expecting(TOKEN_SEMICOLON);

// One setting: "Pi{1,3}(1,2)=(0.1,0.2,0.3,0.4)" or "Tau(1,)=tree".
struct StartSetting {
  std::string name;
  bool inBraces = NO;
  bool inSelection = NO;  // the part "(1,2)" was begun
  ChainSelection selection;
  bool foundEqual = NO;
  const Param* param = nullptr;  // after the '=': null when its value is skipped
  std::optional<StartNumbers> numbers;
  bool isNegative = NO;  // a '-' was read, its number is due
};
StartSetting setting;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// Puts the name together again with its slashes, braces and commas, because parameters are looked
// up by their full text, as in "Pi{1,3}". A comma gets here only inside braces, as those of a
// selection go elsewhere.
void TakeNamePart(const std::string& tkn) {
  setting.name += tkn;
  switch (parser.expecting) {
    case Expecting(TOKEN_SLASH):
      parser.expecting = Expecting(TOKEN_WORD);
      return;
    case Expecting(TOKEN_LEFTCURL):
    case Expecting(TOKEN_COMMA):
      setting.inBraces = YES;
      parser.expecting = Expecting(TOKEN_NUMBER) | Expecting(TOKEN_WORD);
      return;
    case Expecting(TOKEN_RIGHTCURL):
      parser.expecting = Expecting(TOKEN_LEFTPAREN) | Expecting(TOKEN_EQUALS);
      return;
    default:
      parser.expecting = setting.inBraces
                             ? Expecting(TOKEN_COMMA) | Expecting(TOKEN_RIGHTCURL)
                             : Expecting(TOKEN_SLASH) | Expecting(TOKEN_LEFTCURL) |
                                   Expecting(TOKEN_LEFTPAREN) | Expecting(TOKEN_EQUALS);
  }
}

// A whole name goes before those that it begins.
Status FindParam() {
  std::vector<const Param*> matches;
  for (const Param& param : params) {
    if (StrCmpCaseInsensitive(setting.name, param.name) == 0) {
      // Drops the partial matches found so far. Were there the parameters 'Pi' and 'Pinvar', 'Pi'
      // would mean the first and not be ambiguous.
      matches = {&param};
      break;
    }
    if (IsConsistentWith(setting.name, param.name)) matches.push_back(&param);
  }
  const std::string name = Lowered(setting.name);
  if (matches.size() > 1) {
    return Refuse("Several parameters matched the abbreviated name '%s'\n", name.c_str());
  }
  if (matches.empty()) {
    PrintMessage("Could not find parameter '%s': ignoring values\n", name.c_str());
    // An unknown name is no error. Its value may be of either form and is read over, with
    // setting.param left null.
    parser.expecting = Expecting(TOKEN_LEFTPAREN) | Expecting(TOKEN_WORD);
    return NO_ERROR;
  }
  setting.param = matches[0];
  parser.expecting = Expecting(TOKEN_WORD);
  if (StartsFromTree(*setting.param)) return NO_ERROR;
  parser.expecting = Expecting(TOKEN_LEFTPAREN);
  // Filled only for parameters that take numbers. The later steps tell by it whether there is
  // anything to store.
  setting.numbers.emplace(*setting.param);
  if (setting.numbers->TakesAny()) return NO_ERROR;
  return Refuse("Not expecting any values for parameter '%s'\n", setting.param->name.c_str());
}

Status TakeTree(const std::string& tkn) {
  parser.expecting = kAfterSetting;
  if (setting.param == nullptr) return NO_ERROR;
  int index = 0;
  if (GetUserTreeFromName(index, tkn) != NO_ERROR) return Refuse("Error in finding user tree\n");
  analysis.hasStartValues = YES;
  // The chains are set one after the other. An error ends the loop, but those before keep their
  // new tree and their mark.
  for (const int chain : setting.selection.Chains()) {
    if (SetStartTree(*setting.param, index, chain) != NO_ERROR) return ERROR;
    IsGiven(*setting.param, chain) = YES;
  }
  return NO_ERROR;
}

Status TakeNumber(const std::string& tkn) {
  parser.expecting = Expecting(TOKEN_COMMA) | Expecting(TOKEN_RIGHTPAREN);
  const bool isNegative = setting.isNegative;
  // A sign counts for one number only, so it is cleared even where the number is skipped.
  setting.isNegative = NO;
  return setting.numbers ? setting.numbers->Take(tkn, isNegative) : NO_ERROR;
}

Status TakeValueToken(const std::string& tkn) {
  switch (parser.expecting) {
    case Expecting(TOKEN_WORD):
      return TakeTree(tkn);
    case Expecting(TOKEN_LEFTPAREN):
      parser.expecting = Expecting(TOKEN_NUMBER) | Expecting(TOKEN_DASH);
      return NO_ERROR;
    case Expecting(TOKEN_DASH):
      setting.isNegative = YES;
      parser.expecting = Expecting(TOKEN_NUMBER);
      return NO_ERROR;
    case Expecting(TOKEN_NUMBER):
      return TakeNumber(tkn);
    case Expecting(TOKEN_COMMA):
      parser.expecting = Expecting(TOKEN_NUMBER);
      return NO_ERROR;
    default:
      // The closing parenthesis. Numbers are stored only now, since their count and sums can't be
      // judged before.
      parser.expecting = kAfterSetting;
      if (!setting.numbers) return NO_ERROR;
      analysis.hasStartValues = YES;
      for (const int chain : setting.selection.Chains()) IsGiven(*setting.param, chain) = YES;
      return setting.numbers->Store(setting.selection.Chains());
  }
}

}  // namespace

Status DoStartvalsParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before starting values can be changed\n");
  }
  if (EnsureAnalysis() != NO_ERROR) return ERROR;
  // Has to come before the test of foundEqual, or the next name would be taken for a value of the
  // setting before.
  if (parser.expecting == Expecting(TOKEN_PARAMETER)) setting = {};
  if (setting.foundEqual) return TakeValueToken(tkn);
  if (parser.expecting == Expecting(TOKEN_EQUALS)) {
    setting.foundEqual = YES;
    return FindParam();
  }
  // A '(' before the '=' begins a selection of chains, while one after it was handled above as the
  // start of the values. The numbers and commas that follow look like parts of a name, so
  // inSelection has to be remembered until the '='.
  if (setting.inSelection || parser.expecting == Expecting(TOKEN_LEFTPAREN)) {
    setting.inSelection = YES;
    return setting.selection.TakeToken(tkn);
  }
  TakeNamePart(tkn);
  return NO_ERROR;
}

Status DoStartvals() {
  // Nothing is left to do at the end of the command, as each setting took effect when its last
  // token was read.
  PrintMessage("Successfully set starting values\n");
  return NO_ERROR;
}

}  // namespace kestrel
