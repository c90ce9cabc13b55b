/*
 * Reads the settings of propset token by token and writes each value straight into the chains of
 * the chosen proposal. What a token means follows from parser.expecting and from how much of the
 * shared setting is already filled: first the name, then the value to change, an optional
 * selection of runs and chains, the equals sign and the number. Each step also tells the parser
 * what may come next. Values take effect as soon as they are stored, which leaves DoPropset with
 * nothing but the final message.
 */
#include "kestrel/model_commands/propset_command.hpp"

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model_commands/chain_settings.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/move_records.hpp"

namespace kestrel {
namespace {

// Tuning values are named by their number.
constexpr int kNone = -3;
// Negative numbers stay clear of the tuning values, which count from 0.
constexpr int kProbability = -2;
constexpr int kTargetRate = -1;

// One setting: "ExtSPR(Tau,V)$p_ext(1,2)=0.5". The proposal is known from the '$' on, its value
// from the next word on.
struct ProposalSetting {
  // Grows over several calls, because a name such as ExtSPR(Tau,V) arrives in pieces.
  std::string name;
  // Points into moves, which owns the proposal.
  McmcMove* move = nullptr;
  int value = kNone;
  ChainSelection selection;
  bool isValueDue = NO;  // the '=' was read
};
// Has to outlive a single call, as each token comes in a call of its own.
ProposalSetting setting;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

constexpr int kNameParts =
    Expecting(TOKEN_WORD) | Expecting(TOKEN_NUMBER) | Expecting(TOKEN_LEFTCURL) |
    Expecting(TOKEN_RIGHTCURL) | Expecting(TOKEN_COMMA) | Expecting(TOKEN_SLASH) |
    Expecting(TOKEN_LEFTPAREN) | Expecting(TOKEN_RIGHTPAREN) | Expecting(TOKEN_DOLLAR);

// Abbreviations are accepted as long as they fit one proposal. Among several matches the last is
// remembered, but the command is then refused.
Status FindMove() {
  int matches = 0;
  for (const std::unique_ptr<McmcMove>& move : moves) {
    if (!IsConsistentWith(setting.name, move->name)) continue;
    ++matches;
    setting.move = move.get();
  }
  parser.expecting = Expecting(TOKEN_WORD);
  if (matches == 1) return NO_ERROR;
  return Refuse(matches == 0 ? "Could not find move '%s'\n"
                             : "Several moves matched the abbreviated name '%s'\n",
                Lowered(setting.name).c_str());
}

Status FindValue(const std::string& tkn) {
  const std::vector<Tuning>& tuning = setting.move->moveType->tuning;
  int matches = 0;
  for (int i = 0; i < static_cast<int>(tuning.size()); ++i) {
    if (!IsConsistentWith(tkn, tuning[i].abbreviation)) continue;
    ++matches;
    setting.value = i;
  }
  // For a proposal with p_ext, the token "p" fits both that and "prob", which makes two matches
  // and is refused.
  const bool isProbability = IsConsistentWith(tkn, "prob");
  if (isProbability || IsConsistentWith(tkn, "targetrate")) {
    // A tuning value of the same name would hide the probability.
    matches = IsSame(tkn, "prob") == kEqual ? 1 : matches + 1;
    setting.value = isProbability ? kProbability : kTargetRate;
  }
  parser.expecting = Expecting(TOKEN_LEFTPAREN) | Expecting(TOKEN_EQUALS);
  if (matches == 1) return NO_ERROR;
  return Refuse(matches == 0 ? "Could not find move parameter to change '%s'\n"
                             : "Several move parameters matched the abbreviated name '%s'\n",
                tkn.c_str());
}

Bounds BoundsOf(int value) {
  // Probabilities are relative weights, so they may exceed 1.
  if (value == kProbability) return {0.0, 1000.0};
  if (value == kTargetRate) return {0.1, 0.7};
  const Tuning& tuning = setting.move->moveType->tuning[value];
  return {tuning.minimum, tuning.maximum};
}

// Returns a reference so that Store can write through it, whichever kind of value was chosen.
KesFlt& ValueOf(ChainMove& chain, int value) {
  if (value == kProbability) return chain.relProposalProb;
  return value == kTargetRate ? chain.targetRate : chain.tuningParam[value];
}

Status Store(const std::string& tkn) {
  const std::optional<KesFlt> number = ReadValue(tkn, NO, BoundsOf(setting.value));
  // Leaves before the loop, so a number that is refused changes no chain.
  if (!number) return ERROR;
  for (const int chain : setting.selection.Chains()) {
    ValueOf(setting.move->chains[chain], setting.value) = *number;
  }
  analysis.hasProposalSettings = YES;
  parser.expecting = Expecting(TOKEN_PARAMETER) | Expecting(TOKEN_SEMICOLON);
  return NO_ERROR;
}

}  // namespace

Status DoPropsetParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before proposal parameters can be changed\n");
  }
  if (EnsureAnalysis() != NO_ERROR) return ERROR;
  // The first token of a setting clears what the previous one left behind. This has to precede the
  // checks below, which depend on those fields.
  if (parser.expecting == Expecting(TOKEN_PARAMETER)) setting = {};
  if (parser.expecting == Expecting(TOKEN_DOLLAR)) return FindMove();
  if (setting.move == nullptr) {
    setting.name += tkn;
    parser.expecting = kNameParts;
    return NO_ERROR;
  }
  if (setting.value == kNone) return FindValue(tkn);
  if (parser.expecting == Expecting(TOKEN_EQUALS)) {
    setting.isValueDue = YES;
    parser.expecting = Expecting(TOKEN_NUMBER);
    return NO_ERROR;
  }
  // Numbers occur on both sides of the equals sign: in "(1,2)=0.5" the 1 and 2 go to the selection
  // and 0.5 is stored.
  return setting.isValueDue ? Store(tkn) : setting.selection.TakeToken(tkn);
}

Status DoPropset() {
  PrintMessage("Successfully set proposal parameters\n");
  return NO_ERROR;
}

}  // namespace kestrel
