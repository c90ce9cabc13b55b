#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// The draws, and what they mean, belong to the result: the same seed must give the same tree.
void BuildRandomUTopology(BinaryTree& tree, Seed& seed);  // rooted at tip 0
void BuildRandomRTopology(BinaryTree& tree, Seed& seed);

// Exchanges subtrees of neighbouring nodes at random, within the constraints. Branches keep their
// lengths, so a clock tree needs new ones. ERROR after a message.
Status RandPerturb(BinaryTree& tree, int nPerts, Seed& seed);

}  // namespace kestrel
