#pragma once

#include <string>

#include "kestrel/base/types.hpp"
#include "kestrel/model/chain_state.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// ln of the density of a clock tree, topology included, under the prior of its branch lengths and
// the calibrations of its nodes.
KesFlt LnClockTree(const Param& brlens, const ChainState& state);

// Densities of clock trees. Node times are depths divided by the clock rate.
KesFlt LnUniformPriorPr(BinaryTree& tree, KesFlt clockRate);
Status LnBirthDeathPriorPr(BinaryTree& tree, KesFlt& lnPrior, const std::string& sampleStrat,
                           KesFlt clockRate, KesFlt netSpeciation, KesFlt relativeExtinction,
                           KesFlt sampleProb);
Status LnCoalescencePriorPr(BinaryTree& tree, KesFlt& lnPrior, KesFlt clockRate, KesFlt theta,
                            KesFlt growth);

}  // namespace kestrel
