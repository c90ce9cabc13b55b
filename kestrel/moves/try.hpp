#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// All that a proposal sees. It changes `now` through Change and Edit and gives its proposal ratio;
// the run loop sees to priors, likelihoods, partial and negative constraints, and to the way back.
struct Try {
  EditableState& now;  // on entry the same as `before`
  const ChainState& before;
  const Param& param;
  std::span<const KesFlt> tuning;
  Seed& seed;
  int weightRow = 0;             // of the site weights for the chain's position in its run
  KesFlt lnProposalRatio = 0.0;  // ln q(before | now) - ln q(now | before)
  bool abortMove = NO;           // the try is rejected as it stands
};

}  // namespace kestrel
