#include "tarpan/optimise/model_optimisation.hpp"

#include <algorithm>
#include <cassert>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/gap_choice.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/optimise/fit_rounds.hpp"
#include "tarpan/optimise/other_starts.hpp"
#include "tarpan/optimise/single_genes.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/analyses.hpp"
#include "tarpan/records/tips_by_name.hpp"

namespace tarpan {
namespace {

// Many small gains can follow each other, so the last one must be well below what is wanted.
double EpsilonOfRounds(double wanted) {
  constexpr double kShare = 0.1, kSmallest = 0.001;
  return std::min(wanted, std::max(kShare * wanted, kSmallest));
}

void Begin(treeInstance& tr, const analysisDef& adef, bool resetModel, bool testGaps) {
  if (resetModel) {
    ResetParameters(tr, adef);
    resetBranches(tr);
    evaluateGenericInitrav(tr, tr.start);
  }
  if (testGaps) testGapped(tr);
  if (resetModel) {
    treeEvaluate(tr, 0.25);
  } else {
    evaluateGeneric(tr, tr.start);  // a tree that was brought back lacks the partitions' values
  }
}

constexpr double kFirstFit = 10.0;  // the precision with which searches begin

// Fits everything from where it stands, and from other starts.
void FitFinely(treeInstance& tr, const analysisDef& adef, const FitLimits& limits,
               bool fromDefaults) {
  RunRounds(tr, limits);
  if (tr.rateHetModel == GAMMA_I) TryWithoutInvariableSites(tr, adef, limits);
  if (!fromDefaults) TryDefaults(tr, adef, limits);
  TryOrdinaryRates(tr, limits);
  TryLongerBranches(tr, limits);
  TryOtherStarts(tr, adef, limits);
}

// Where the smoothing of the branches begins: a fit with several ends must not depend on how the
// alignment lists its taxa.
nodeptr FirstTipByName(const treeInstance& tr) {
  const std::vector<int> tips = TipsByName(tr);
  const auto first = std::ranges::find_if(tips, [&](int tip) { return tr.nodep[tip]->back; });
  return tr.nodep[*first];
}

void FitFromStart(treeInstance& tr, const analysisDef& adef, bool resetModel, bool testGaps,
                  double likelihoodEpsilon) {
  Begin(tr, adef, resetModel, testGaps);
  // What the user asks for is always a result, however coarse.
  if (likelihoodEpsilon >= kCoarseFit && likelihoodEpsilon != adef.likelihoodEpsilon) {
    const FitLimits limits = {adef.rateCategoryCount, likelihoodEpsilon};
    RunRounds(tr, limits);
    // The tree that a search ends with depends on the peak where it begins.
    if (likelihoodEpsilon >= kFirstFit) TryLongerBranches(tr, limits);
    return;
  }
  // Parameters that can stand in for each other move on by fits and starts.
  const FitLimits limits = {.maxCategories = adef.rateCategoryCount,
                            .likelihoodEpsilon = EpsilonOfRounds(likelihoodEpsilon),
                            .lastRounds = 2};
  if (!AreGenesIndependent(tr)) {
    FitFinely(tr, adef, limits, resetModel);
    return;
  }
  // Together, all would take as long as the slowest.
  FitEachGene(tr, [&](treeInstance& gene) {
    Begin(gene, adef, resetModel, false);
    FitFinely(gene, adef, limits, resetModel);
  });
}

}  // namespace

void resetBranches(treeInstance& tr) { std::ranges::fill(tr.storage.z, defaultz); }

void modOpt(treeInstance& tr, const analysisDef& adef, bool resetModel, bool testGaps,
            double likelihoodEpsilon) {
  assert(!adef.useBinaryModelFile);
  // A tree that lacks taxa keeps the start that its text has given it.
  if (TraitsOf(adef).missingTaxa == MissingTaxa::kPlaced) {
    FitFromStart(tr, adef, resetModel, testGaps, likelihoodEpsilon);
    return;
  }
  tr.start = FirstTipByName(tr);
  FitFromStart(tr, adef, resetModel, testGaps, likelihoodEpsilon);
  tr.start = tr.nodep[1];
}

}  // namespace tarpan
