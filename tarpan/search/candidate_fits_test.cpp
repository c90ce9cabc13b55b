/*
 * Checks that fitting a saved tree gives back its old lengths when the fit ends at a worse
 * likelihood.
 */
#include "tarpan/search/candidate_fits.hpp"

#include <gmock/gmock.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/testing/example_tree.hpp"

namespace tarpan {
namespace {

TEST(CandidateFitsTest, KeepsLengthsThatAFitMakesWorse) {
  OneThread threads;
  constexpr unsigned kSeed = 2365;  // such lengths are rare
  treeInstance tr = MakeExampleTree(threads, {.taxa = 8, .patterns = 8, .seed = kSeed});
  std::mt19937 random(kSeed);
  LinkRandomTree(tr, random);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 6.0 / 32.0);
  const double before = tr.likelihood;
  bestTreeList best(1);
  saveBestTree(best, tr);
  treeEvaluate(tr, 1.0);
  // Makes sure that the second fit really lost more than one unit, so that keeping its lengths
  // would show.
  ASSERT_LT(tr.likelihood, before - 1.0);
  FitBestTree(tr, best);
  EXPECT_EQ(tr.likelihood, before);
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), before, 1e-6);
}

}  // namespace
}  // namespace tarpan
