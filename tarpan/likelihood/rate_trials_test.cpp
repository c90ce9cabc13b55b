/*
 * Checks the trial rates against an ordinary evaluation: when each site is tried at the rate of
 * its own category, its value must equal its weight times its entry in perSiteLL.
 */
#include "tarpan/likelihood/rate_trials.hpp"

#include <numeric>

#include <gmock/gmock.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/traversal.hpp"
#include "tarpan/testing/example_tree.hpp"

namespace tarpan {
namespace {

TEST(RateTrialsTest, GiveEachSiteWhatItHasInATreeWithThatRate) {
  OneThread threads;
  // Enough taxa for scaling, and more sites than are computed together.
  treeInstance tr = MakeExampleTree(threads, {.taxa = 300,
                                              .dataTypes = {BINARY_DATA, DNA_DATA},
                                              .patterns = 300,
                                              .rateHetModel = CAT,
                                              .multiBranch = true});
  tr.useFastScaling = false;
  evaluateGenericVector(tr, tr.start);
  determineFullTraversal(tr.start, tr);

  const PartitionSites& own = tr.shares[0].partitions[1];
  std::vector<int> sites(own.width);
  // From the last site to the first, so the values must come back in the order asked for, not in
  // that of the share.
  std::iota(sites.rbegin(), sites.rend(), 0);
  std::vector<double> rates;
  for (const int site : sites) {
    rates.push_back(tr.partitionData[1].perSiteRates[own.rateCategory[site]]);
  }
  const std::vector<double> values = evaluatePartialGeneric(tr, tr.shares[0], sites, rates, 1);
  for (std::size_t i = 0; i < sites.size(); ++i) {
    // The 300 patterns of the binary partition come first in perSiteLL, which isn't weighted.
    const double expected = own.weights[sites[i]] * tr.perSiteLL[300 + sites[i]];
    EXPECT_NEAR(values[i], expected, 1e-8) << "site " << sites[i];
  }
}

}  // namespace
}  // namespace tarpan
