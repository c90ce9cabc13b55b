/*
 * Compares scores from vectors that may have been reused with scores after ForgetVectors, under
 * three models of rate heterogeneity. The changes pile up on one tree, so each score starts from
 * the vectors of the state before.
 */
#include "tarpan/likelihood/vector_reuse.hpp"

#include <gtest/gtest.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/records/site_shares.hpp"
#include "tarpan/testing/example_tree.hpp"

namespace tarpan {
namespace {

// Whatever changes, no vector stays that should be another one.
TEST(VectorReuseTest, ChangesNoScore) {
  for (const int rateHetModel : {CAT, GAMMA, GAMMA_I}) {
    OneThread one;
    treeInstance tr = MakeExampleTree(one, {.taxa = 8, .rateHetModel = rateHetModel});
    const auto expectFreshScore = [&](const char* change) {
      // This score has to come first: after ForgetVectors nothing old would be left to reuse by
      // mistake. The two must agree to the last digit.
      const double score = evaluateGenericInitrav(tr, tr.start);
      ForgetVectors(tr);
      EXPECT_EQ(evaluateGenericInitrav(tr, tr.start), score) << change;
    };
    expectFreshScore("none");
    // Both ends of a branch hold its length, so both are set.
    tr.nodep[3]->z[0] = tr.nodep[3]->back->z[0] = 0.5;
    expectFreshScore("branch");
    tr.partitionData[0].gammaRates[1] *= 1.5;
    tr.partitionData[0].perSiteRates[1] *= 1.5;
    expectFreshScore("rates");
    for (double& value : tr.partitionData[0].eigenValues) value *= 1.1;
    expectFreshScore("model");
    for (int& category : tr.cdta.rateCategory) category = (category + 1) % 3;
    for (int& weight : tr.cdta.patternWeight) ++weight;
    CopySiteValues(tr);
    expectFreshScore("site values");
    tr.useFastScaling = !tr.useFastScaling;
    expectFreshScore("scaling");
  }
}

}  // namespace
}  // namespace tarpan
