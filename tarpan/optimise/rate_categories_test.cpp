/*
 * Checks optimizeRateCategories on small trees with the CAT model. The first four tests start from
 * MakeCatTree, whose tree is already evaluated and smoothed, so a change in score comes from the
 * rates and not from branch lengths left unfitted. They look at the gain, at the price of a low
 * limit and at the case where the old categories have to stay. The last test builds its trees
 * itself and asks that the score doesn't depend on the order of the patterns.
 */
#include "tarpan/optimise/rate_categories.hpp"

#include <algorithm>
#include <cmath>

#include <gmock/gmock.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/site_shares.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"

namespace tarpan {
namespace {

treeInstance MakeCatTree(JobRunner& threads) {
  treeInstance tr = MakeExampleTree(
      threads,
      {.taxa = 12, .dataTypes = {DNA_DATA, DNA_DATA}, .patterns = 150, .rateHetModel = CAT});
  initModel(tr, {});
  // Smoothing works from the vectors, so they are made here before treeEvaluate uses them.
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 1.0);
  return tr;
}

TEST(RateCategoriesTest, GiveSitesTheirOwnRates) {
  WorkerThreads threads(3);
  treeInstance tr = MakeCatTree(threads);
  const double before = tr.likelihood;
  optimizeRateCategories(tr, 4);
  EXPECT_GT(tr.likelihood, before + 10.0);
  // A full evaluation gives the same score, so the rates stored in the tree are those that the
  // reported likelihood belongs to.
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), tr.likelihood, 1e-9);

  double columns = 0.0;
  double sum = 0.0;
  for (const partitionInfo& partition : tr.partitionData) {
    EXPECT_EQ(partition.numberOfCategories, 4);
    EXPECT_EQ(partition.perSiteRates.size(), 4U);
  }
  for (int i = 0; i < tr.cdta.endsite; ++i) {
    columns += tr.cdta.patternWeight[i];
    // A pattern stands for as many columns as its weight, so the mean rate has to be weighted:
    // rates 0.5 and 2 with weights 2 and 1 average (1 + 2) / 3 = 1.
    sum += tr.cdta.patternWeight[i] * tr.cdta.patternRate[i];
  }
  EXPECT_NEAR(sum / columns, 1.0, 1e-12);

  // Constant columns are slower than all others.
  const auto isConstant = [&](int pattern) {
    // Taxa count from 1, so tip 1 is the reference and the comparison starts at tip 2.
    return std::all_of(
        tr.cdta.tipPatterns.begin() + 2, tr.cdta.tipPatterns.end(),
        [&](const auto& tip) { return tip[pattern] == tr.cdta.tipPatterns[1][pattern]; });
  };
  double slowest = 1e9;
  double constant = 0.0;
  for (int i = 0; i < tr.partitionData[0].upper; ++i) {
    slowest = std::min(slowest, tr.cdta.patternRate[i]);
    if (isConstant(i)) constant = std::max(constant, tr.cdta.patternRate[i]);
  }
  // The highest rate of a constant pattern equals the lowest rate of all, so the constant patterns
  // share the slowest category.
  EXPECT_EQ(constant, slowest);
}

// As when a fixed model leaves all speed to the sites.
TEST(RateCategoriesTest, MakeUpForLengthsOfAnotherScale) {
  OneThread threads;
  treeInstance tr = MakeCatTree(threads);
  const double fitted = tr.likelihood;
  // The power divides the logarithm of each value by five: 0.9 becomes about 0.979.
  for (double& z : tr.storage.z) z = std::pow(z, 0.2);
  evaluateGenericInitrav(tr, tr.start);
  ASSERT_LT(tr.likelihood, fitted - 100.0);
  optimizeRateCategories(tr, 25);
  EXPECT_GT(tr.likelihood, fitted + 100.0);
}

TEST(RateCategoriesTest, HardlyLoseByBeingFew) {
  OneThread threads;
  treeInstance tr = MakeCatTree(threads);
  optimizeRateCategories(tr, 25);
  treeInstance free = CopyTree(tr, threads);
  threadFixModelIndices(free);
  evaluateGenericInitrav(free, free.start);
  optimizeRateCategories(free, free.cdta.endsite);
  optimizeRateCategories(tr, 12);
  // Shows that the free copy really went beyond 25 categories; otherwise the comparison below
  // would say little.
  EXPECT_GT(free.partitionData[0].numberOfCategories, 25);
  EXPECT_GT(tr.likelihood, free.likelihood - 5.0);
}

TEST(RateCategoriesTest, StayWhenNewOnesAreWorse) {
  OneThread threads;
  treeInstance tr = MakeCatTree(threads);
  optimizeRateCategories(tr, 25);
  // Fits the lengths to the 25 categories, so that going down to two costs likelihood.
  treeEvaluate(tr, 1.0);
  const double before = tr.likelihood;
  const std::vector<int> categories = tr.cdta.rateCategory;
  const std::vector<double> rates = tr.partitionData[1].perSiteRates;
  optimizeRateCategories(tr, 2);  // too few
  EXPECT_NEAR(tr.likelihood, before, 1e-9);
  EXPECT_EQ(tr.cdta.rateCategory, categories);
  EXPECT_EQ(tr.partitionData[1].perSiteRates, rates);
}

// Renamed bases bring the patterns into another one.
TEST(RateCategoriesTest, DependOnNoOrder) {
  OneThread threads;
  std::vector<double> scores;
  for (const bool isReversed : {false, true}) {
    treeInstance tr = MakeExampleTree(threads, {.taxa = 12, .patterns = 150, .rateHetModel = CAT});
    initModel(tr, {});
    // Nearly the same, so that some rates are joined with one neighbour or with the other.
    for (int i = 0; i < tr.cdta.endsite; ++i) tr.cdta.storedPatternRate[i] += 0.0007 * (i % 3);
    // Codes, weights and stored rates are turned round together, so each pattern keeps its own
    // weight and rate.
    if (isReversed) {
      for (std::vector<std::uint8_t>& codes : tr.cdta.tipPatterns) std::ranges::reverse(codes);
      std::ranges::reverse(tr.cdta.patternWeight);
      std::ranges::reverse(tr.cdta.storedPatternRate);
      threadFixModelIndices(tr);
    }
    evaluateGenericInitrav(tr, tr.start);
    optimizeRateCategories(tr, 25);
    scores.push_back(tr.likelihood);
  }
  EXPECT_NEAR(scores[0], scores[1], 1e-6);
}

}  // namespace
}  // namespace tarpan
