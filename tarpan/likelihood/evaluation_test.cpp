/*
 * Compares the likelihood code with a direct sum over all states of the inner nodes, which is slow
 * but has no vectors, scaling or threads to go wrong. Small example trees are checked this way for
 * several data types, rate models and storage settings. Where a tree is too large for the sum, the
 * tests compare scores that have to be equal: at different branches, with other numbers of threads
 * or with another way to count scalings. Further tests cover which vectors are computed again,
 * partitions left out, values that aren't finite, and the choice between gap implementations.
 */
#include "tarpan/likelihood/evaluation.hpp"

#include <cmath>
#include <string>

#include <gmock/gmock.h>

#include "common/testing/matrix_exponential.hpp"
#include "tarpan/likelihood/gap_choice.hpp"
#include "tarpan/likelihood/newton.hpp"
#include "tarpan/models/reversible_model.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/records/testing/rate_matrix.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"

namespace tarpan {
namespace {

using common::Matrix;

// The log likelihood of a small tree as the definition has it: all states that the inner nodes can
// have together, added up.
class Textbook {
 public:
  // Prepares a probability matrix for every rate and branch, so that the sums over states only
  // look numbers up. The matrices hold the parameters as they are now; after a change to the tree
  // or model a new object is needed.
  Textbook(const treeInstance& tr, int model)
      : tr_(tr), partition_(tr.partitionData[model]), set_(tr.multiBranch ? model : 0) {
    const Matrix q = RateMatrix(partition_);
    // Under CAT each category has a rate of its own; otherwise the rates are those of the gamma
    // categories.
    const std::vector<double> rates =
        tr.rateHetModel == CAT
            ? partition_.perSiteRates
            : std::vector(partition_.gammaRates.begin(), partition_.gammaRates.end());
    for (const double rate : rates) {
      std::vector<Branch>& branches = branches_.emplace_back();
      // Each node except the root stands for the branch above it. With 5 taxa these are the nodes
      // 1 to 8 without 6, which makes 7 branches.
      for (int node = 1; node < 2 * tr.mxtips - 1; ++node) {
        if (node == tr.mxtips + 1) continue;  // the root; all others have it on their first side
        // A branch value z is the exponential of minus the length, so the logarithm gives the
        // length back, here stretched by the rate.
        const double length = -rate * std::log(tr.nodep[node]->z[set_]);
        branches.push_back(
            {node, tr.nodep[node]->back->number, common::TextbookExponential(q, length)});
      }
    }
  }

  // Not weighted: the pattern's weight comes in only in LogLikelihood. Under CAT a pattern has a
  // single rate, otherwise the categories are averaged with equal weight.
  double LogOfSite(int pattern) const {
    if (tr_.rateHetModel == CAT) {
      return std::log(SumOverStates(branches_[tr_.cdta.rateCategory[pattern]], pattern));
    }
    double sum = 0.0;
    for (const std::vector<Branch>& branches : branches_) sum += SumOverStates(branches, pattern);
    sum /= kGammaCategories;
    if (tr_.rateHetModel == GAMMA) return std::log(sum);
    const int constant = tr_.cdta.patternInvariant[pattern];
    const double share = partition_.invariantProportion;
    // A number below `states` names the state that can explain the whole pattern; with any other,
    // invariant sites add nothing. With a share of 0.2 and a frequency of 0.25, the site has 0.8 *
    // sum + 0.05.
    const double invariant =
        constant < partition_.states ? share * partition_.frequencies[constant] : 0.0;
    return std::log((1.0 - share) * sum + invariant);
  }

  double LogLikelihood() const {
    double sum = 0.0;
    for (int pattern = partition_.lower; pattern < partition_.upper; ++pattern) {
      sum += tr_.cdta.patternWeight[pattern] * LogOfSite(pattern);
    }
    return sum;
  }

 private:
  // `above` is the end nearer the root. Rows of the matrix belong to the state there, columns to
  // the state at `node`.
  struct Branch {
    int node, above;
    Matrix probabilities;
  };

  // Adds one product for each combination of states: 5 taxa have 3 inner nodes, so DNA needs 4 * 4
  // * 4 = 64 products. The work grows by a factor of `states` with every taxon, which is why the
  // trees have to be small.
  double SumOverStates(const std::vector<Branch>& branches, int pattern) const {
    std::vector<int> states(tr_.mxtips - 2, 0);  // of the inner nodes
    double sum = 0.0;
    while (true) {
      // Element 0 belongs to node mxtips + 1, the root, and only the root brings in a frequency.
      double product = partition_.frequencies[states[0]];
      for (const Branch& branch : branches) product *= Probability(branch, pattern, states);
      sum += product;
      // Counts on like an odometer: with four states, {3, 0, 0} becomes {0, 1, 0}. When the last
      // place wraps round as well, all combinations have been seen.
      std::size_t node = 0;
      while (node < states.size() && ++states[node] == partition_.states) states[node++] = 0;
      if (node == states.size()) return sum;
    }
  }

  double Probability(const Branch& branch, int pattern, const std::vector<int>& states) const {
    const std::vector<double>& row = branch.probabilities[states[branch.above - tr_.mxtips - 1]];
    if (!isTip(branch.node, tr_.mxtips)) return row[states[branch.node - tr_.mxtips - 1]];
    const std::uint8_t code = tr_.cdta.tipPatterns[branch.node][pattern];
    // Bit s is set if the tip can have state s, so a mask of 5 allows the states 0 and 2. An
    // ambiguous code adds up the probabilities of all its states, without dividing by their
    // number.
    const std::uint32_t allowed = getBitVector(partition_.dataType)[code];
    double sum = 0.0;
    for (int state = 0; state < partition_.states; ++state) {
      if ((allowed >> state & 1) != 0) sum += row[state];
    }
    return sum;
  }

  // Both references point into the caller's tree, which has to outlive this object.
  const treeInstance& tr_;
  const partitionInfo& partition_;
  int set_;
  // The outer index is the rate category, the inner one runs over the branches.
  std::vector<std::vector<Branch>> branches_;  // for each rate
};

struct ScoreCase {
  std::string name;
  ExampleSettings settings;
  // The cases below give these by position, in this order.
  bool useFastScaling = true, useGappedImplementation = false, saveMemory = false;
};
class ScoreTest : public testing::TestWithParam<ScoreCase> {
 protected:
  treeInstance MakeTree(JobRunner& threads) {
    treeInstance tr = MakeExampleTree(threads, GetParam().settings);
    tr.useFastScaling = GetParam().useFastScaling;
    tr.useGappedImplementation = GetParam().useGappedImplementation;
    tr.saveMemory = GetParam().saveMemory;
    return tr;
  }
};

TEST_P(ScoreTest, IsTheSumOverAllStatesOfTheInnerNodes) {
  WorkerThreads threads(3);
  treeInstance tr = MakeTree(threads);
  double expected = 0.0;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    // Partitions are independent, so their log likelihoods add up.
    expected += Textbook(tr, model).LogLikelihood();
  }
  // The full traversal has to come first: the calls in the loop compute only the vectors that look
  // the wrong way and rely on the others.
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), expected, 1e-6);
  // Every other branch shows the same.
  for (int node = 1; node < 2 * tr.mxtips - 1; ++node) {
    EXPECT_NEAR(evaluateGeneric(tr, tr.nodep[node]), expected, 1e-6) << "node " << node;
  }
}

TEST_P(ScoreTest, DependsOnTheThreadsOnlyInTheOrderOfTheSum) {
  OneThread one;
  WorkerThreads seven(7), sevenOthers(7);
  treeInstance first = MakeTree(one), second = MakeTree(seven), third = MakeTree(sevenOthers);
  const double score = evaluateGenericInitrav(first, first.start);
  // Another number of threads splits the sites differently and may round differently, so only a
  // relative difference is allowed. The same number of threads gives the same split, and there the
  // scores must be equal in every bit.
  EXPECT_NEAR(evaluateGenericInitrav(second, second.start), score, 1e-12 * std::abs(score));
  EXPECT_EQ(evaluateGenericInitrav(third, third.start), second.likelihood);
}

// The protein cases have only 4 taxa, because two inner nodes with 20 states already make 400
// products for each pattern and rate.
INSTANTIATE_TEST_SUITE_P(
    Models, ScoreTest,
    testing::Values(ScoreCase{"DnaGamma", {}}, ScoreCase{"DnaCat", {.rateHetModel = CAT}},
                    ScoreCase{"DnaInvariant", {.rateHetModel = GAMMA_I}},
                    ScoreCase{"DnaCountsAtEverySite", {}, false},
                    ScoreCase{"DnaGapsShareAColumn", {.gaps = 0.6}, true, true},
                    ScoreCase{"DnaGapsAreNotStored", {.gaps = 0.6}, true, false, true},
                    ScoreCase{"Protein", {.taxa = 4, .dataTypes = {AA_DATA}, .patterns = 5}},
                    ScoreCase{"ProteinGapsAreNotStored",
                              {.taxa = 4, .dataTypes = {AA_DATA}, .patterns = 5, .gaps = 0.6},
                              false,
                              false,
                              true},
                    ScoreCase{"PartitionsWithOneSetOfLengths",
                              {.dataTypes = {DNA_DATA, BINARY_DATA, GENERIC_32}, .patterns = 4}},
                    ScoreCase{"PartitionsWithTheirOwnLengths",
                              {.dataTypes = {DNA_DATA, SECONDARY_DATA_6, DNA_DATA},
                               .patterns = 2,
                               .rateHetModel = CAT,
                               .multiBranch = true}}),
    [](const auto& test) { return test.param.name; });

TEST(EvaluationTest, GivesTheLogLikelihoodOfEveryPattern) {
  WorkerThreads threads(3);
  treeInstance tr = MakeExampleTree(threads, {.dataTypes = {DNA_DATA, BINARY_DATA}});
  // evaluateGenericVector asserts that scaling is counted at every site, so fast scaling has to be
  // off.
  tr.useFastScaling = false;
  evaluateGenericVector(tr, tr.nodep[tr.mxtips + 1]);
  for (int model = 0; model < 2; ++model) {
    const Textbook textbook(tr, model);
    for (int i = tr.partitionData[model].lower; i < tr.partitionData[model].upper; ++i) {
      EXPECT_NEAR(tr.perSiteLL[i], textbook.LogOfSite(i), 1e-7) << "pattern " << i;
    }
  }
}

// With 400 taxa every site is scaled, on either side of most branches.
TEST(EvaluationTest, LargeTreesHaveTheSameScoreAtEveryBranchHoweverScalingIsCounted) {
  WorkerThreads threads(2);
  const ExampleSettings settings{.taxa = 400, .patterns = 30};
  treeInstance tr = MakeExampleTree(threads, settings);
  const double score = evaluateGenericInitrav(tr, tr.start);
  // The bound is about -5323, or a factor of 2 to the power of -256 for each of the 30 patterns.
  // It makes sure that the tree is deep enough for this test to mean something.
  EXPECT_LT(score, 30 * 256 * std::log(0.5));
  // Steps of 7 take a sample of 114 nodes from all over the tree.
  for (int node = 1; node < 2 * tr.mxtips - 1; node += 7) {
    EXPECT_NEAR(evaluateGeneric(tr, tr.nodep[node]), score, 1e-6) << "node " << node;
  }
  tr.useFastScaling = false;
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), score, 1e-6);
  tr.rateHetModel = GAMMA_I;
  // Without invariant sites the mixture is (1 - 0) * sum + 0, so GAMMA_I has to give the score of
  // GAMMA, though it has to deal with the scaling in a sum of two parts.
  tr.partitionData[0].invariantProportion = 0.0;
  tr.useFastScaling = true;
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), score, 1e-6);
}

// One thread computes them in two blocks.
TEST(EvaluationTest, ManySitesHaveTheSameScoreInBlocksAsAtOnce) {
  const ExampleSettings settings{.taxa = 300, .patterns = 5'000, .rateHetModel = CAT};
  OneThread one;
  WorkerThreads three(3);
  treeInstance first = MakeExampleTree(one, settings), second = MakeExampleTree(three, settings);
  const double score = evaluateGenericInitrav(first, first.start);
  // Only the last digits may differ, as the sites are added up in other groups.
  EXPECT_NEAR(evaluateGenericInitrav(second, second.start), score, 1e-12 * std::abs(score));
}

TEST(EvaluationTest, ComputesOnlyVectorsThatLookElsewhere) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 30});
  evaluateGenericInitrav(tr, tr.start);
  // The first entry is the branch itself, and 30 taxa have 28 inner nodes, each with one vector to
  // compute.
  EXPECT_EQ(tr.td[0].count, 1 + 28);
  evaluateGeneric(tr, tr.start);
  // All vectors already look towards the start, so only the entry for the branch is left.
  EXPECT_EQ(tr.td[0].count, 1);
  evaluateGeneric(tr, tr.start->back->next);  // only the node in between turns
  EXPECT_EQ(tr.td[0].count, 2);
}

TEST(EvaluationTest, PartitionsThatAreLeftOutKeepTheirValue) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.dataTypes = {DNA_DATA, DNA_DATA}});
  evaluateGenericInitrav(tr, tr.start);
  const std::vector<double> before = tr.perPartitionLH;
  // Both partitions get new rates, so the first one would change too if it were computed.
  for (partitionInfo& partition : tr.partitionData) partition.gammaRates = {0.5, 0.8, 1.1, 1.6};
  tr.executeModel = {0, 1};
  // Works off the list of the full traversal above again, which renews all vectors that depend on
  // the rates.
  const double changed = EvaluateTraversal(tr);
  EXPECT_EQ(tr.perPartitionLH[0], before[0]);
  // The returned total counts only the partition that was switched on.
  EXPECT_EQ(tr.perPartitionLH[1], changed);
  EXPECT_NEAR(changed, Textbook(tr, 1).LogLikelihood(), 1e-6);
}

TEST(EvaluationTest, ATreeWithoutAFiniteValueCountsAsTheWorst) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.dataTypes = {DNA_DATA, DNA_DATA}});
  common::AlignedVector<double>& tips = tr.partitionData[0].tipVectors;
  // Tips that allow nothing make every site's likelihood zero, and its logarithm isn't finite.
  std::fill(tips.begin(), tips.end(), 0.0);
  // The total also includes the negative value of the other partition, so it can lie below
  // `unlikely`.
  EXPECT_LE(evaluateGenericInitrav(tr, tr.start), unlikely);
  EXPECT_EQ(tr.perPartitionLH[0], unlikely);
  // One failed partition must not spoil the value of the other.
  EXPECT_GT(tr.perPartitionLH[1], -1e4);
}

TEST(EvaluationTest, SitesCanHaveProteinModelsOfTheirOwn) {
  WorkerThreads threads(2);
  std::vector<treeInstance> trees;
  for (int i = 0; i < 2; ++i) {  // the same data and tree, two models
    trees.push_back(MakeExampleTree(threads, {.dataTypes = {AA_DATA}}));
    trees[i].useFastScaling = false;
  }
  partitionInfo& other = trees[1].partitionData[0];
  // Reversed frequencies make a second model that differs from the first. What is derived from
  // them has to be computed again, which is why initGeneric follows.
  std::reverse(other.frequencies.begin(), other.frequencies.end());
  initGeneric(other, getBitVector(AA_DATA).first(23));
  for (treeInstance& tr : trees) evaluateGenericVector(tr, tr.start);

  treeInstance tr = MakeExampleTree(threads, {.dataTypes = {AA_DATA}});
  tr.estimatePerSiteAA = true;
  tr.proteinModelRecords.resize(kFixedProteinModels);
  // The cast limits the assignment to the eigen model, so the other fields of the record stay as
  // they are.
  static_cast<EigenModel&>(tr.proteinModelRecords[WAG]) = trees[0].partitionData[0];
  static_cast<EigenModel&>(tr.proteinModelRecords[FLU]) = trees[1].partitionData[0];
  double expected = 0.0;
  for (int i = 0; i < tr.cdta.endsite; ++i) {
    const bool isOther = i % 3 == 0;
    // Two threads share the patterns in turn: pattern 9 is element 4 of share 1. Every third
    // pattern is set to FLU, while the rest are expected to use WAG.
    if (isOther) tr.shares[i % 2].partitions[0].perSiteAAModel[i / 2] = FLU;
    // `perSiteLL` isn't weighted, so the weight is applied here.
    expected += tr.cdta.patternWeight[i] * trees[isOther].perSiteLL[i];
  }
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), expected, 1e-8);
  // A second branch shows that vectors turned later also use each site's own model.
  EXPECT_NEAR(evaluateGeneric(tr, tr.nodep[tr.mxtips + 2]), expected, 1e-8);
}

TEST(GapChoiceTest, TimesBothWaysUnderGammaAndKeepsTheScore) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 20, .gaps = 0.5});
  const double score = evaluateGenericInitrav(tr, tr.start);
  testing::internal::CaptureStdout();
  testGapped(tr);
  const std::string output = testing::internal::GetCapturedStdout();
  EXPECT_THAT(output, testing::StartsWith("Testing which likelihood implementation to use\n"
                                          "Standard Implementation full tree traversal time: "));
  EXPECT_THAT(output, testing::HasSubstr(tr.useGappedImplementation
                                             ? "... using SEV-based implementation\n\n"
                                             : "... using standard implementation\n\n"));
  // Looks from another branch after the timing, so that vectors left in a wrong state would show
  // in the score.
  EXPECT_NEAR(evaluateGeneric(tr, tr.nodep[tr.mxtips + 2]), score, 1e-8);

  tr.useGappedImplementation = false;
  // Under this rate model there is no choice to make, so nothing may be timed or printed.
  tr.rateHetModel = GAMMA_I;
  testing::internal::CaptureStdout();
  testGapped(tr);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
}

// The choice depends on the clock, so the results must not depend on the choice.
TEST(GapChoiceTest, MakesNoDifferenceToAnyDigit) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 20, .gaps = 0.5});
  const auto compute = [&](bool useGappedImplementation) {
    tr.useGappedImplementation = useGappedImplementation;
    // The full traversal computes every vector under the new setting, so none from the run before
    // is used.
    std::vector<double> results = {evaluateGenericInitrav(tr, tr.start)};
    for (int node = tr.mxtips + 1; node < 2 * tr.mxtips - 1; ++node) {
      const nodeptr p = tr.nodep[node];
      results.push_back(evaluateGeneric(tr, p));
      // Adds the result of a branch search, so that the derivatives are compared as well as the
      // scores.
      results.push_back(makenewzGeneric(tr, p, p->back, {p->z, p->z + 1}, 5, false)[0]);
    }
    return results;
  };
  // Compares the whole lists without a tolerance: one different bit in any score or branch value
  // fails.
  EXPECT_EQ(compute(true), compute(false));
}

}  // namespace
}  // namespace tarpan
