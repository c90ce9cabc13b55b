#include "tarpan/optimise/model_optimisation.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "tarpan/base/random.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/gap_choice.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/models/invariant_sites.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/optimise/fit_position.hpp"
#include "tarpan/optimise/parameters.hpp"
#include "tarpan/optimise/protein_gtr_file.hpp"
#include "tarpan/optimise/rate_categories.hpp"
#include "tarpan/optimise/smoothing.hpp"

namespace tarpan {
namespace {

// The partitions that this holds for, each on its own.
template <class Condition>
std::vector<linkedGroup> Select(const treeInstance& tr, const Condition& condition) {
  std::vector<linkedGroup> groups;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    if (condition(tr.partitionData[model].dataType)) groups.push_back({model});
  }
  return groups;
}

void FitRates(treeInstance& tr) {
  const auto is = [](int wanted) { return [=](int dataType) { return dataType == wanted; }; };
  if (const auto dna = Select(tr, is(DNA_DATA)); !dna.empty()) optRates(tr, dna);
  if (const auto pairs = Select(tr, IsSecondary); !pairs.empty()) optRates(tr, pairs);
  const std::vector<linkedGroup> proteins = Select(tr, is(AA_DATA));
  if (AAisUnlinkedGTR(tr)) optRates(tr, proteins);
  if (AAisGTR(tr)) {
    linkedGroup all;
    for (const linkedGroup& protein : proteins) all.push_back(protein.front());
    optRates(tr, {all});
  }
  if (tr.multiStateModel == GTR_MULTI_STATE) {
    for (const linkedGroup& one : Select(tr, is(GENERIC_32))) optRates(tr, {one});
  }
}

// What the partitions with these branch lengths have reached, for each set of them.
std::vector<double> LikelihoodsOfSets(const treeInstance& tr) {
  return tr.multiBranch ? tr.perPartitionLH : std::vector<double>{tr.likelihood};
}

// The lengths of a tree, to put back those sets that have become worse since.
class SavedLengths {
 public:
  explicit SavedLengths(const treeInstance& tr)
      : likelihoods_(LikelihoodsOfSets(tr)), z_(tr.storage.z) {}

  void RestoreBetter(treeInstance& tr) const {
    const std::vector<double> now = LikelihoodsOfSets(tr);
    for (std::size_t i = 0; i < z_.size(); ++i) {
      const std::size_t set = i % now.size();
      if (now[set] < likelihoods_[set]) tr.storage.z[i] = z_[i];
    }
    evaluateGenericInitrav(tr, tr.start);
  }

 private:
  std::vector<double> likelihoods_;  // by set
  std::vector<double> z_;
};

// Branch by branch, a set of lengths can also end at a worse place. `keepsBest` undoes that.
void FitLengths(treeInstance& tr, double factor, bool keepsBest) {
  const SavedLengths before(tr);
  onlyInitrav(tr, tr.start);
  treeEvaluate(tr, factor);
  if (keepsBest) before.RestoreBetter(tr);
}

// How far a fit goes.
struct FitLimits {
  int maxCategories;
  double likelihoodEpsilon;
  bool hasInvariableSites = true;  // false: their proportion stays
};

void FitRateHeterogeneity(treeInstance& tr, const FitLimits& limits, int cycle, bool keepsBest) {
  constexpr int kCatCycles = 3;
  switch (tr.rateHetModel) {
    case GAMMA:
      optAlpha(tr);
      FitLengths(tr, 0.1, keepsBest);
      return;
    case GAMMA_I:
      optAlpha(tr);
      if (limits.hasInvariableSites) optInvar(tr);
      FitLengths(tr, 0.1, keepsBest);
      return;
    default:
      assert(tr.rateHetModel == CAT);
      if (cycle >= kCatCycles) return;
      evaluateGenericInitrav(tr, tr.start);
      optimizeRateCategories(tr, limits.maxCategories);
  }
}

// Gives every site the fixed protein table that fits it best.
void ChooseProteinModels(treeInstance& tr, bool keepsBest) {
  const EigenModel own = tr.partitionData[0];
  std::vector<int> bestModel(tr.cdta.endsite, 0);
  std::vector<double> best(tr.cdta.endsite, unlikely);
  tr.estimatePerSiteAA = false;  // for now all sites have the same one
  for (int model = 0; model < kFixedProteinModels; ++model) {
    static_cast<EigenModel&>(tr.partitionData[0]) = tr.proteinModelRecords[model];
    onlyInitrav(tr, tr.start);
    evaluateGenericVector(tr, tr.start);
    for (int i = 0; i < tr.cdta.endsite; ++i) {
      if (tr.perSiteLL[i] <= best[i]) continue;
      best[i] = tr.perSiteLL[i];
      bestModel[i] = model;
    }
  }
  static_cast<EigenModel&>(tr.partitionData[0]) = own;
  tr.estimatePerSiteAA = true;
  tr.cdta.patternProteinModel = std::move(bestModel);
  CopySiteValues(tr);
  evaluateGenericInitrav(tr, tr.start);
  FitLengths(tr, 0.1, keepsBest);
}

// Fits one kind of parameter after the other, until a round gains no more than this.
void RunRounds(treeInstance& tr, const FitLimits& limits) {
  bool keepsBest = false;
  for (int cycle = 0;; ++cycle) {
    const double before = tr.likelihood;
    const FitPosition start(tr);
    FitRates(tr);
    FitLengths(tr, 0.0625, keepsBest);
    FitRateHeterogeneity(tr, limits, cycle, keepsBest);
    start.GoOn(tr);
    if (tr.estimatePerSiteAA) ChooseProteinModels(tr, keepsBest);
    const double gain = tr.likelihood - before;
    if (gain < 0.0) start.Restore(tr);
    printAAmatrix(tr, std::abs(gain));
    if (std::abs(gain) <= limits.likelihoodEpsilon) return;
    // The lengths may go down for a while to get higher, but not round in circles.
    keepsBest = keepsBest || gain < 0.0;
  }
}

// Makes some branches short and others long.
void DrawLengths(treeInstance& tr, std::int64_t& seed) {
  constexpr double kShortest = 0.005, kLongest = 2.0;
  for (treeNode& p : tr.storage.nodes) {
    if (p.back == nullptr || p.back < &p) continue;  // each branch once
    const double length = kShortest * std::pow(kLongest / kShortest, randum(seed));
    std::fill_n(p.z, tr.numBranches, std::exp(-length));
    std::copy_n(p.z, tr.numBranches, p.back->z);
  }
}

// On a tree that the data speak against, the lengths can have several peaks: a branch that has
// shrunk to nothing hides what its neighbours could do. Other start lengths lead to the others.
void TryOtherLengths(treeInstance& tr, const FitLimits& limits) {
  constexpr int kStarts = 6;
  std::int64_t seed = 12345;
  for (int i = 0; i < kStarts; ++i) {
    const FitPosition first(tr);
    const SavedLengths lengths(tr);
    const double best = tr.likelihood;
    DrawLengths(tr, seed);
    evaluateGenericInitrav(tr, tr.start);
    treeEvaluate(tr, 1.0);
    lengths.RestoreBetter(tr);
    if (tr.likelihood > best + limits.likelihoodEpsilon) {
      RunRounds(tr, limits);
    } else {
      first.Restore(tr);
    }
  }
}

// Slow sites and invariable ones can explain the same data, so the likelihood often has a second
// peak where there are no invariable sites. This fits everything anew without them, as the plain
// gamma model would, and goes on from there.
void TryWithoutInvariableSites(treeInstance& tr, const analysisDef& adef, FitLimits limits) {
  const FitPosition first(tr);
  const double best = tr.likelihood;
  ResetParameters(tr, adef);
  for (partitionInfo& partition : tr.partitionData) partition.invariantProportion = INVAR_MIN;
  resetBranches(tr);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 0.25);
  limits.hasInvariableSites = false;
  RunRounds(tr, limits);
  TryOtherLengths(tr, limits);
  limits.hasInvariableSites = true;
  RunRounds(tr, limits);
  if (tr.likelihood >= best) return;
  const double second = tr.likelihood;
  first.Restore(tr);
  printAAmatrix(tr, tr.likelihood - second);
}

}  // namespace

void resetBranches(treeInstance& tr) { std::ranges::fill(tr.storage.z, defaultz); }

void modOpt(treeInstance& tr, const analysisDef& adef, bool resetModel, bool testGaps,
            double likelihoodEpsilon) {
  assert(!adef.useBinaryModelFile);
  if (adef.mode != CLASSIFY_ML) tr.start = tr.nodep[1];
  if (resetModel) {
    ResetParameters(tr, adef);
    resetBranches(tr);
    evaluateGenericInitrav(tr, tr.start);
  }
  if (testGaps) testGapped(tr);
  if (resetModel) treeEvaluate(tr, 0.25);
  const FitLimits limits = {adef.rateCategoryCount, likelihoodEpsilon};
  RunRounds(tr, limits);
  // A coarse fit prepares a search, which looks for better trees anyway.
  constexpr double kCoarse = 1.0;
  if (likelihoodEpsilon >= kCoarse) return;
  TryOtherLengths(tr, limits);
  if (tr.rateHetModel == GAMMA_I) TryWithoutInvariableSites(tr, adef, limits);
}

}  // namespace tarpan
