#include "kestrel/model/proposal_instances.hpp"

#include <algorithm>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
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
  move->chains.assign(chainStates.numGlobalChains, chain);
  return move;
}

}  // namespace kestrel
