#include "kestrel/model/proposal_instances.hpp"

#include <algorithm>
#include <string_view>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

bool Applies(const MoveType& moveType, const Param& param) {
  return moveType.level <= settings.userLevel &&
         std::ranges::find(moveType.applicableIds, param.paramId) != moveType.applicableIds.end();
}

// "ExtSPR(Tau{all},V{all})", or "Dirichlet(Omega_pi{all})" for a part of the values.
std::string MoveName(const MoveType& moveType, const Param& param) {
  std::string changed = param.name;
  if (*moveType.valueLabel != '\0') {
    const std::size_t suffix = param.name.find('{');
    changed = moveType.valueLabel;
    if (suffix != std::string::npos) changed += param.name.substr(suffix);
  } else if (moveType.changesSubParams) {
    for (const Param* subParam : param.subParams) changed += "," + subParam->name;
  }
  return std::string(moveType.abbreviation) + "(" + changed + ")";
}

// Where the unit of time is a year, the rates of speciation and growth are about as low as that of
// the clock. Autotuning would take forever to get there from a window that suits other units.
void SuitLowRates(const MoveType& moveType, const Param& param, ChainMove& chain) {
  if (param.paramType != PARAM_SPECRATE && param.paramType != PARAM_GROWTH) return;
  const Param* const clockRate = ModelOf(param).clockRateParam;
  if (clockRate == nullptr) return;
  constexpr KesFlt kLowRate = 1e-5;
  const KesFlt rate = GetParamVals(*clockRate, 0, 0)[0];
  if (rate >= kLowRate) return;
  if (param.paramType == PARAM_GROWTH) {
    chain.tuningParam[0] *= rate;  // growth may be negative, so that only a window will do
  } else {
    chain.relProposalProb = std::string_view(moveType.abbreviation) == "Multiplier" ? 1.0 : 0.0;
  }
}

}  // namespace

void SetMoves() {
  if (analysis.hasProposalSettings) {
    PrintMessage("NOTE: This resets the proposal settings\n");
    analysis.hasProposalSettings = NO;
  }
  usedMoves.clear();
  moves.clear();
  for (const Param& param : params) {
    for (const MoveType& moveType : moveTypes) {
      if (Applies(moveType, param)) moves.push_back(AllocateMove(moveType, param));
    }
  }
}

std::unique_ptr<McmcMove> AllocateMove(const MoveType& moveType, const Param& param) {
  auto move = std::make_unique<McmcMove>();
  move->name = MoveName(moveType, param);
  move->moveType = &moveType;
  move->parm = &param;
  ChainMove chain;
  chain.relProposalProb = moveType.defaultProbability;
  chain.targetRate = moveType.targetAcceptance;
  std::ranges::transform(moveType.tuning, chain.tuningParam.begin(), &Tuning::defaultValue);
  SuitLowRates(moveType, param, chain);
  move->chains.assign(chainStates.numGlobalChains, chain);
  return move;
}

}  // namespace kestrel
