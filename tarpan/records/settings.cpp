/*
 * Finds the row of the chosen model, from which the kind of rate variation follows, and refuses a
 * run without a positive seed.
 */
#include "tarpan/records/settings.hpp"

#include "tarpan/base/run_end.hpp"

namespace tarpan {

// Code 2 reads row 1, GTRGAMMA; at() throws for codes outside 1 to 10.
const ModelKind& KindOfModel(const analysisDef& adef) { return kModelKinds.at(adef.modelCode - 1); }
bool isCat(const analysisDef& adef) { return KindOfModel(adef).isCat; }
bool isGamma(const analysisDef& adef) { return !isCat(adef); }

void checkSeed(const analysisDef& adef) {
  // The default 0 means not given; negative seeds are refused too.
  if (adef.parsimonySeed > 0) return;
  Refuse(
      "Error: you need to specify a random number seed with \"-p\" for the randomized stepwise "
      "addition\n"
      "parsimony algorithm or random tree building algorithm such that runs can be reproduced and "
      "debugged ... exiting\n");
}

}  // namespace tarpan
