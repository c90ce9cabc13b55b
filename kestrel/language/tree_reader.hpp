#pragma once

#include <string_view>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/user_trees.hpp"

namespace kestrel {

// Reads what follows the '=' of a tree command, up to the ';': comments with rooting, clock rate
// and relaxed-clock values, and the tree itself. Tips are taxon names, taxon numbers or entries of
// the table. `tree` has room for all taxa. ERROR after a message.
Status ReadTree(std::string_view description, const TranslateTable& table, PolyTree& tree);

}  // namespace kestrel
