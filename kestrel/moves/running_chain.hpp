#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/model/state_prior.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/move_records.hpp"

namespace kestrel {

// What the ratios of a chain count: the heat multiplies ln prior and ln likelihood, the power of a
// stepping stone the latter only.
struct Heating {
  KesFlt heat = 1.0;
  KesFlt likelihoodPower = 1.0;
};

enum class Outcome {
  kAborted,  // by the proposal or by a constraint
  kRejected,
  kAccepted,
};

// 0 below exp(-100) and where the ratio is no number.
KesFlt AcceptanceProbability(KesFlt lnRatio);

// The chain in a slot during a run.
class RunningChain {
 public:
  explicit RunningChain(int slot);  // computes its likelihood and its prior from nothing

  // Tries the proposal and counts it.
  Outcome Step(McmcMove& move, const Heating& heating, Seed& seed);

  const ChainCopies& Copies() const { return copies_; }
  const StatePrior& Prior() const { return prior_; }

  KesFlt curLnL = 0.0;  // of the current state
  KesFlt curLnPr = 0.0;

 private:
  Outcome Propose(const McmcMove& move, const Heating& heating, Seed& seed);

  int slot_;
  ChainCopies copies_;
  StatePrior prior_;
};

}  // namespace kestrel
