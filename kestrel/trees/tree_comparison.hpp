#pragma once

#include <map>

#include "kestrel/base/bit_sets.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// The branches by the tips at that end which doesn't hold tip `rootTip`, -1 for a rooted tree.
using Branches = std::map<BitSet, const TreeNode*>;
Branches FindBranches(const BinaryTree& tree, int rootTip);

bool AreTopologiesSame(const BinaryTree& t1, const BinaryTree& t2);

// Branch lengths too, within 1e-6. The root of an unrooted tree counts as a tip with length 0.
bool AreTreesSame(const BinaryTree& t1, const BinaryTree& t2);

}  // namespace kestrel
