/*
 * Checks modOpt and FitLengthsOnly on small example trees by what a good fit must satisfy, as the
 * true optimum isn't known. Fits from different starts, of nested models and of renamed states are
 * compared with each other, and fitted lengths with those reached from other uniform starts.
 * Helpers change the data or the parameters in between; whatever is derived from them has to be
 * renewed before the next fit.
 */
#include "tarpan/optimise/model_optimisation.hpp"

#include <algorithm>
#include <cstdint>
#include <numeric>
#include <random>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/gamma_categories.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/models/reversible_model.hpp"
#include "tarpan/optimise/other_starts.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"

namespace tarpan {
namespace {

constexpr double kFine = 1e-4;

struct FitCase {
  std::string name;
  ExampleSettings settings;
};
class FitTest : public testing::TestWithParam<FitCase> {};

// Moves everything that is fitted to some other place.
void Disturb(treeInstance& tr) {
  for (partitionInfo& partition : tr.partitionData) {
    // The last rate stays as it is, and the factors alternate, so that the ratios between the
    // rates change and not just their scale.
    for (std::size_t i = 0; i + 1 < partition.substitutionRates.size(); ++i) {
      partition.substitutionRates[i] *= i % 2 == 0 ? 3.0 : 0.4;
    }
    partition.alpha = 0.2;
    partition.gammaRates = makeGammaCats(partition.alpha);
    if (tr.rateHetModel == GAMMA_I) partition.invariantProportion = 0.6;
  }
  std::vector<int> models(tr.partitionData.size());
  std::iota(models.begin(), models.end(), 0);
  initReversibleGTR(tr, models);
  resetBranches(tr);
  evaluateGenericInitrav(tr, tr.start);
  // Fits the lengths to the wrong parameters, so that the next fit begins where the two agree with
  // each other and is harder to leave.
  treeEvaluate(tr, 1.0);
}

TEST_P(FitTest, EndsAtTheSamePlaceWhenStartedElsewhere) {
  WorkerThreads threads(2);
  treeInstance tr = MakeExampleTree(threads, GetParam().settings);
  analysisDef adef;
  adef.estimateInvariant = tr.rateHetModel == GAMMA_I;
  initModel(tr, adef);
  modOpt(tr, adef, true, false, kFine);
  const double fitted = tr.likelihood;
  // The likelihood that the fit has left behind must be that of the values it has left behind, so
  // all vectors are computed anew.
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), fitted, 1e-6);

  Disturb(tr);
  // Makes sure that the second fit has something to regain.
  EXPECT_LT(tr.likelihood, fitted - 1.0);
  // Without a reset this starts from the disturbed values; the thorough fit then tries the
  // defaults as well.
  modOpt(tr, adef, false, false, kFine);
  EXPECT_NEAR(tr.likelihood, fitted, 0.02);
}
// The two cases with a pair of DNA partitions differ only in multiBranch, so they cover the fit
// judged as a whole and the one judged partition by partition.
INSTANTIATE_TEST_SUITE_P(
    Models, FitTest,
    testing::Values(
        FitCase{"Dna", {.taxa = 8, .patterns = 200}},
        FitCase{"InvariableSites", {.taxa = 8, .patterns = 200, .rateHetModel = GAMMA_I}},
        FitCase{"OneSetOfLengths", {.taxa = 7, .dataTypes = {DNA_DATA, DNA_DATA}, .patterns = 150}},
        FitCase{"OtherDataBesideDna",
                {.taxa = 7, .dataTypes = {DNA_DATA, GENERIC_32, BINARY_DATA}, .patterns = 150}},
        FitCase{
            "LengthsOfEachPartition",
            {.taxa = 7, .dataTypes = {DNA_DATA, DNA_DATA}, .patterns = 150, .multiBranch = true}}),
    [](const auto& test) { return test.param.name; });

// A proportion of 0 turns the larger model into the plain one, so its best likelihood can't be
// lower. A fit that ends lower has stopped at a lesser peak.
TEST(ModelOptimisationTest, FindsNothingWorseWithInvariableSitesThanWithout) {
  OneThread threads;
  for (unsigned seed = 1; seed <= 5; ++seed) {
    ExampleSettings settings{.taxa = 6, .patterns = 100, .seed = seed};
    treeInstance plain = MakeExampleTree(threads, settings);
    analysisDef adef;
    initModel(plain, adef);
    modOpt(plain, adef, true, false, kFine);
    // Nothing else in the settings changes, as the two likelihoods can only be compared for the
    // same data.
    settings.rateHetModel = GAMMA_I;
    treeInstance tr = MakeExampleTree(threads, settings);
    adef.estimateInvariant = true;
    initModel(tr, adef);
    modOpt(tr, adef, true, false, kFine);
    EXPECT_GT(tr.likelihood, plain.likelihood - 0.02) << "seed " << seed;
  }
}

TEST(ModelOptimisationTest, FindsTheHighestPeakOfLengthsOnAWrongTree) {
  OneThread threads;
  for (const unsigned seed : {23, 47, 59}) {
    const int patterns = seed == 23 ? 200 : 60;
    treeInstance tr =
        MakeExampleTree(threads, {.taxa = 12, .patterns = patterns, .gaps = 0.0, .seed = seed});
    std::mt19937 random(seed + 100);
    // The data didn't arise on this random tree, which makes several peaks of the lengths more
    // likely.
    LinkRandomTree(tr, random);
    initModel(tr, {});
    modOpt(tr, {}, true, false, 0.01);
    const double fitted = tr.likelihood;
    // The fitted model stays, and only the lengths start anew. As z is exp(-length), 0.4 is a long
    // branch of about 0.92 and 0.99 a short one of about 0.01.
    for (const double z : {0.4, 0.6, 0.8, 0.99}) {
      std::ranges::fill(tr.storage.z, z);
      // The values were written straight into the storage, so the vectors have to follow before
      // the branches are smoothed.
      evaluateGenericInitrav(tr, tr.start);
      treeEvaluate(tr, 1.0);
      EXPECT_LT(tr.likelihood, fitted + 0.1) << "seed " << seed << ", from " << z;
    }
  }
}

TEST(ModelOptimisationTest, FindsTheHighestPeakOfLengthsForAGivenModel) {
  OneThread threads;
  for (const unsigned seed : {4, 8, 59}) {
    treeInstance tr =
        MakeExampleTree(threads, {.taxa = 12, .patterns = 60, .gaps = 0.0, .seed = seed});
    std::mt19937 random(seed + 100);
    LinkRandomTree(tr, random);
    initModel(tr, {});
    resetBranches(tr);
    // Here the model keeps the values from initModel, so the result depends on the search for
    // lengths alone.
    FitLengthsOnly(tr);
    const double fitted = tr.likelihood;
    for (const double z : {0.4, 0.6, 0.8, 0.9, 0.99}) {
      std::ranges::fill(tr.storage.z, z);
      evaluateGenericInitrav(tr, tr.start);
      treeEvaluate(tr, 1.0);
      EXPECT_LT(tr.likelihood, fitted + 0.1) << "seed " << seed << ", from " << z;
    }
  }
}

// The bases of a column are A and G or C and T.
void KeepTransitionsOnly(treeInstance& tr) {
  for (std::vector<std::uint8_t>& codes : tr.cdta.tipPatterns) {
    for (std::size_t i = 0; i < codes.size(); ++i) {
      // A fully unknown base stays unknown.
      if (codes[i] == 15) continue;
      const int first = i % 2 == 0 ? 1 : 2;
      // Bits 1, 2, 4 and 8 are A, C, G and T. In an even column C (2) becomes A (1) and T (8)
      // becomes G (4); in an odd one A (1) becomes C (2) and G (4) becomes T (8).
      codes[i] = static_cast<std::uint8_t>((codes[i] & 3) != 0 ? first : 4 * first);
    }
  }
}

// The second partition changes in every fifth column only.
void SlowDown(treeInstance& tr) {
  const partitionInfo& slow = tr.partitionData[1];
  for (std::vector<std::uint8_t>& codes : tr.cdta.tipPatterns) {
    for (int i = slow.lower; i < static_cast<int>(codes.size()); ++i) {
      // All taxa get the same base here, gaps included. Column 151 becomes 8 throughout, while
      // column 150 keeps its data.
      if (i % 5 != 0) codes[i] = static_cast<std::uint8_t>(1 << i % 4);
    }
  }
}

// Columns without any sense, so that the fit has many ends.
void DrawStates(treeInstance& tr) {
  // The fixed seed gives the run with renamed states the same data as the one without.
  std::mt19937 random(1);
  const partitionInfo& partition = tr.partitionData[0];
  for (int tip = 1; tip <= tr.mxtips; ++tip) {
    for (std::uint8_t& code : tr.cdta.tipPatterns[tip]) {
      code = static_cast<std::uint8_t>(1U << random() % partition.states);
    }
  }
}

void UseS7C(treeInstance& tr) {
  tr.secondaryModel = 7;
  DrawStates(tr);
}

// Each code is a set of states.
void RenameStates(treeInstance& tr, const std::vector<int>& newStates) {
  for (std::vector<std::uint8_t>& codes : tr.cdta.tipPatterns) {
    for (std::uint8_t& code : codes) {
      int renamed = 0;
      // Bit i moves to bit newStates[i], so sets of states stay sets: with {0, 2, 3, 1} the code
      // 6, C or G, becomes 12, G or T. The list must be a permutation, or different states would
      // merge.
      for (std::size_t i = 0; i < newStates.size(); ++i) renamed |= (code >> i & 1) << newStates[i];
      code = static_cast<std::uint8_t>(renamed);
    }
  }
}

struct NamesCase {
  std::string name;
  ExampleSettings settings;
  void (*change)(treeInstance&);
  std::vector<int> newStates = {0, 2, 3, 1};  // C becomes G and G becomes T
};
class NamesTest : public testing::TestWithParam<NamesCase> {};

TEST_P(NamesTest, OfStatesChangeNoScore) {
  OneThread threads;
  std::vector<double> scores;
  for (const bool isRenamed : {false, true}) {
    treeInstance tr = MakeExampleTree(threads, GetParam().settings);
    GetParam().change(tr);
    if (isRenamed) RenameStates(tr, GetParam().newStates);
    // Follows the changes to the codes and comes before anything is computed from them.
    threadFixModelIndices(tr);
    initModel(tr, {});
    modOpt(tr, {}, true, false, 0.1);
    scores.push_back(tr.likelihood);
  }
  // Far closer than the 0.1 asked of the fit, so both runs have to take the same way to the same
  // peak, not merely end near it.
  EXPECT_NEAR(scores[0], scores[1], 1e-6);
}
INSTANTIATE_TEST_SUITE_P(
    Data, NamesTest,
    testing::Values(NamesCase{"TransitionsOnly",
                              {.taxa = 12, .patterns = 400, .minBranch = 0.95, .maxBranch = 1.0},
                              KeepTransitionsOnly},
                    NamesCase{"SlowAndFastPartition",
                              {.taxa = 7, .dataTypes = {DNA_DATA, DNA_DATA}, .patterns = 150},
                              SlowDown},
                    NamesCase{"NoSense", {.taxa = 7, .patterns = 100}, DrawStates},
                    // AU becomes UA, and so on: the RNA is read from its other end.
                    NamesCase{"Pairs",
                              {.taxa = 6, .dataTypes = {SECONDARY_DATA_7}, .patterns = 20},
                              UseS7C,
                              {4, 2, 1, 5, 0, 3, 6}}),
    [](const auto& test) { return test.param.name; });

TEST(ModelOptimisationTest, KeepsTiedRatesOfPairsEqual) {
  OneThread threads;
  treeInstance tr =
      MakeExampleTree(threads, {.taxa = 6, .dataTypes = {SECONDARY_DATA_6}, .patterns = 60});
  tr.secondaryModel = 3;  // S6D
  initModel(tr, {});
  modOpt(tr, {}, true, false, 0.1);
  const partitionInfo& partition = tr.partitionData[0];
  const double free = partition.substitutionRates[0];
  const double last = partition.substitutionRates.back();
  // Without this, a fit that left the two rates at a ratio of exactly one half would pass as well.
  EXPECT_NE(free, 0.5 * last);
  for (std::size_t i = 0; i < partition.symmetryClasses.size(); ++i) {
    const int kind = partition.symmetryClasses[i];
    // Class -1 has to stay at exactly 0, class 1 follows the last rate, and the rest must equal
    // the first one.
    EXPECT_DOUBLE_EQ(partition.substitutionRates[i], kind == -1 ? 0.0 : kind == 1 ? last : free);
  }
}

TEST(ModelOptimisationTest, FindsAProteinModelForEachSite) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 6, .dataTypes = {AA_DATA}, .patterns = 60});
  tr.useFastScaling = false;
  initModel(tr, {});
  modOpt(tr, {}, true, false, kFine);
  const double oneModel = tr.likelihood;
  tr.estimatePerSiteAA = true;
  // Both fits start from the defaults, so the gain comes from the choice per site and not from a
  // longer fit.
  initModel(tr, {});
  modOpt(tr, {}, true, false, kFine);
  EXPECT_GT(tr.likelihood, oneModel + 1.0);
  const std::vector<int>& models = tr.shares[0].partitions[0].perSiteAAModel;
  // At least two sites must differ in their table; one better table for all of them wouldn't be
  // enough.
  EXPECT_LT(std::ranges::min(models), std::ranges::max(models));
}

}  // namespace
}  // namespace tarpan
