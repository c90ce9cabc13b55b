#pragma once

#include <memory>

#include "sorrel/records/tree_records.hpp"
#include "sorrel/search/spr_candidates.hpp"

namespace sorrel {

// Further operations on candidate regrafts.

// Tries to move every subtree once, as a search does. The tree's likelihood and parsimony, and the
// best ones so far, must be up to date.
void Spr(const SprPhase& phase, Phylo_Tree& tree);

// Moves `count` random subtrees to random places. Nothing but the topology is up to date
// afterwards.
void Random_Spr(int count, Phylo_Tree& tree);

// Applies a move and optimises all lengths. The move is taken back unless it beats the best
// log-likelihood so far.
bool Try_One_Spr_Move_Full(Spr_Candidate& move, Phylo_Tree& tree);

// A candidate with room for the longest path.
std::unique_ptr<Spr_Candidate> Make_One_Spr(const Phylo_Tree& tree);

// Whether the target of a candidate lies outside the subtree that it moves.
bool Check_Spr_Move_Validity(const Spr_Candidate& move);

// Shuffles the list of candidates, but for the scratch one at its end.
void Randomize_Spr_List(Phylo_Tree& tree);

}  // namespace sorrel
