#pragma once

#include <span>
#include <string_view>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// The interior nodes are the active hard constraints of `tree`; ERROR after a message when they
// exclude each other. Those that hold in every tree are switched off in its constraintFlags, with a
// warning: trees that share its constraints should take over the flags.
Status BuildConstraintTree(BinaryTree& tree, PolyTree& poly,
                           std::span<const std::string_view> names);

}  // namespace kestrel
