/*
 * Runs one chain by Metropolis-Hastings steps on two copies of its state. A step opens the copies,
 * lets the proposal change the current one, and then either accepts state, prior and likelihoods
 * together or takes them back together. The stored logarithms change only on acceptance, so they
 * keep describing the state that the next step starts from.
 */
#include "kestrel/moves/running_chain.hpp"

#include <algorithm>
#include <cmath>

#include "kestrel/likelihood/log_likelihood.hpp"
#include "kestrel/likelihood/site_weights.hpp"
#include "kestrel/model/constraint_tests.hpp"
#include "kestrel/moves/move_choice.hpp"
#include "kestrel/moves/try.hpp"

namespace kestrel {
namespace {

// The partial and negative ones; proposals keep the hard ones.
bool KeepsConstraints(const Param& param, const ChainState& state) {
  return param.paramType != PARAM_TOPOLOGY || DoesTreeSatisfyConstraints(state.Tree(param));
}

}  // namespace

KesFlt AcceptanceProbability(KesFlt lnRatio) {
  // A comparison with NaN is false, so such a ratio falls through to 0.
  return lnRatio >= -100.0 ? std::exp(std::min(lnRatio, 0.0)) : 0.0;
}

RunningChain::RunningChain(int slot) : slot_(slot), copies_(slot), prior_(copies_.Now()) {
  // Marks the partitions before the first likelihood, so that nothing is taken over from earlier
  // use.
  TouchAllPartitions();
  curLnL = LogLike(copies_.Now(), WeightRow(chainStates.chainId[slot]));
  AcceptLikelihoods();
  curLnPr = prior_.LnPrior();
}

Outcome RunningChain::Step(McmcMove& move, const Heating& heating, Seed& seed) {
  copies_.Begin();
  const Outcome outcome = Propose(move, heating, seed);
  if (outcome == Outcome::kAccepted) {
    copies_.Accept();
    prior_.Accept();
    AcceptLikelihoods();
  } else {
    copies_.Reject();
    ResetFlips();
  }
  // Aborted tries count as well, as not accepted.
  CountTry(move, chainStates.chainId[slot_], outcome == Outcome::kAccepted);
  return outcome;
}

Outcome RunningChain::Propose(const McmcMove& move, const Heating& heating, Seed& seed) {
  const int id = chainStates.chainId[slot_];
  const std::span tuning(move.chains[id].tuningParam);
  Try attempt = {.now = copies_.Now(),
                 .before = copies_.Before(),
                 .param = *move.parm,
                 .tuning = tuning.first(move.moveType->numTuning()),
                 .seed = seed,
                 .weightRow = WeightRow(id)};
  move.moveType->moveFunction(attempt);
  if (attempt.abortMove) return Outcome::kAborted;
  // Has to precede the constraint test and the prior, which read the changed state.
  copies_.RefreshDerived();
  if (!KeepsConstraints(*move.parm, attempt.now)) return Outcome::kAborted;

  const KesFlt newLnPr = prior_.Renew(attempt.now, copies_.Notes());
  copies_.FlagChanges();
  const KesFlt newLnL = LogLike(attempt.now, attempt.weightRow);
  // The proposal ratio is not heated: with heat 0.5, a prior change of -3, a likelihood change of
  // 2 and a proposal term of 0.1, this is 0.5 * -1 + 0.1 = -0.4, accepted with probability 0.67.
  const KesFlt lnRatio =
      heating.heat * (newLnPr - curLnPr + heating.likelihoodPower * (newLnL - curLnL)) +
      attempt.lnProposalRatio;
  if (RandomNumber(seed) >= AcceptanceProbability(lnRatio)) return Outcome::kRejected;
  curLnPr = newLnPr;
  curLnL = newLnL;
  return Outcome::kAccepted;
}

}  // namespace kestrel
