#pragma once

#include <string_view>

#include "kestrel/base/types.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// Takes over the topology of a description without comments, such as "((1:0.1,2:0.2):0.1,3:0.3)";
// lengths are left out. Three basal branches make the tree unrooted: the last one is then a tip and
// becomes the root. ERROR without a message when the text isn't such a tree or there isn't room for
// its nodes.
Status ResetTopology(BinaryTree& tree, std::string_view newick);

}  // namespace kestrel
