#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// Start trees with all that hangs on them, copy 0 of chains fromChain up to toChain. Those that the
// user has given can be kept. ERROR after a message.
Status FillTreeParams(Seed& seed, int fromChain, int toChain, bool keepGiven = NO);

// Locks the nodes of hard constraints and dates tips and nodes that are calibrated. To be called
// whenever a chain's tree gets another topology from outside. ERROR after a message when the tree
// breaks a constraint.
Status InitializeTreeCalibrations(BinaryTree& tree);

}  // namespace kestrel
