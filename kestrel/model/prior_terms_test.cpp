/*
 * Checks LnPriorTerm in three ways: by integrating densities numerically, by comparing terms with
 * values worked out by hand, and by counting trees. The fixture builds a small global model,
 * changes its settings if the case asks for it, and evaluates the term of the first parameter in
 * chain 0, state 0. The model is global, so the fixture's destructor frees it after each test.
 */
#include "kestrel/model/prior_terms.hpp"

#include <cmath>
#include <functional>

#include <gmock/gmock.h>

#include "kestrel/moves/testing/bench_model.hpp"
#include "kestrel/moves/testing/topologies.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

// One parameter with its values, and the prior settings to judge it by. SingleValueTest doesn't
// read lnPrior.
struct TermCase {
  std::string name;
  BenchParam param;
  KesFlt lnPrior = 0.0;
  // Does nothing by default, so that MakeModel can call it without a check.
  std::function<void(ModelParams&)> set = [](ModelParams& /*settings*/) {};
};

// Also serves a plain TEST_F, which must not call GetParam because it has no parameter.
class PriorTermsTest : public testing::TestWithParam<TermCase> {
 protected:
  ~PriorTermsTest() override { FreeBenchModel(); }

  static void MakeModel(const TermCase& test) {
    MakeBenchModel({.params = {test.param}});
    // The settings can change after the model is built because LnPriorTerm looks them up at each
    // call.
    test.set(modelParams[0]);
  }
  static KesFlt LnPrior() { return LnPriorTerm(params[0], ChainState(0, 0)); }
};

// A suite of its own, so that its cases run only through the integration.
class SingleValueTest : public PriorTermsTest {};

TEST_P(SingleValueTest, DensityAddsUpToOne) {
  MakeModel(GetParam());
  // Refers to the stored value itself, so each assignment in the loop is seen by the next LnPrior.
  KesFlt& value = GetParamVals(params[0], 0, 0)[0];
  constexpr int kPoints = 20'000;
  KesFlt sum = 0.0;
  for (int i = 0; i < kPoints; ++i) {
    // Midpoints keep u away from 0 and 1, where the value or its weight would be infinite.
    const KesFlt u = (i + 0.5) / kPoints;
    // Maps the unit interval to all positive values. The weight is the derivative 1 / (1 - u)^2: u
    // = 0.5 stands for the value 1 with weight 4.
    value = u / (1.0 - u);
    sum += std::exp(LnPrior()) / ((1.0 - u) * (1.0 - u));
  }
  EXPECT_NEAR(sum / kPoints, 1.0, 1e-3);
}

INSTANTIATE_TEST_SUITE_P(Values, SingleValueTest,
                         testing::Values(TermCase{"OmegaByItsProportion",
                                                  {PARAM_OMEGA, kOmegaDirichlet, {1.0}},
                                                  0.0,
                                                  [](ModelParams& s) {
                                                    // The density is 12 * p * (1 - p)^2 in the
                                                    // proportion p. Without the correction in LnOmega
                                                    // the integral over the ratio would be 6 instead of
                                                    // 1.
                                                    s.omegaDir = {2.0, 3.0};
                                                  }},
                                         TermCase{"Shape", {PARAM_SHAPE, kShapeExponential, {1.0}}},
                                         TermCase{"Growth",
                                                  {PARAM_GROWTH, kGrowthNormal, {1.0}},
                                                  0.0,
                                                  [](ModelParams& s) {
                                                    // Only positive values are integrated. With a mean
                                                    // five deviations above 0, what lies below is far
                                                    // smaller than the tolerance.
                                                    s.growthNorm = {5.0, 1.0};
                                                  }},
                                         TermCase{"PopulationSize",
                                                  {PARAM_POPSIZE, kPopSizeNormal, {1.0}},
                                                  0.0,
                                                  [](ModelParams& s) {
                                                    // About 16% of this normal distribution lies below
                                                    // 0, so the sum reaches 1 only if the density is
                                                    // truncated there.
                                                    s.popSizeNormal = {1.0, 1.0};
                                                  }},
                                         TermCase{"ClockRate",
                                                  {PARAM_CLOCKRATE, kClockRateGamma, {1.0}},
                                                  0.0,
                                                  [](ModelParams& s) {
                                                    s.clockRateGamma = {2.0, 3.0};
                                                  }}),
                         [](const auto& test) { return test.param.name; });

TEST_P(PriorTermsTest, GivesLnOfTheDensity) {
  MakeModel(GetParam());
  EXPECT_NEAR(LnPrior(), GetParam().lnPrior, 1e-9);
}

// An exponential value of 2 with rate 3, and Dirichlet(1, 2, 3) at (1/6, 1/3, 1/2).
const KesFlt kExponential = std::log(3.0) - 6.0;
// The constant is 5! / (0! * 1! * 2!) = 60, and the values enter as (1/3) * (1/2)^2, which makes
// the density 5.
const KesFlt kDirichlet = std::log(60.0 / 3.0 / 4.0);

INSTANTIATE_TEST_SUITE_P(
    Parameters, PriorTermsTest,
    testing::Values(
        // Groups of two and four rates with the sums 0.2 and 0.8: a beta density.
        TermCase{"GroupedRates",
                 {.type = PARAM_REVMAT,
                  .id = kRevmatMixed,
                  .values = {0.1, 0.2, 0.2, 0.1, 0.2, 0.2},
                  .intValues = {0, 1, 1, 0, 1, 1}},
                 std::log(20.0 * 0.2 * 0.8 * 0.8 * 0.8 / 203.0)},
        TermCase{"BothSwitchRates",
                 {PARAM_SWITCHRATES, kSwitchExponential, {2.0, 2.0}},
                 2.0 * kExponential,
                 [](ModelParams& s) { s.covSwitchExp = 3.0; }},
        // Beta(3, 1) for the first omega, exponential for the third, free frequencies.
        TermCase{"Ny98",
                 {PARAM_OMEGA, kOmegaNy98 + 2, {0.5, 1.0, 2.0}, {1 / 6.0, 1 / 3.0, 0.5, 1, 2, 3}},
                 std::log(0.25) + kExponential + kDirichlet,
                 [](ModelParams& s) {
                   s.ny98omega1Beta = {3.0, 1.0};
                   // The third omega is 2, which gives kExponential.
                   s.ny98omega3Exp = 3.0;
                 }},
        TermCase{"M3",
                 {PARAM_OMEGA, kOmegaM3 + 1, {0.0, 0.5, 1.5}, {0, 0, 0, 0, 0, 0}},
                 std::log(36.0 / 81.0),
                 [](ModelParams& s) { s.codonCatFreqPr = "Fixed"; }},
        // Uniform for the beta classes, exponential for the gamma classes, fixed frequencies.
        TermCase{"M10",
                 {PARAM_OMEGA, kOmegaM10 + 3, {0.5, 1.5}, {0, 0, 0.4, 0.6, 0, 0, 1, 1, 2, 2}},
                 -2.0 * std::log(10.0) + 2.0 * kExponential,
                 [](ModelParams& s) {
                   // Leaves out the Dirichlet term, so the frequencies 0.4 and 0.6 don't matter.
                   s.codonCatFreqPr = "Fixed";
                   // Each of the two beta shapes has the density 1 / 10.
                   s.m10betaUni = {0.0, 10.0};
                   s.m10gammaPr = "Exponential";
                   // Both gamma shapes are 2, so each adds kExponential.
                   s.m10gammaExp = 3.0;
                 }},
        // One character with three states beside the frequencies of two beta categories.
        TermCase{"StandardCharacters",
                 {.type = PARAM_STATEFREQ,
                  .id = kSymDirExponentialMulti,
                  .values = {2.0},
                  .stdStateFreqs = {0.2, 0.8, 0.7, 0.3, 0.2, 0.3, 0.5},
                  .sympi = {{.offset = 4, .numStates = 3}}},
                 kExponential + std::log(120.0 * 0.2 * 0.3 * 0.5),
                 [](ModelParams& s) { s.symBetaExp = 3.0; }},
        TermCase{"Multipliers",
                 {PARAM_RATEMULT, kRateMultDirichlet, {1 / 6.0, 1 / 3.0, 0.5}, {1, 1, 1, 1, 2, 3}},
                 kDirichlet},
        TermCase{"AminoAcidModel",
                 {PARAM_AAMODEL, kAaModelMixed, {2.0}, {0, 0, -1.5, 0, 0, 0, 0, 0, 0, 0}},
                 -1.5}),
    [](const auto& test) { return test.param.name; });

TEST_F(PriorTermsTest, CountsTheTopologiesThatConstraintsAllow) {
  BenchModel model = UnrootedTree("((((1,2),3),(4,5)),6,7)");
  // Three terminals resolve in 3 ways and two in 1. With both clades taken as single terminals
  // beside 6 and 7, four remain, which have 3 unrooted trees: 3 * 1 * 3 = 9 in all.
  model.clades = {{{1, 2, 3}}, {{4, 5}}};
  MakeBenchModel(model);
  const Topologies topologies(7, NO);
  int allowed = 0;
  // Filters the listed topologies instead of using a formula, so the expected count is independent
  // of LnTopology.
  for (int i = 0; i < topologies.Count(); ++i) {
    const TreePtr tree = topologies.Make(i);
    if (HasClade(*tree, {1, 2, 3}) && HasClade(*tree, {4, 5})) ++allowed;
  }
  EXPECT_DOUBLE_EQ(LnPrior(), -std::log(allowed));
}

}  // namespace
}  // namespace kestrel
