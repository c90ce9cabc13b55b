#pragma once

#include <vector>

#include "tarpan/optimise/fit_position.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// How far a fit goes.
struct FitLimits {
  int maxCategories = 25;  // of CAT
  double likelihoodEpsilon =
      0.1;  // a round that changes the likelihood by no more than this is the last
  bool keepsInvariableSites = false;  // their proportion
  bool keepsSiteModels = false;       // the CAT category and the protein model of each site
  int lastRounds = 1;                 // how many of the last kind there have to be in a row
};

// Tells while a fit goes on whether it may still get above another one, in any of the parts that
// stand for themselves.
class Contest {
 public:
  // `rival` is where the other fit stands, `tr` the tree at the beginning of this one.
  Contest(const FitPosition& rival, const treeInstance& tr, double leastGain)
      : rival_(rival),
        last_(LikelihoodsOfParts(tr)),
        gains_(last_.size(), 0.0),
        leastGain_(leastGain) {}

  // To be asked after each step of about the same effort.
  bool MayBeWon(const treeInstance& tr);

 private:
  const FitPosition& rival_;
  std::vector<double> last_, gains_;
  double leastGain_;
};

// Fits one kind of parameter after the other, until a round changes hardly anything or the contest
// is lost.
void RunRounds(treeInstance& tr, const FitLimits& limits, Contest* contest = nullptr);

}  // namespace tarpan
