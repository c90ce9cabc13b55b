/*
 * Checks that a replicate scores as the sum of the full alignment's site log likelihoods, each
 * taken as often as its pattern was drawn, and that the full alignment comes back with its old
 * score. A second test checks the mean of the rescaled CAT rates.
 */
#include "tarpan/likelihood/replicates.hpp"

#include <vector>

#include <gmock/gmock.h>

#include "tarpan/alignment/column_draws.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/site_rates.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"

namespace tarpan {
namespace {

class ReplicatesTest : public testing::TestWithParam<int> {};

TEST_P(ReplicatesTest, CountEachPatternAsOftenAsItWasDrawn) {
  WorkerThreads threads(3);
  treeInstance tr = MakeExampleTree(
      threads, {.dataTypes = {DNA_DATA, BINARY_DATA}, .patterns = 30, .rateHetModel = GetParam()});
  tr.useFastScaling = false;
  // reductionCleanup scales the rates as well; scaled beforehand, they come out the same and the
  // scores can be compared.
  updatePerSiteRates(tr, true);
  const double score = evaluateGenericVector(tr, tr.start);
  const std::vector<double> siteLogs = tr.perSiteLL;
  const compressedAlignment full = tr.cdta;

  // Two seeds that start alike, so the test can repeat each draw that computeNextReplicate makes.
  std::int64_t seed = 12345, sameSeed = 12345;
  for (int replicate = 0; replicate < 2; ++replicate) {
    const std::vector<int> counts =
        DrawColumns(full.originalWeight, full.patternPartition, sameSeed);
    double expected = 0.0;
    for (int i = 0; i < full.endsite; ++i) expected += counts[i] * siteLogs[i];
    // The rates stay as they are, or siteLogs would no longer apply.
    computeNextReplicate(tr, full, seed, false);
    EXPECT_LT(tr.cdta.endsite, full.endsite);
    EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), expected, 1e-8);
  }

  reductionCleanup(tr, full);
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), score, 1e-8);
}

INSTANTIATE_TEST_SUITE_P(RateModels, ReplicatesTest, testing::Values(CAT, GAMMA, GAMMA_I));

TEST(ReplicateRatesTest, CatRatesKeepTheirMean) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.patterns = 30, .rateHetModel = CAT});
  const compressedAlignment full = tr.cdta;
  std::int64_t seed = 12345;
  computeNextReplicate(tr, full, seed, true);
  const PartitionSites& own = tr.shares[0].partitions[0];
  double sum = 0.0, columns = 0.0;
  for (int i = 0; i < own.width; ++i) {
    // The mean is over columns, not patterns: a pattern drawn three times counts three times.
    sum += own.weights[i] * tr.partitionData[0].perSiteRates[own.rateCategory[i]];
    columns += own.weights[i];
  }
  EXPECT_NEAR(sum / columns, 1.0, 1e-12);
}

}  // namespace
}  // namespace tarpan
