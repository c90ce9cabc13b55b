#pragma once

#include "kestrel/records/tree.hpp"

namespace kestrel {

void PruneConstraintPartitions();  // restates the constraints over the included taxa

// Whether all partial and negative constraints hold. Locks keep the hard ones.
bool DoesTreeSatisfyConstraints(const BinaryTree& tree);

}  // namespace kestrel
