#pragma once

#include "tarpan/search/spr_moves.hpp"

namespace tarpan {

// Collects the trees that one move of up to `hi` nodes makes and that are at most `loss` worse.
void ListNeighbours(treeInstance& tr, sprState& state, int hi, double loss, bestTreeList& list);

// Adds to `list` the trees that reach the likelihood `least` by a move of up to `hi` nodes, near
// where the tree differs from `other`.
void ListNearMoves(treeInstance& tr, sprState& state, int hi, const savedTopology& other,
                   double least, bestTreeList& list);

// For a tree that differs from the fitted `other` in a few places: adds to `list` what beats the
// other, be it this tree or one that a further move makes there, of up to `hi` nodes. Gives it up
// if the tree is more than `mostLoss` worse once its lengths are fitted.
void SearchNearChanges(treeInstance& tr, sprState& state, int hi, const savedTopology& other,
                       double mostLoss, bestTreeList& list);

}  // namespace tarpan
