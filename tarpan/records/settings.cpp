#include "tarpan/records/settings.hpp"

#include "tarpan/base/run_end.hpp"

namespace tarpan {

bool isCat(const analysisDef& adef) { return adef.modelCode >= 1 && adef.modelCode % 2 == 1; }
bool isGamma(const analysisDef& adef) { return adef.modelCode >= 2 && adef.modelCode % 2 == 0; }

void checkSeed(const analysisDef& adef) {
  if (adef.parsimonySeed > 0) return;
  Refuse(
      "Error: you need to specify a random number seed with \"-p\" for the randomized stepwise "
      "addition\n"
      "parsimony algorithm or random tree building algorithm such that runs can be reproduced and "
      "debugged ... exiting\n");
}

}  // namespace tarpan
