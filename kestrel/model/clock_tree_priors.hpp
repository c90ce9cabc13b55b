#pragma once

#include <string>

#include "kestrel/base/types.hpp"
#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// ln of the density of a clock tree, topology included, under the prior of its branch lengths and
// the calibrations of its nodes. kLnZero after a message when there is none.
KesFlt LnClockTree(const Param& brlens, const ChainState& state);

// Densities of the topology and of the ages of the interior nodes: depths divided by the clock
// rate. An ERROR says what isn't implemented.
KesFlt LnUniformPriorPr(const BinaryTree& tree, KesFlt clockRate);
Status LnBirthDeathPriorPr(const BinaryTree& tree, KesFlt& lnPrior, const std::string& sampleStrat,
                           KesFlt clockRate, KesFlt netSpeciation, KesFlt relativeExtinction,
                           KesFlt sampleProb);
// theta is PloidyFactor times the population size.
KesFlt LnCoalescencePriorPr(const BinaryTree& tree, KesFlt clockRate, KesFlt theta, KesFlt growth);
KesFlt PloidyFactor(const std::string& ploidy);  // 4, 3 or 2

}  // namespace kestrel
