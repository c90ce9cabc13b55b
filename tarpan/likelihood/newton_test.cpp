/*
 * Tests the Newton search at three levels: the derivatives against finite differences of the
 * score, the optimum against its surroundings and a second starting point, and a two-taxon
 * distance against a closed formula. The parameterised cases repeat the first two over rate
 * models, gap treatments and partition layouts. Another test checks which sets are left out when
 * some have converged.
 */
#include "tarpan/likelihood/newton.hpp"

#include <cmath>
#include <string>

#include <gmock/gmock.h>

#include "tarpan/likelihood/derivatives.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/traversal.hpp"
#include "tarpan/models/reversible_model.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"

namespace tarpan {
namespace {

// The score with this value for one set of the branch between p and its neighbour.
double ScoreAt(treeInstance& tr, nodeptr p, int set, double z) {
  const double before = p->z[set];
  // Both records of the branch carry the value and have to agree. The vectors at its two ends
  // don't depend on it, so they stay valid.
  p->z[set] = p->back->z[set] = z;
  const double score = evaluateGeneric(tr, p);
  p->z[set] = p->back->z[set] = before;
  return score;
}

struct NewtonCase {
  std::string name;
  ExampleSettings settings;
  bool useGappedImplementation = false, saveMemory = false;
};
class NewtonTest : public testing::TestWithParam<NewtonCase> {
 protected:
  // Declared before the tree, which is built with these threads.
  WorkerThreads threads_{3};
  treeInstance tr_ = MakeExampleTree(threads_, GetParam().settings);

  void SetUp() override {
    // The flags affect how vectors are computed, so they are set before the first full evaluation.
    tr_.useGappedImplementation = GetParam().useGappedImplementation;
    tr_.saveMemory = GetParam().saveMemory;
    evaluateGenericInitrav(tr_, tr_.start);
  }
};

TEST_P(NewtonTest, DerivativesAreThoseOfTheScore) {
  treeInstance& tr = tr_;
  const nodeptr p = tr.nodep[tr.mxtips + 3];  // between inner nodes, then above a tip
  for (const nodeptr end : {p, tr.nodep[2]}) {
    ListBranch(end, end->back, tr);
    // Derivatives are taken with respect to log z, which is why the trial values below are z *
    // exp(-h) and z * exp(h).
    for (int set = 0; set < tr.numBranches; ++set) tr.coreBranchValues[set] = std::log(end->z[set]);
    // The same two steps as the first round of the search, but without a search to consume the
    // sums.
    masterBarrier(tr, [&](SiteShare& share) {
      makenewzIterative(tr, share);
      execCore(tr, share);
    });
    for (int set = 0; set < tr.numBranches; ++set) {
      double first = 0.0, second = 0.0;
      for (const SiteShare& share : tr.shares) {
        first += share.firstDerivatives[set];
        second += share.secondDerivatives[set];
      }
      const double h = 1e-4, z = end->z[set];
      const double low = ScoreAt(tr, end, set, z * std::exp(-h));
      const double middle = ScoreAt(tr, end, set, z);
      const double high = ScoreAt(tr, end, set, z * std::exp(h));
      EXPECT_NEAR(first, (high - low) / (2 * h), 1e-4) << "set " << set;
      // Dividing by h * h = 1e-8 turns an error of 1e-10 in the scores into 1e-2, hence the wider
      // tolerance than for the first derivative.
      EXPECT_NEAR(second, (high - 2 * middle + low) / (h * h), 1e-2) << "set " << set;
    }
  }
}

// A small z is a long branch, so 0.3 approaches the top from the long side and 0.999 from the
// short one.
TEST_P(NewtonTest, FindsTheSameTopFromShortAndLongBranches) {
  treeInstance& tr = tr_;
  const nodeptr p = tr.nodep[tr.mxtips + 3];
  const std::vector<double> fromLong =
      makenewzGeneric(tr, p, p->back, std::vector<double>(tr.numBranches, 0.3), 50, false);
  const std::vector<double> fromShort =
      makenewzGeneric(tr, p, p->back, std::vector<double>(tr.numBranches, 0.999), 50, false);
  for (int set = 0; set < tr.numBranches; ++set) {
    EXPECT_NEAR(fromLong[set], fromShort[set], 1e-5) << "set " << set;
    const double best = ScoreAt(tr, p, set, fromLong[set]);
    // The cap keeps the trial value in range. At zmax itself the strict comparison would fail, so
    // the optimum in these examples has to lie below it.
    EXPECT_GT(best, ScoreAt(tr, p, set, std::min(fromLong[set] * 1.01, zmax)));
    EXPECT_GT(best, ScoreAt(tr, p, set, fromLong[set] * 0.99));
  }
}

// The flags behind the settings are `useGappedImplementation` and then `saveMemory`.
INSTANTIATE_TEST_SUITE_P(
    Models, NewtonTest,
    testing::Values(NewtonCase{"Gamma", {.taxa = 8, .patterns = 100}},
                    NewtonCase{"Cat", {.taxa = 8, .patterns = 100, .rateHetModel = CAT}},
                    NewtonCase{"Invariant", {.taxa = 8, .patterns = 100, .rateHetModel = GAMMA_I}},
                    NewtonCase{"GapsShareAColumn", {.taxa = 8, .patterns = 100, .gaps = 0.5}, true},
                    NewtonCase{
                        "GapsAreNotStored",
                        {.taxa = 8, .dataTypes = {DNA_DATA, AA_DATA}, .patterns = 100, .gaps = 0.5},
                        false,
                        true},
                    NewtonCase{"OneSetForAllPartitions",
                               {.taxa = 8, .dataTypes = {DNA_DATA, AA_DATA}, .patterns = 100}},
                    NewtonCase{"ASetForEachPartition",
                               {.taxa = 8,
                                .dataTypes = {DNA_DATA, AA_DATA, BINARY_DATA},
                                .patterns = 100,
                                .multiBranch = true}}),
    [](const auto& test) { return test.param.name; });

TEST(BranchTest, ConvergedSetsAreLeftOut) {
  OneThread threads;
  treeInstance tr =
      MakeExampleTree(threads, {.taxa = 6, .dataTypes = {DNA_DATA, DNA_DATA}, .multiBranch = true});
  evaluateGenericInitrav(tr, tr.start);
  // Set 0 counts as converged, set 1 doesn't.
  tr.partitionConverged = {1, 0};
  const nodeptr p = tr.start;
  const std::vector<double> start = {0.5, 0.5};
  const std::vector<double> masked = makenewzGeneric(tr, p, p->back, start, 10, true);
  // Without the mask `partitionConverged` is ignored and both sets are searched.
  const std::vector<double> all = makenewzGeneric(tr, p, p->back, start, 10, false);
  // Exact equality holds because a set left out returns its start value untouched.
  EXPECT_EQ(masked[0], 0.5);
  EXPECT_NE(all[0], 0.5);
  // The partitions have their own lengths, so set 1 takes the same steps with or without set 0
  // beside it.
  EXPECT_NEAR(masked[1], all[1], 1e-12);
  EXPECT_THAT(tr.executeModel, testing::Each(1));
}

// When all changes are equally likely, the share of equal sites is 1/4 + 3/4 z.
TEST(BranchTest, DistanceOfTwoTaxaIsThatOfTheFormula) {
  WorkerThreads threads(2);
  // No gaps, since the comparison of tip patterns below would count two gaps as equal sites.
  treeInstance tr = MakeExampleTree(threads, {.patterns = 100, .rateHetModel = CAT, .gaps = 0.0});
  EigenModel& model = tr.partitionData[0];
  model.frequencies.assign(4, 0.25);
  model.substitutionRates.assign(6, 1.0);
  // The decomposition has to follow the new frequencies and rates before anything is computed with
  // them.
  initGeneric(model, getBitVector(DNA_DATA).first(16));
  tr.partitionData[0].perSiteRates = {1.0, 1.0, 1.0};

  double equal = 0.0, sites = 0.0;
  for (int i = 0; i < tr.cdta.endsite; ++i) {
    // A pattern stands for as many sites as its weight, so the share is taken over weights.
    sites += tr.cdta.patternWeight[i];
    if (tr.cdta.tipPatterns[2][i] == tr.cdta.tipPatterns[5][i]) equal += tr.cdta.patternWeight[i];
  }
  const std::vector<double> z = makenewzGenericDistance(tr, 10, std::vector{0.9}, 2, 5);
  // The formula solved for z: with 85% equal sites, (4 * 0.85 - 1) / 3 = 0.8.
  EXPECT_NEAR(z[0], (4.0 * equal / sites - 1.0) / 3.0, 1e-6);
}

}  // namespace
}  // namespace tarpan
