/*
 * Tests the fixed amino-acid models that GetAaRates returns, with one parameterized test over ten
 * models. It first checks what a reversible model with mean rate 1 must satisfy, then tells the
 * tables apart by one frequency and two ratios of exchangeabilities.
 */
#include "kestrel/model/amino_acid_matrices.hpp"

#include <numeric>
#include <string>

#include <gmock/gmock.h>

#include "kestrel/records/amino_acid_models.hpp"

namespace kestrel {
namespace {

// Published exchangeabilities, with the place of each in the table.
struct AaModelCase {
  std::string name;
  int model;
  KesFlt frequencyOfA;
  // The scale is free, because the test uses only AN / AR and YV / AR. AR must not be 0.
  KesFlt AR, AN, YV;
};
class GetAaRatesTest : public testing::TestWithParam<AaModelCase> {};

TEST_P(GetAaRatesTest, IsThePublishedModelWithMeanRateOne) {
  const AaRates& model = GetAaRates(GetParam().model);
  KesFlt meanRate = 0.0;
  for (int i = 0; i < 20; ++i) {
    // The diagonal holds minus the rate of leaving i, so subtracting yields a positive mean.
    meanRate -= model.pi[i] * model.rates[i * 20 + i];
    EXPECT_NEAR(std::accumulate(&model.rates[i * 20], &model.rates[i * 20] + 20, 0.0), 0.0, 1e-14);
    for (int j = 0; j < i; ++j) {
      // Detailed balance: the flow from i to j equals the flow back. With j < i each pair is
      // checked once.
      EXPECT_NEAR(model.pi[i] * model.rates[i * 20 + j], model.pi[j] * model.rates[j * 20 + i],
                  1e-15);
    }
  }
  EXPECT_NEAR(meanRate, 1.0, 1e-14);
  EXPECT_NEAR(std::accumulate(model.pi.begin(), model.pi.end(), 0.0), 1.0, 1e-14);
  EXPECT_NEAR(model.pi[0] / GetParam().frequencyOfA, 1.0, 2e-6);

  // A rate is exchangeability times target frequency times a common scale. Dividing by pi[j]
  // removes the frequency, and the ratios below cancel the scale: for Jones, AN / AR is 54 / 58.
  const auto exchangeability = [&](int i, int j) { return model.rates[i * 20 + j] / model.pi[j]; };
  EXPECT_NEAR(exchangeability(0, 2) / exchangeability(0, 1), GetParam().AN / GetParam().AR, 1e-12);
  EXPECT_NEAR(exchangeability(18, 19) / exchangeability(0, 1), GetParam().YV / GetParam().AR,
              1e-12);
}
INSTANTIATE_TEST_SUITE_P(
    Models, GetAaRatesTest,
    testing::Values(AaModelCase{"Poisson", AAMODEL_POISSON, 0.05, 1, 1, 1},
                    AaModelCase{"Jones", AAMODEL_JONES, 0.076748, 58, 54, 16},
                    AaModelCase{"Dayhoff", AAMODEL_DAYHOFF, 0.087127, 27, 98, 28},
                    AaModelCase{"Mtrev", AAMODEL_MTREV, 0.072 / 0.999, 23.18, 26.95, 1.90},
                    AaModelCase{"Mtmam", AAMODEL_MTMAM, 0.0692, 32, 2, 0},
                    AaModelCase{"Wag", AAMODEL_WAG, 0.0866279, 0.551571, 0.509848, 0.314730},
                    AaModelCase{"Rtrev", AAMODEL_RTREV, 0.0646, 34, 51, 59},
                    AaModelCase{"Cprev", AAMODEL_CPREV, 0.076, 105, 227, 119},
                    AaModelCase{"Vt", AAMODEL_VT, 0.078837, 0.233108, 0.199097, 0.125733},
                    AaModelCase{"Blosum", AAMODEL_BLOSUM, 0.074, 0.735790389698, 0.485391055466,
                                1}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
