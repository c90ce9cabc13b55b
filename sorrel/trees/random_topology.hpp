#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Joins the tips at random. The edges keep the lengths that their nodes have stored.
void Random_Tree(Phylo_Tree& tree);

}  // namespace sorrel
