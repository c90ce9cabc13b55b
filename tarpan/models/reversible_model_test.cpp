/*
 * Checks the eigen data of reversible models by putting transition probabilities together from
 * them and comparing these with a matrix exponential of the rate matrix, which doesn't use the
 * eigen data. The other tests compare tip vectors and mean rates with values that can be worked
 * out by hand. MakeModel supplies data with frequencies but no columns; tests that need columns or
 * rates of their own set them up first, because the eigen data and the means are derived from what
 * the partition holds at the time of the call.
 */
#include "tarpan/models/reversible_model.hpp"

#include <cmath>

#include <gmock/gmock.h>

#include "common/testing/matrix_exponential.hpp"
#include "tarpan/models/pair_models.hpp"
#include "tarpan/models/substitution_rates.hpp"
#include "tarpan/records/data_type_names.hpp"
#include "tarpan/records/testing/rate_matrix.hpp"
#include "tarpan/records/testing/small_data.hpp"

namespace tarpan {
namespace {

// The equilibrium has eigenvalue 0, so its term doesn't decay and is the first number in the row
// of j. The other n - 1 terms have their eigenvalues stored as positive decay rates, hence the
// minus in the exponent. The rows of the inverse have only n - 1 numbers, as the equilibrium's
// factor is 1 for any i.
double FromEigenData(const EigenModel& model, std::size_t i, std::size_t j, double t) {
  const std::size_t n = model.frequencies.size();
  double p = model.eigenVectors[j * n];
  for (std::size_t k = 0; k + 1 < n; ++k) {
    p += model.inverseEigenVectors[i * (n - 1) + k] * std::exp(-model.eigenValues[k] * t) *
         model.eigenVectors[j * n + k + 1];
  }
  return p;
}

void ExpectTransitionProbabilities(const EigenModel& model) {
  constexpr double kTime = 0.3;
  const common::Matrix expected = common::TextbookExponential(RateMatrix(model), kTime);
  for (std::size_t i = 0; i < expected.size(); ++i) {
    for (std::size_t j = 0; j < expected.size(); ++j) {
      ASSERT_NEAR(FromEigenData(model, i, j, kTime), expected[i][j], 1e-11) << i << " to " << j;
    }
  }
}

// Data without a column; all that the models need are frequencies.
treeInstance MakeModel(JobRunner& threads, int dataType) {
  // The frequencies rise in equal steps and add up to 1: four states get 0.1, 0.2, 0.3 and 0.4. As
  // they all differ, mixing up two states or the two directions of an exchange would show.
  treeInstance tr = MakeSmallData(threads, {{dataType, {"", "", ""}}});
  std::vector<double>& frequencies = tr.partitionData[0].frequencies;
  const int states = tr.partitionData[0].states;
  for (int i = 1; i <= states; ++i) frequencies.push_back(2.0 * i / (states * (states + 1)));
  return tr;
}

TEST(ReversibleModelTest, GivesTheTransitionProbabilitiesOfEveryProteinTable) {
  OneThread threads;
  for (int table = 0; table < kFixedProteinModels; ++table) {
    SCOPED_TRACE(protModels[table]);
    treeInstance tr = MakeModel(threads, AA_DATA);
    partitionInfo& partition = tr.partitionData[0];
    partition.protModels = table;
    // Even tables bring their own frequencies and odd ones keep those of MakeModel, so both paths
    // are tested. The last check tells them apart by the first frequency, 2 / 420 if it was kept.
    partition.usePredefinedProtFreqs = table % 2 == 0;
    initReversibleGTR(tr, 0);
    ExpectTransitionProbabilities(partition);
    EXPECT_EQ(partition.frequencies[0] == 2.0 / (20 * 21), table % 2 == 1);
  }
}

TEST(ReversibleModelTest, GivesThoseOfEveryPairModel) {
  OneThread threads;
  for (int model = 0; model <= 13; ++model) {
    SCOPED_TRACE(secondaryModelList[model]);
    const int dataType = model < 5    ? SECONDARY_DATA_6
                         : model < 11 ? SECONDARY_DATA_7
                                      : SECONDARY_DATA;
    treeInstance tr = MakeModel(threads, dataType);
    tr.secondaryModel = model;
    // The order matters: the start rates are tied by the symmetry classes, and the eigen data are
    // made from the rates.
    setupSecondaryStructureSymmetries(tr);
    initRateMatrix(tr);
    initReversibleGTR(tr, 0);
    ExpectTransitionProbabilities(tr.partitionData[0]);
    // A decay rate of about 0 here would mean a second equilibrium, that is, groups of pairs
    // without any exchange between them.
    EXPECT_GT(tr.partitionData[0].eigenValues.front(), 1e-3);
  }
}

// Two states that hardly ever change into the others.
TEST(ReversibleModelTest, KeepsASlowProcessApartFromTheEquilibrium) {
  OneThread threads;
  treeInstance tr = MakeModel(threads, DNA_DATA);
  // The places are those of 0-1, 0-2, 0-3, 1-2, 1-3 and 2-3. So 0 and 3 exchange quickly, as do 1
  // and 2, while the two groups are almost separate. Their slow decay rate is so close to the
  // equilibrium's 0 that rounding could confuse the two.
  tr.partitionData[0].substitutionRates = {1e-17, 1e-17, 3.0, 2.0, 1e-17, 1e-17};
  initReversibleGTR(tr, 0);
  ExpectTransitionProbabilities(tr.partitionData[0]);
}

TEST(ReversibleModelTest, SumsTheStatesOfAnAmbiguousCharacter) {
  OneThread threads;
  treeInstance tr = MakeModel(threads, AA_DATA);
  initReversibleGTR(tr, 0);
  // Each character code has a row of 20 numbers, one per eigenvector.
  const auto row = [&](int code) { return &tr.partitionData[0].tipVectors[code * 20]; };
  for (int k = 0; k < 20; ++k) EXPECT_DOUBLE_EQ(row(20)[k], row(2)[k] + row(3)[k]);  // B: N or D
  EXPECT_EQ(row(22)[0], 0.999999999);
}

// With equal frequencies and rates of 1 the mean rate is 1 - 4 / 16 = 0.75, and it grows in
// proportion to the rates. The first two partitions have 3 columns and 1, which gives (3 * 0.75 +
// 3.75) / 4 = 1.5.
TEST(ReversibleModelTest, WeighsThePartitionsByTheirColumns) {
  OneThread threads;
  treeInstance tr = MakeSmallData(
      threads, {{DNA_DATA, {"AAA", "AAA"}}, {DNA_DATA, {"A", "A"}}, {DNA_DATA, {"AAAA", "----"}}});
  for (partitionInfo& partition : tr.partitionData) {
    partition.frequencies.assign(4, 0.25);
    partition.substitutionRates.assign(6, 1.0);
  }
  tr.partitionData[1].substitutionRates.assign(6, 5.0);
  tr.partitionData[2].substitutionRates.assign(6, 100.0);  // a single taxon doesn't count
  const std::vector<int> all = {0, 1, 2};
  initReversibleGTR(tr, all);
  EXPECT_THAT(tr.fracchanges, testing::ElementsAre(0.75, 3.75, 75.0));
  EXPECT_DOUBLE_EQ(tr.fracchange, 1.5);
}

TEST(ReversibleModelTest, KeepsFewSaturatedColumnsOutOfTheUnitOfLengths) {
  OneThread threads;
  const std::string columns(19, 'A');
  treeInstance tr =
      MakeSmallData(threads, {{DNA_DATA, {columns, columns}}, {DNA_DATA, {"A", "A"}}});
  for (partitionInfo& partition : tr.partitionData) {
    partition.frequencies.assign(4, 0.25);
    // Makes the mean rate of both partitions 1 before the second one gets its extreme rates.
    partition.substitutionRates.assign(6, 1.0 / 0.75);
  }
  tr.partitionData[1].substitutionRates.assign(6, 1e6);
  updateFracChange(tr);
  // The first partition has 19 of 20 columns. The mean m follows from m = 0.95 * 1 + 0.05 * 10 *
  // m, so it is 1.9, and the second partition counts with 19 instead of 750000.
  EXPECT_NEAR(tr.fracchange, 0.95 / (1.0 - 10.0 * 0.05), 1e-9);  // it counts with 10 times that
}

struct PairRateCase {
  std::string name;
  double rare;  // the frequency of the first five pairs
  double rate;  // of exchanges between the first two
  // Equal: 1 - 5 * 0.01 - 0.25 = 0.7. Fast adds 2 * 0.1 * 0.1 * (5 - 1) = 0.08. Unbounded leaves
  // 0.1872 without the fast exchange, which counts with 2 * 0.02 * 10 = 0.4 times the mean, so the
  // mean is 0.1872 / 0.6 = 0.312. NearlyOnePair expects the plain sum again, about 0.00997.
  double mean;
};
class PairRatesTest : public testing::TestWithParam<PairRateCase> {};

TEST_P(PairRatesTest, HaveAMeanThatNoExchangeMakesUp) {
  OneThread threads;
  treeInstance tr = MakeModel(threads, SECONDARY_DATA_6);
  partitionInfo& partition = tr.partitionData[0];
  partition.frequencies.assign(6, GetParam().rare);
  // The sixth pair takes what is left, so that the frequencies add up to 1.
  partition.frequencies[5] = 1.0 - 5 * GetParam().rare;
  partition.substitutionRates.assign(15, 1.0);
  partition.substitutionRates[0] = GetParam().rate;
  updateFracChange(tr);
  EXPECT_NEAR(tr.fracchanges[0], GetParam().mean, 1e-6);
}
// With equal rates the mean is 1 less the sum of the squared frequencies. A fast exchange counts
// with 10 times the mean, for as many sites as the rarer of its pairs has, in both directions.
INSTANTIATE_TEST_SUITE_P(
    Rates, PairRatesTest,
    testing::Values(PairRateCase{"Equal", 0.1, 1.0, 0.7}, PairRateCase{"Fast", 0.1, 5.0, 0.78},
                    PairRateCase{"Unbounded", 0.02, 1e6, (0.188 - 0.0008) / (1.0 - 0.4)},
                    PairRateCase{"NearlyOnePair", 0.001, 1.0, 1.0 - 0.995 * 0.995 - 5e-6}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan
