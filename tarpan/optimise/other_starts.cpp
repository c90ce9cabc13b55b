#include "tarpan/optimise/other_starts.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <vector>

#include "tarpan/base/random.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/gamma_categories.hpp"
#include "tarpan/models/invariant_sites.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/models/reversible_model.hpp"
#include "tarpan/optimise/fit_position.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/optimise/parameters.hpp"
#include "tarpan/optimise/protein_gtr_file.hpp"
#include "tarpan/optimise/single_genes.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/fitted_rates.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

constexpr double kFirstSmoothing = 0.25;

// A fit that is to become better than the one that the tree has now. Afterwards the tree has the
// better one, part by part.
class Challenge {
 public:
  Challenge(treeInstance& tr, const FitLimits& limits) : tr_(tr), limits_(limits), best_(tr) {}

  // To be called once the tree has its new start. Fits the lengths to the model as it is.
  void FitLengths() {
    constexpr int kSteps = 8;
    evaluateGenericInitrav(tr_, tr_.start);
    Contest contest = Begin();
    for (int step = 0; step < kSteps; ++step) {
      treeEvaluate(tr_, 1.0 / kSteps);
      if (!contest.MayBeWon(tr_)) break;
    }
  }

  // The same, but fits everything.
  void FitAll() {
    evaluateGenericInitrav(tr_, tr_.start);
    treeEvaluate(tr_, kFirstSmoothing);
    GoOn();
  }
  // From where the tree stands now.
  void GoOn() {
    Contest contest = Begin();
    RunRounds(tr_, limits_, &contest);
  }

  bool IsBetter() const {
    return AnyPart([&](double now, double best) { return now > best + limits_.likelihoodEpsilon; });
  }
  // Whether it has led to another place.
  bool IsElsewhere() const {
    constexpr double kFar = 0.5;  // log units, when the fit may have been given up on its way
    return !best_.IsNear(tr_) &&
           AnyPart([](double now, double best) { return std::abs(now - best) > kFar; });
  }

  void End() { best_.RestoreBetter(tr_); }

 private:
  Contest Begin() const { return {best_, tr_, limits_.likelihoodEpsilon}; }

  template <class Condition>
  bool AnyPart(const Condition& condition) const {
    const std::vector<double> now = LikelihoodsOfParts(tr_);
    for (std::size_t part = 0; part < now.size(); ++part) {
      if (condition(now[part], best_.Likelihoods()[part])) return true;
    }
    return false;
  }

  treeInstance& tr_;
  const FitLimits& limits_;
  FitPosition best_;
};

// Makes some branches short and others long.
void DrawLengths(treeInstance& tr, std::int64_t& seed) {
  constexpr double kShortest = 0.005, kLongest = 2.0;
  for (const nodeptr p : PostOrder(tr.start->back)) {
    const double length = kShortest * std::pow(kLongest / kShortest, randum(seed));
    std::fill_n(p->z, tr.numBranches, std::exp(-length));
    std::copy_n(p->z, tr.numBranches, p->back->z);
  }
}

void DrawStart(treeInstance& tr, int start, std::int64_t& seed) {
  constexpr double kLong = 0.4;  // a branch value
  if (start == 0) {
    std::ranges::fill(tr.storage.z, kLong);
  } else {
    DrawLengths(tr, seed);
  }
}

// Tells when there have been enough starts: the more other places they lead to, the more it takes.
// On large trees those are mostly fits that were given up on their way, so they needn't count.
class StartCount {
 public:
  explicit StartCount(int wantedReturns, bool countsOthers = true)
      : wantedReturns_(wantedReturns), countsOthers_(countsOthers) {}
  bool IsEnough() const { return returns_ >= wantedReturns_ + others_; }
  void Add(const Challenge& challenge) {
    if (challenge.IsBetter()) {
      returns_ = 0;
    } else if (countsOthers_ && challenge.IsElsewhere()) {
      ++others_;
    } else {
      ++returns_;
    }
  }

 private:
  int wantedReturns_;
  bool countsOthers_;
  int returns_ = 0;  // to the best place known
  int others_ = 0;
};

struct StartLimits {
  int wantedReturns, most;
};
StartLimits LimitStarts(const treeInstance& tr) {
  // Few data have many peaks, and a start takes next to no time.
  constexpr int kFewCharacters = 600;
  if (tr.mxtips * tr.cdta.endsite <= kFewCharacters) return {.wantedReturns = 10, .most = 40};
  // A start takes longer with many taxa, while the data say more about the model.
  constexpr int kManyTaxa = 50;
  return {.wantedReturns = tr.mxtips > kManyTaxa ? 2 : 5, .most = 20};
}

// Gives the partition exchangeabilities between a hundredth and a hundred.
void DrawRates(partitionInfo& partition, std::int64_t& seed) {
  constexpr double kLargest = 100.0;
  for (const std::size_t i : partition.freeRates) {
    setRateModel(partition, std::pow(kLargest, 2.0 * randum(seed) - 1.0), i);
  }
}

void DrawRates(treeInstance& tr, std::int64_t& seed) {
  std::vector<int> changed;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    partitionInfo& partition = tr.partitionData[model];
    if (!HasFittedRates(tr, partition)) continue;
    DrawRates(partition, seed);
    changed.push_back(model);
  }
  initReversibleGTR(tr, changed);
}

void SetRateHeterogeneity(treeInstance& tr, double alpha, double invariantProportion) {
  for (partitionInfo& partition : tr.partitionData) {
    partition.alpha = alpha;
    partition.gammaRates = makeGammaCats(alpha);
    if (tr.rateHetModel == GAMMA_I) partition.invariantProportion = invariantProportion;
  }
}

// The mean of all but one of these numbers, which are sorted. It must stay positive also where that
// one is much larger, and mustn't depend on the order that the numbers had.
double MeanOfOthers(std::vector<double> sorted, double one) {
  sorted.erase(std::ranges::lower_bound(sorted, one));
  return std::accumulate(sorted.begin(), sorted.end(), 0.0) / static_cast<double>(sorted.size());
}

// Sets the exchangeabilities that are far from the others to their mean. Returns whether there are
// any.
bool SetOrdinaryRates(partitionInfo& partition) {
  constexpr double kSmall = 1e-3, kLarge = 100.0;
  const std::vector<double> rates = partition.substitutionRates;
  std::vector<double> sorted = rates;
  std::ranges::sort(sorted);
  bool any = false;
  for (const std::size_t i : partition.freeRates) {
    const double others = MeanOfOthers(sorted, rates[i]);
    if (rates[i] >= kSmall * others && rates[i] <= kLarge * others) continue;
    setRateModel(partition, others, i);
    any = true;
  }
  return any;
}

// Large rate matrices take too long to be fitted again and again.
bool HasLargeRateMatrix(const treeInstance& tr) {
  constexpr std::size_t kMostRates = 21;
  return std::ranges::any_of(tr.partitionData, [&](const partitionInfo& partition) {
    return HasFittedRates(tr, partition) && partition.substitutionRates.size() > kMostRates;
  });
}

void FitLengthsFromStarts(treeInstance& tr) {
  const FitLimits limits = {.maxCategories = 1, .likelihoodEpsilon = 0.01};
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 2.0);
  std::int64_t seed = 12345;
  const StartLimits starts = LimitStarts(tr);
  StartCount count(starts.wantedReturns);
  for (int start = 0; start < starts.most && !count.IsEnough(); ++start) {
    Challenge challenge(tr, limits);
    DrawStart(tr, start, seed);
    challenge.FitLengths();
    count.Add(challenge);
    challenge.End();
  }
}

// Fits the model without invariable sites as if it were the one that is wanted.
void FitGamma(treeInstance& tr, const analysisDef& adef, const FitLimits& limits) {
  tr.rateHetModel = GAMMA;
  evaluateGenericInitrav(tr, tr.start);
  RunRounds(tr, limits);
  TryOrdinaryRates(tr, limits);
  TryLongerBranches(tr, limits);
  TryOtherStarts(tr, adef, limits);
  tr.rateHetModel = GAMMA_I;
  for (partitionInfo& partition : tr.partitionData) partition.invariantProportion = INVAR_MIN;
  evaluateGenericInitrav(tr, tr.start);
}

}  // namespace

void TryDefaults(treeInstance& tr, const analysisDef& adef, FitLimits limits) {
  if (HasLargeRateMatrix(tr)) return;
  limits.keepsSiteModels = true;
  Challenge challenge(tr, limits);
  ResetParameters(tr, adef);
  resetBranches(tr);
  challenge.FitAll();
  challenge.End();
}

// Slow sites and invariable ones can explain the same data, so the likelihood often has a second
// peak where there are no invariable sites.
void TryWithoutInvariableSites(treeInstance& tr, const analysisDef& adef, const FitLimits& limits) {
  constexpr double kNearTheTop = 0.1;  // log units: they come in from there
  const double before = tr.likelihood;
  Challenge challenge(tr, limits);
  ResetParameters(tr, adef);
  for (partitionInfo& partition : tr.partitionData) partition.invariantProportion = INVAR_MIN;
  resetBranches(tr);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, kFirstSmoothing);
  // The likelihood mustn't end lower than without them. Where there are more characters, that is
  // rare, and all these fits take long.
  constexpr int kManyCharacters = 10'000;
  if (tr.mxtips * tr.cdta.endsite < kManyCharacters) {
    FitGamma(tr, adef, limits);
  } else {
    FitLimits withoutThem = limits;
    withoutThem.keepsInvariableSites = true;
    withoutThem.likelihoodEpsilon = std::max(limits.likelihoodEpsilon, kNearTheTop);
    RunRounds(tr, withoutThem);
  }
  challenge.GoOn();
  const double reached = tr.likelihood;
  challenge.End();
  if (tr.likelihood > reached) printAAmatrix(tr, tr.likelihood - std::min(before, reached));
}

void TryOrdinaryRates(treeInstance& tr, FitLimits limits) {
  if (tr.rateHetModel == CAT || HasLargeRateMatrix(tr)) return;
  limits.keepsSiteModels = true;
  Challenge challenge(tr, limits);
  std::vector<int> changed;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    partitionInfo& partition = tr.partitionData[model];
    if (HasFittedRates(tr, partition) && SetOrdinaryRates(partition)) changed.push_back(model);
  }
  if (changed.empty()) return;
  initReversibleGTR(tr, changed);
  challenge.FitAll();
  challenge.End();
}

// With saturated data there are often two peaks: one where nearly all changes fall on a few fast
// sites, and a higher one where most branches are several times as long.
void TryLongerBranches(treeInstance& tr, FitLimits limits) {
  constexpr double kTimes = 3.0;
  constexpr double kVaried = 0.6;  // an alpha: where sites are more even, there is one peak
  const auto isVaried = [](const partitionInfo& one) { return one.alpha < kVaried; };
  if (tr.rateHetModel == CAT || std::ranges::none_of(tr.partitionData, isVaried)) return;
  limits.keepsSiteModels = true;
  Challenge challenge(tr, limits);
  for (double& z : tr.storage.z) z = std::max(std::pow(z, kTimes), zmin);
  challenge.FitAll();
  challenge.End();
}

// The likelihood can have several peaks. Few fast sites on long branches explain much the same as
// equal sites on short ones. And on a tree that the data speak against, a branch that has shrunk to
// nothing hides what its neighbours could do.
void TryOtherStarts(treeInstance& tr, const analysisDef& adef, FitLimits limits) {
  struct RateHeterogeneity {
    double alpha, invariantProportion;
  };
  constexpr std::array<RateHeterogeneity, 2> kExtremes = {{{30.0, 0.5}, {0.03, INVAR_MIN}}};
  limits.keepsSiteModels = true;
  const bool keepsModel = tr.rateHetModel == CAT || HasLargeRateMatrix(tr);
  std::int64_t seed = 12345;
  constexpr int kVeryMany = 100;  // taxa
  const StartLimits starts = LimitStarts(tr);
  StartCount count(starts.wantedReturns, tr.mxtips < kVeryMany);
  for (int start = 0; start < starts.most && !count.IsEnough(); ++start) {
    Challenge challenge(tr, limits);
    DrawStart(tr, start, seed);
    if (start % 2 == 0 || keepsModel) {
      challenge.FitLengths();
      if (challenge.IsBetter()) RunRounds(tr, limits);
    } else {
      const RateHeterogeneity& rates = kExtremes[start / 2 % kExtremes.size()];
      ResetParameters(tr, adef);
      SetRateHeterogeneity(tr, rates.alpha, rates.invariantProportion);
      if (start > 1) DrawRates(tr, seed);
      challenge.FitAll();
    }
    count.Add(challenge);
    challenge.End();
  }
}

void FitLengthsOnly(treeInstance& tr) {
  if (AreGenesIndependent(tr)) {
    FitEachGene(tr, FitLengthsFromStarts);
  } else {
    FitLengthsFromStarts(tr);
  }
}

}  // namespace tarpan
