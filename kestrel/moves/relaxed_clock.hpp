/*
 * The moves share one contract: they change attempt.now, account for the proposal in
 * attempt.lnProposalRatio and mark a failed one with attempt.abortMove.
 */
#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Rates and events of relaxed clocks.
void Move_AddDeleteCPPEvent(Try& attempt);
void Move_CPPEventPosition(Try& attempt);
void Move_CPPRate(Try& attempt);
void Move_CPPRateMultiplierMult(Try& attempt);
void Move_CPPRateMultiplierRnd(Try& attempt);
void Move_Nu(Try& attempt);
void Move_TK02BranchRate(Try& attempt);
void Move_IgrVar(Try& attempt);
void Move_IgrBranchLen(Try& attempt);

}  // namespace kestrel
