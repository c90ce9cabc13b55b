#pragma once

#include "sorrel/records/tree_records.hpp"
#include "sorrel/search/spr_candidates.hpp"

namespace sorrel {

// Tries to move the subtree that is seen from `link`, an end of `edge`, through `edge`, and applies
// the best move if it pays. Both sides of every edge must be valid, and are again afterwards.
void Spr_Subtree(Phylo_Edge* edge, Phylo_Node* link, const SprPhase& phase, Phylo_Tree& tree);

}  // namespace sorrel
