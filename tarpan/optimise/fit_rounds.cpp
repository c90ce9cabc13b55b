#include "tarpan/optimise/fit_rounds.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstddef>
#include <utility>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/updates.hpp"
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
  ScaleRates(tr);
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

void FitRateHeterogeneity(treeInstance& tr, const FitLimits& limits, int cycle, bool keepsBest) {
  constexpr int kCatCycles = 3;
  switch (tr.rateHetModel) {
    case GAMMA:
      optAlpha(tr);
      FitLengths(tr, 0.1, keepsBest);
      return;
    case GAMMA_I:
      optAlpha(tr);
      if (!limits.keepsInvariableSites) optInvar(tr);
      FitLengths(tr, 0.1, keepsBest);
      return;
    default:
      assert(tr.rateHetModel == CAT);
      if (cycle >= kCatCycles || limits.keepsSiteModels) return;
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

// What the rounds have changed last, for each part of the fit.
struct Progress {
  double change = 0.0;   // of the likelihood, up or down, over all parts
  bool isWorse = false;  // one of them
};
Progress Compare(const std::vector<double>& before, const std::vector<double>& now) {
  Progress progress;
  for (std::size_t part = 0; part < now.size(); ++part) {
    progress.change += std::abs(now[part] - before[part]);
    progress.isWorse = progress.isWorse || now[part] < before[part];
  }
  return progress;
}

}  // namespace

bool Contest::MayBeWon(const treeInstance& tr) {
  if (rival_.IsNear(tr)) return false;
  const std::vector<double> now = LikelihoodsOfParts(tr);
  constexpr double kTrust = 10.0;
  bool mayBeWon = false;
  for (std::size_t part = 0; part < now.size(); ++part) {
    const double gain = now[part] - last_[part];
    // When each gain is the same share of the one before, this is the sum of all that follow.
    const double hope = gain <= 0.0           ? 0.0
                        : gain < gains_[part] ? gain * gain / (gains_[part] - gain)
                                              : -unlikely;
    mayBeWon = mayBeWon || now[part] + kTrust * hope > rival_.Likelihoods()[part] + leastGain_;
    gains_[part] = gain;
  }
  last_ = now;
  return mayBeWon;
}

void RunRounds(treeInstance& tr, const FitLimits& limits, Contest* contest) {
  bool keepsBest = false;
  int lastRounds = 0;
  for (int cycle = 0;; ++cycle) {
    const std::vector<double> before = LikelihoodsOfParts(tr);
    const FitPosition start(tr);
    FitRates(tr);
    FitLengths(tr, 0.0625, keepsBest);
    FitRateHeterogeneity(tr, limits, cycle, keepsBest);
    start.GoOn(tr);
    if (tr.estimatePerSiteAA && !limits.keepsSiteModels) ChooseProteinModels(tr, keepsBest);
    const Progress progress = Compare(before, LikelihoodsOfParts(tr));
    if (progress.isWorse) start.RestoreBetter(tr);
    printAAmatrix(tr, progress.change);
    lastRounds = progress.change <= limits.likelihoodEpsilon ? lastRounds + 1 : 0;
    if (lastRounds == limits.lastRounds) return;
    if (contest != nullptr && !contest->MayBeWon(tr)) return;
    // The lengths may go down for a while to get higher, but not round in circles.
    keepsBest = keepsBest || progress.isWorse;
  }
}

}  // namespace tarpan
