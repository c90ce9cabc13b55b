/*
 * Prints the sampler's proposals for showmoves, one numbered block each. DoShowMoves requires a
 * matrix and an analysis, then goes through moves once for the proposals in use and, if
 * allavailable was set, once more for the others. Within a block, tuning values, target rates and
 * probabilities pass through ChainsToShow, which decides how many lines they need and how the
 * chains are named. The allavailable choice is kept in the shared settings, where DoShowmovesParm
 * puts it and DoShowMoves finds it.
 */
#include "kestrel/model_commands/proposal_display.hpp"

#include <algorithm>
#include <span>
#include <vector>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/language/value_options.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model_commands/display_lines.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/move_records.hpp"

namespace kestrel {
namespace {

using common::Format;

// Serves both as the tolerance for calling two chains equal and as the limit above which a
// proposal counts as used.
constexpr KesFlt kSameValue = 1e-6;

std::string Describe(const Param& param) {
  return Format("%s [param. %d] (%s)", param.name.c_str(), param.index + 1, param.paramTypeName);
}

// A value that each chain has.
std::string Values(const char* label, std::span<const KesFlt> values, int decimals) {
  const SameChains same = [values](int a, int b) {
    return AreDoublesEqual(values[a], values[b], kSameValue);
  };
  std::string text;
  // Only the first line carries the label, and the others get an empty one to stay aligned. The
  // name is empty where no chain needs telling apart.
  for (const auto& [chain, name] : ChainsToShow(same)) {
    text += Line(text.empty() ? label : "",
                 Format("%1.*lf", decimals, values[chain]) + (name.empty() ? "" : "  " + name));
  }
  return text;
}

template <class Get>
std::vector<KesFlt> OfChains(const McmcMove& move, Get get) {
  // The position in the result is the chain number, which Values relies on when it indexes by
  // chain.
  std::vector<KesFlt> values;
  for (const ChainMove& chain : move.chains) values.push_back(get(chain));
  return values;
}

std::string Describe(const McmcMove& move) {
  const MoveType& type = *move.moveType;
  const std::vector<Param*>& subParams = move.parm->subParams;
  std::string text = Line("           Type        = ", type.name);
  text += Line(subParams.empty() ? "           Parameter   = " : "           Parameters  = ",
               Describe(*move.parm));
  for (const Param* param : subParams) text += Line("", Describe(*param));
  for (int k = 0; k < type.numTuning(); ++k) {
    text += Line(k == 0 ? "           Tuningparam = " : "",
                 Format("%s (%s)", type.tuning[k].abbreviation, type.tuning[k].name));
  }
  // The abbreviation is set flush right in 22 columns, so that with " = " it fills the same 25
  // columns as the fixed labels. The temporary string lives until Values returns.
  for (int k = 0; k < type.numTuning(); ++k) {
    text += Values(Format("%22s = ", type.tuning[k].abbreviation).c_str(),
                   OfChains(move, [k](const ChainMove& chain) { return chain.tuningParam[k]; }), 3);
  }
  // A target outside the open range from 0 to 1 means that the proposal has none, and the row is
  // left out.
  if (type.targetAcceptance > 0.0 && type.targetAcceptance < 1.0) {
    text += Values("           Targetrate  = ",
                   OfChains(move, [](const ChainMove& chain) { return chain.targetRate; }), 3);
  }
  return text + Values("           Rel. prob.  = ",
                       OfChains(move, [](const ChainMove& chain) { return chain.relProposalProb; }),
                       1);
}

// One chain is enough: a proposal switched off in chain 1 but active in chain 2 is still listed as
// used.
bool IsUsed(const McmcMove& move) {
  return std::ranges::any_of(
      move.chains, [](const ChainMove& chain) { return chain.relProposalProb > kSameValue; });
}

void ShowMoves(bool used) {
  int count = 0;
  for (const std::unique_ptr<McmcMove>& move : moves) {
    if (IsUsed(*move) != used) continue;
    // The count starts at 1 in each list, so a number does not identify a proposal across the two.
    PrintMessage("%4d -- Move        = %s\n%s\n", ++count, move->name.c_str(),
                 Describe(*move).c_str());
  }
  if (count > 0) return;
  if (used) {
    PrintMessage("   No moves currently used for this analysis. All parameters\n");
    PrintMessage("   will be fixed to their starting values.\n\n");
  } else {
    PrintMessage("   No additional moves available for this model.\n\n");
  }
}

}  // namespace

// Allavailable is the only parameter.
Status DoShowmovesParm(std::string_view /*parmName*/, const std::string& tkn) {
  // Tokens before the value itself are accepted here without further work.
  if (!StepToValue(kWordValue)) return NO_ERROR;
  const std::optional<std::string> value = Keyword(tkn, "allavailable");
  if (!value) return ERROR;
  settings.showmovesParams = *value == "Yes";
  return NO_ERROR;
}

Status DoShowMoves() {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before moves can be assigned\n");
  }
  if (EnsureAnalysis() != NO_ERROR) return ERROR;
  PrintMessage("Moves that will be used by MCMC sampler (rel. proposal prob. > 0.0):\n\n");
  ShowMoves(YES);
  if (settings.showmovesParams) {
    PrintMessage("Other available moves (rel. proposal prob. = 0.0):\n\n");
    ShowMoves(NO);
  } else {
    PrintMessage("Use 'Showmoves allavailable=yes' to see a list of all available moves\n");
  }
  return NO_ERROR;
}

}  // namespace kestrel
