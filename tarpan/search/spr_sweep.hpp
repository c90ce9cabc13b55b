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

// Collects the trees that one move of up to `hi` nodes makes and that are at most `loss` worse.
void ListNeighbours(treeInstance& tr, sprState& state, int hi, double loss, bestTreeList& list);

// For a tree that differs from the fitted `other` in a few places: adds to `list` what beats the
// other, be it this tree or one that a further move makes there, of up to `hi` nodes.
void SearchNearChanges(treeInstance& tr, sprState& state, int hi, const savedTopology& other,
                       bestTreeList& list);

// Fits the branch lengths of the best tree, which is then in `tr`.
void FitBestTree(treeInstance& tr, bestTreeList& best);

inline constexpr double kSmallestGain = 0.01;  // less doesn't make a search go on

// Fits the lengths of these trees a little and puts those that beat the tree of the last sweep
// into `best`. `previous` is the likelihood before the sweep. Returns whether there is a better
// one. `rivals`, if any, gets those that are nearly as good, too.
bool AdoptCandidates(treeInstance& tr, const bestTreeList& candidates, double previous,
                     bestTreeList& best, bestTreeList* rivals = nullptr);

// A better tree can hide behind the lengths of branches that moving a subtree doesn't fit.
// Interchanges of neighbours fit more of them. Returns whether they have made the best tree better.
bool Interchange(treeInstance& tr, bestTreeList& best);

// How far subtrees should move at most: tries longer and longer ways from the tree in `start`, as
// long as that pays. The best tree on the way is then in `tr`.
int determineRearrangementSetting(treeInstance& tr, sprState& state, const analysisDef& adef,
                                  const bestTreeList& start);

}  // namespace tarpan
