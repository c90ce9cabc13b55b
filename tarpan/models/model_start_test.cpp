/*
 * Runs the start model on tiny alignments and checks the codes of invariant patterns, the reset of
 * a used model, the refusal of a protein table and the scaling of site rates. The tests change
 * fields of the tree directly between calls, so each of them builds its own data and its own
 * OneThread.
 */
#include "tarpan/models/model_start.hpp"

#include <gmock/gmock.h>

#include "tarpan/base/run_end.hpp"
#include "tarpan/models/invariant_sites.hpp"
#include "tarpan/models/site_rates.hpp"
#include "tarpan/records/testing/small_data.hpp"

namespace tarpan {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;

// Strings are taxa and columns are patterns. The first DNA column has A, R and A, which leaves
// state 0, and the last has C, C and G, which leaves none and gives 4. In the protein data, B with
// N and N leaves N, state 2. Each partition has three invariant patterns among the four that
// aren't all gaps, hence 0.75.
TEST(InvariantSitesTest, AreThoseThatOneStateExplains) {
  OneThread threads;
  treeInstance tr = MakeSmallData(
      threads, {{DNA_DATA, {"AR--C", "RAA-C", "AAA-G"}}, {AA_DATA, {"-ANB", "AAAN", "A-AN"}}});
  genericInvariant(tr);
  EXPECT_THAT(tr.cdta.patternInvariant, ElementsAre(0, 0, 0, -1, 4, 0, 0, 20, 2));
  EXPECT_EQ(tr.invariantPatternCount, 6);
  StartInvariantProportions(tr);
  EXPECT_DOUBLE_EQ(tr.partitionData[0].invariantProportion, 0.75);
  EXPECT_DOUBLE_EQ(tr.partitionData[1].invariantProportion, 0.75);
}

TEST(ModelStartTest, ForgetsAnEarlierModel) {
  OneThread threads;
  treeInstance tr = MakeSmallData(threads, {{DNA_DATA, {"ACGT", "ACGT"}}});
  const analysisDef adef;
  initModel(tr, adef);
  const std::vector<double> eigenValues = tr.partitionData[0].eigenValues;
  const double fracchange = tr.fracchange;

  partitionInfo& partition = tr.partitionData[0];
  partition.alpha = 7.0;
  partition.substitutionRates[2] = 40.0;
  partition.perSiteRates = {3.0, 4.0};
  partition.numberOfCategories = 2;
  tr.cdta.rateCategory = {0, 1, 0, 1};
  tr.optimizeRateCategoryInvocations = 5;
  // The second call repeats the same arithmetic from the same start values, so the results must be
  // equal to the last bit.
  initModel(tr, adef);
  EXPECT_EQ(partition.eigenValues, eigenValues);
  EXPECT_EQ(tr.fracchange, fracchange);
  // These are the quarter means for shape 1, where the distribution is exponential: the last is 1
  // + ln 4. The shape of 7 set above would give others.
  EXPECT_THAT(partition.gammaRates,
              ElementsAre(DoubleNear(0.1369538, 1e-6), DoubleNear(0.4767519, 1e-6),
                          DoubleNear(1.0, 1e-6), DoubleNear(2.3862944, 1e-6)));
  EXPECT_THAT(partition.perSiteRates, ElementsAre(1.0));
  EXPECT_THAT(tr.cdta.patternRate, ElementsAre(1, 1, 1, 1));
  EXPECT_EQ(tr.optimizeRateCategoryInvocations, 1);
}

TEST(ModelStartTest, RefusesAProteinFileWhoseRatesKeepAminoAcidsApart) {
  OneThread threads;
  treeInstance tr = MakeSmallData(threads, {{AA_DATA, {"ARNDCQEGHILKMFPSTWYV"}}});
  partitionInfo& partition = tr.partitionData[0];
  partition.protModels = PROT_FILE;
  // A user table is a square of 400 rates followed by 20 frequencies. Equal rates of 1 are all the
  // largest, so each becomes 10.
  partition.userProteinMatrix.assign(400, 1.0);
  partition.userProteinMatrix.resize(420, 0.05);
  initModel(tr, {});
  EXPECT_DOUBLE_EQ(partition.substitutionRates[0], 10.0);
  for (int i = 0; i < 20; ++i) {  // as a fit leaves them for an amino acid that the data lack
    partition.userProteinMatrix[i * 20] = partition.userProteinMatrix[i] = 1e-10;
  }
  // Tiny rates still connect the first amino acid to the others, so this call must pass. Only the
  // zeros below cut it off.
  initModel(tr, {});
  for (int i = 0; i < 20; ++i) {
    partition.userProteinMatrix[i * 20] = partition.userProteinMatrix[i] = 0.0;
  }
  EXPECT_THROW(initModel(tr, {}), RunEnd);
}

class SiteRatesTest : public testing::TestWithParam<bool> {};

// The weighted rates of the first partition add up to 3 * 1 + 5 * 3 = 18 over weight 8, those of
// the second to 4 * 6 = 24 over weight 4. With separate branch lengths each partition is divided
// by its own mean, otherwise both by 42 / 12.
TEST_P(SiteRatesTest, GetAMeanOfOneForEachSetOfBranchLengths) {
  const bool multiBranch = GetParam();
  OneThread threads;
  treeInstance tr = MakeSmallData(
      threads, {{DNA_DATA, {"ACGT", "ACGT"}}, {DNA_DATA, {"ACGT", "ACGT"}}}, multiBranch);
  initModel(tr, {});
  tr.cdta.patternWeight = {1, 1, 1, 5, 1, 1, 1, 1};
  tr.cdta.rateCategory = {0, 0, 0, 1, 0, 0, 0, 0};
  tr.partitionData[0].perSiteRates = {1.0, 3.0};
  tr.partitionData[0].numberOfCategories = 2;
  tr.partitionData[1].perSiteRates = {6.0};
  updatePerSiteRates(tr, true);
  const double mean = multiBranch ? 18.0 / 8 : 42.0 / 12;
  EXPECT_DOUBLE_EQ(tr.partitionData[0].perSiteRates[1], 3.0 / mean);
  EXPECT_DOUBLE_EQ(tr.partitionData[1].perSiteRates[0], multiBranch ? 1.0 : 6.0 / mean);
  EXPECT_DOUBLE_EQ(tr.cdta.patternRate[3], 3.0 / mean);
}
INSTANTIATE_TEST_SUITE_P(Sets, SiteRatesTest, testing::Bool());

}  // namespace
}  // namespace tarpan
