/*
 * Carries out link and unlink, which decide which divisions share a parameter. DoLinkParm gathers
 * a list of divisions for each named parameter in the request, which outlives the calls, and
 * DoLink or DoUnlink then writes new numbers to the link table. Divisions with the same number for
 * a type are linked, and the analysis is set up again after the change.
 */
#include "kestrel/model_commands/link_command.hpp"

#include <algorithm>
#include <array>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model/link_table.hpp"
#include "kestrel/model_commands/division_lists.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

struct Keyword {
  std::string_view name;
  int paramType;
};
// Several names may lead to one type, such as TK02var and Bmvar. A list given under the second
// replaces that of the first.
constexpr auto kKeywords = std::to_array<Keyword>({
    {"Tratio", PARAM_TRATIO},
    {"Revmat", PARAM_REVMAT},
    {"Omega", PARAM_OMEGA},
    {"Statefreq", PARAM_STATEFREQ},
    {"Shape", PARAM_SHAPE},
    {"Pinvar", PARAM_PINVAR},
    {"Correlation", PARAM_CORRELATION},
    {"Switchrates", PARAM_SWITCHRATES},
    {"Ratemultiplier", PARAM_RATEMULT},
    {"Topology", PARAM_TOPOLOGY},
    {"Brlens", PARAM_BRLENS},
    {"Speciationrate", PARAM_SPECRATE},
    {"Extinctionrate", PARAM_EXTRATE},
    {"Theta", PARAM_POPSIZE},
    {"Aamodel", PARAM_AAMODEL},
    {"Growthrate", PARAM_GROWTH},
    {"Cppmultdev", PARAM_CPPMULTDEV},
    {"Cpprate", PARAM_CPPRATE},
    {"Cppevents", PARAM_CPPEVENTS},
    {"TK02var", PARAM_TK02VAR},
    {"Bmvar", PARAM_TK02VAR},
    {"TK02branchrates", PARAM_TK02BRANCHRATES},
    {"Bmbranchrates", PARAM_TK02BRANCHRATES},
    {"Igrvar", PARAM_IGRVAR},
    {"Ibrvar", PARAM_IGRVAR},
    {"Igrbranchlens", PARAM_IGRBRANCHLENS},
    {"Ibrbranchlens", PARAM_IGRBRANCHLENS},
});

// What the command has said so far.
struct LinkRequest {
  DivisionList list;           // of the current parameter
  ByParamType<int> divisions;  // that it names for each type
};
LinkRequest request;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

}  // namespace

Status DoLinkParm(std::string_view parmName, const std::string& tkn) {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before the model can be defined\n");
  }
  // The first parameter of a command drops what an earlier one left in the request.
  if (parser.inValidCommand) {
    request = {};
    parser.inValidCommand = NO;
  }
  if (parser.expecting == Expecting(TOKEN_PARAMETER)) {
    parser.expecting = Expecting(TOKEN_EQUALS);
    return NO_ERROR;
  }
  // Has to be read before TakeToken, which changes parser.expecting.
  const bool isComplete = parser.expecting == Expecting(TOKEN_RIGHTPAREN);
  if (request.list.TakeToken(tkn) != NO_ERROR) return ERROR;
  if (isComplete) {
    // parmName must be one of the names in the table, spelled the same.
    const int type = std::ranges::find(kKeywords, parmName, &Keyword::name)->paramType;
    request.divisions[type] = request.list.Selected();
  }
  return NO_ERROR;
}

Status DoLink() {
  PrintMessage("Linking\n");
  for (int type = 0; type < kParamTypes; ++type) {
    if (request.divisions[type].empty()) continue;
    // One new number for the whole list: if the last was 20, divisions 1 and 3 both get 21.
    ++links.linkNum;
    for (const int division : request.divisions[type]) {
      links.linkTable[type][division] = links.linkNum;
    }
  }
  return SetUpAnalysis(settings.globalSeed);
}

Status DoUnlink() {
  PrintMessage("Unlinking\n");
  for (int type = 0; type < kParamTypes; ++type) {
    for (const int division : request.divisions[type]) {
      // A new number for each division: after 20, divisions 1 and 3 get 21 and 22.
      links.linkTable[type][division] = ++links.linkNum;
    }
  }
  if (SetUpAnalysis(settings.globalSeed) != NO_ERROR) return ERROR;
  // The notes describe the new setup, so they wait until it has succeeded.
  for (const auto& [name, type] : kKeywords) {
    const bool mustWait = std::ranges::any_of(request.divisions[type], [type = type](int division) {
      return IsTiedToTree(type, division);
    });
    if (!mustWait) continue;
    PrintMessage("NOTE: A tree has one %s. Unlinking it takes effect once the trees are separate\n",
                 Lowered(std::string(name)).c_str());
  }
  return NO_ERROR;
}

}  // namespace kestrel
