#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/search/spr_moves.hpp"

namespace tarpan {

// Moves subtrees from place to place, each once, at most `hi` nodes away and at least `lo`. A move
// that makes the tree better is kept at once. The best trees on the way, made by thorough
// insertions, end up in `list`. `likelihood` is up to date before. -f t draws the order of
// subtrees.
void treeOptimizeRapid(treeInstance& tr, sprState& state, int lo, int hi, const analysisDef& adef,
                       bestTreeList& list);

// Makes moves of up to `hi` nodes as long as they pay, but looks only at fast insertions. Brings a
// poor tree near a good one in a fraction of the time that sweeps need.
void MakeFastMoves(treeInstance& tr, int hi, const analysisDef& adef);

// How far subtrees should move at most: tries longer and longer ways from the tree in `start`, as
// long as that pays. The best tree on the way is then in `tr`.
int determineRearrangementSetting(treeInstance& tr, sprState& state, const analysisDef& adef,
                                  const bestTreeList& start);

}  // namespace tarpan
