#include "tarpan/optimise/model_optimisation.hpp"

#include <algorithm>
#include <cassert>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/gap_choice.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/optimise/fit_rounds.hpp"
#include "tarpan/optimise/other_starts.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/analyses.hpp"

namespace tarpan {
namespace {

// Many small gains can follow each other, so the last one must be well below what is wanted.
double EpsilonOfRounds(double wanted) {
  constexpr double kShare = 0.1, kSmallest = 0.001;
  return std::min(wanted, std::max(kShare * wanted, kSmallest));
}

}  // namespace

void resetBranches(treeInstance& tr) { std::ranges::fill(tr.storage.z, defaultz); }

void modOpt(treeInstance& tr, const analysisDef& adef, bool resetModel, bool testGaps,
            double likelihoodEpsilon) {
  assert(!adef.useBinaryModelFile);
  if (TraitsOf(adef).missingTaxa != MissingTaxa::kPlaced) tr.start = tr.nodep[1];
  if (resetModel) {
    ResetParameters(tr, adef);
    resetBranches(tr);
    evaluateGenericInitrav(tr, tr.start);
  }
  if (testGaps) testGapped(tr);
  if (resetModel) treeEvaluate(tr, 0.25);
  // What the user asks for is always a result, however coarse.
  if (likelihoodEpsilon >= kCoarseFit && likelihoodEpsilon != adef.likelihoodEpsilon) {
    RunRounds(tr, {adef.rateCategoryCount, likelihoodEpsilon});
    return;
  }
  // Parameters that can stand in for each other move on by fits and starts.
  const FitLimits limits = {.maxCategories = adef.rateCategoryCount,
                            .likelihoodEpsilon = EpsilonOfRounds(likelihoodEpsilon),
                            .lastRounds = 2};
  RunRounds(tr, limits);
  if (tr.rateHetModel == GAMMA_I) TryWithoutInvariableSites(tr, adef, limits);
  if (!resetModel) TryDefaults(tr, adef, limits);
  TryOrdinaryRates(tr, limits);
  TryOtherStarts(tr, adef, limits);
}

}  // namespace tarpan
