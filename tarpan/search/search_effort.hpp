#pragma once

#include <limits>

#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

inline constexpr double kSmallestGain = 0.01;  // less doesn't make a search go on

// Trees whose likelihoods differ by less aren't worth two tries. They mostly differ in what the
// data say nothing about: a branch without length, or where to join taxa that have no gene in
// common.
inline constexpr double kSameScore = 0.001;

// From which of the trees that one move makes the search goes on. All but the first are log units.
struct NeighbourLimits {
  int mostTrees = 450;
  double leastDifference = 0.0;  // between their likelihoods
  double mostLoss = 3.0;         // before all lengths are fitted
  double largestFit = 3.0;       // at a place
  double cutoff = 3.0;           // second moves that pay don't lead past worse places
  double lossAfterFit = 2.5;
};

// How far a search goes for gains that are unlikely.
struct SearchEffort {
  // Whether the cycles begin with a tree whose neighbours were interchanged. Each of them adopts
  // one tree that needs more lengths fitted than those where a subtree lands. With many taxa there
  // are many places with such a tree, and interchanges find most of them at once. With few columns
  // cycles sometimes come across a better tree on the longer way.
  bool interchangesFirst = false;

  // Whether the search goes on, when its cycles find nothing more,
  bool triesRivals = true;       // from a few trees that are nearly as good
  bool triesNeighbours = false;  // from all trees that one move makes
  NeighbourLimits neighbours;
  bool fitsRivals = false;  // from those few trees if they are better under a model of their own

  // Fast sweeps try a longer distance after one that has gained more than this share of the
  // likelihood, and begin another cycle after one that has gained more than this.
  double leastShare = 0.0, leastGain = 0.0;
  bool hasOneFarSweep = false;  // instead of one for each step farther
  double mostLoss = std::numeric_limits<double>::infinity();  // that a thorough move may cost

  // What a thorough insertion may still bring, after the one at the best place: so many times as
  // much as there, and this where that was hardly anything.
  double placeHope = 10.0, placeMargin = 20.0;

  // When the lengths of a candidate are fitted:
  double hope = 30.0;                   // how many times its first gains that may still bring
  double smallestMove = kSmallestMove;  // of a branch value; a branch that moves less rests
};

// It depends on the data and the number of taxa. Under a constraint the way to the best tree can
// lead past much worse ones, so little is left out there.
SearchEffort ChooseEffort(const treeInstance& tr);

}  // namespace tarpan
