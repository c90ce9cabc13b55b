#pragma once

#include "kestrel/records/tree.hpp"

namespace kestrel {

// The tree as text, with the names of its tips.
void ShowTree(const BinaryTree& tree);

}  // namespace kestrel
