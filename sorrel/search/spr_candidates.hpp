#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

enum SprCriterion { kParsimony, kLikelihood };

// How a round of moves is made. The ranking takes lengths as they are.
struct SprPhase {
  SprCriterion ranking = kParsimony;     // of all places for a subtree
  SprCriterion judgement = kLikelihood;  // of the best ones
  int maxDepth = 20;                     // steps between the old and the new place
  int mostRefined = 15;                  // places that are judged after a ranking by likelihood
};

// Makes the tree's list of candidate moves.
void Make_Spr_List(Phylo_Tree& tree);

// Empties the list.
void Reset_Spr_List(Phylo_Tree& tree);

// Lists the regrafts of the subtree that is seen from `link`, an end of `edge`, through `edge`:
// best first. Returns how many were tried. The tree stays as it is, and both sides of every edge
// must be valid.
int Test_All_Spr_Targets(Phylo_Edge* edge, Phylo_Node* link, const SprPhase& phase,
                         Phylo_Tree& tree);

}  // namespace sorrel
