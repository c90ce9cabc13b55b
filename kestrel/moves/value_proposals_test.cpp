/*
 * Runs proposals for single model parameters without data and compares the samples with the prior.
 * A ValueCase brings the move, the start values, the prior and a function that picks one number
 * from the parameter's row; one shared test body then compares the mean and the mean square of
 * that number with exact values. The mean square matters because a wrong proposal ratio can leave
 * the mean in place and still distort the spread. Two separate tests cover a hyperparameter that
 * is sampled together with its frequencies, and the choice among amino acid models.
 */
#include <cmath>

#include <gtest/gtest.h>

#include "kestrel/moves/omega.hpp"
#include "kestrel/moves/substitution.hpp"
#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

// One parameter, and what the prior says about one of its numbers.
struct ValueCase {
  std::string name;
  MoveFunction function;
  KesFlt tuning;  // bold, so that the steps meet the bounds
  BenchParam param;
  // Called for every entry of modelParams once the bench exists and before it runs.
  void (*setPrior)(ModelParams& settings);
  // Picks the number to compare, or turns the row into one whose distribution is known, such as a
  // share instead of a ratio.
  KesFlt (*number)(const ParamRow& row);
  KesFlt mean;
  // The mean of the squared number, not its variance: for a uniform prior from 0 to 3 it is 3.0,
  // while the variance is 0.75.
  KesFlt meanSquare;
  // Cases with the M10 model lower this to 50'000.
  int tries = 200'000;
};

class ValueProposalTest : public testing::TestWithParam<ValueCase> {};

TEST_P(ValueProposalTest, SamplesThePrior) {
  const ValueCase& values = GetParam();
  MoveBench bench({.params = {values.param}});
  for (ModelParams& settings : modelParams) values.setPrior(settings);
  bench.Use(values.function, values.param.type, {values.tuning});
  // Builds the row from the sampled state, not from the start values. The two empty members are
  // ones that the functions below do not read. It refers to the local test case, which outlives
  // the run.
  const auto number = [&](const ChainState& state) {
    const Param& param = params[0];
    return values.number({GetParamVals(param, 0, state.Copy()),
                          GetParamSubVals(param, 0, state.Copy()),
                          {},
                          GetParamStdStateFreqs(param, 0, state.Copy()),
                          {}});
  };
  bench.ExpectMean("mean", number, values.mean);
  bench.ExpectMean(
      "square", [number](const ChainState& state) { return std::pow(number(state), 2); },
      values.meanSquare);
  bench.Run(values.tries);
}

// These functions take the first element, so the case expects the moments of the first share or
// value.
KesFlt FirstValue(const ParamRow& row) { return row.values[0]; }
KesFlt FirstSubValue(const ParamRow& row) { return row.subValues[0]; }
KesFlt FirstStandardFreq(const ParamRow& row) { return row.stdStateFreqs[0]; }
// Turns a ratio r of two Dirichlet shares back into the first share, r / (1 + r). With the
// parameters 2 and 3 that share has the mean 2 / 5 = 0.4 and the mean square 2 * 3 / (5 * 6) =
// 0.2.
KesFlt Proportion(const ParamRow& row) { return row.values[0] / (1.0 + row.values[0]); }

const BenchParam kRevmat = {PARAM_REVMAT, kRevmatDirichlet, {0.1, 0.2, 0.2, 0.2, 0.1, 0.2}};
// The parameters add up to 10, so the first rate has the mean 3 / 10 and the mean square 3 * 4 /
// (10 * 11). The unequal parameters also reveal a proposal that mixes up the rates.
void SetRevmat(ModelParams& settings) { settings.revMatDir = {3.0, 2.0, 2.0, 1.0, 1.0, 1.0}; }

// The values are the Dirichlet parameters, with the sum 5, and the second list holds the
// frequencies themselves. The first frequency therefore has the mean 2 / 5 and the mean square 2 *
// 3 / (5 * 6).
const BenchParam kStateFreqs = {
    PARAM_STATEFREQ, kStateFreqDirichlet, {2.0, 1.0, 1.0, 1.0}, {0.25, 0.25, 0.25, 0.25}};
// For cases whose prior is already in the parameter's own values, or that rely on the settings as
// the bench leaves them.
void SetNothing(ModelParams& /*settings*/) {}

// Three frequencies under a symmetric Dirichlet distribution with the parameter 2.0, which add up
// to 6: the mean is 2 / 6 and the mean square 2 * 3 / (6 * 7).
const BenchParam kStandardFreqs = {.type = PARAM_STATEFREQ,
                                   .id = kSymDirFixedMulti,
                                   .values = {2.0},
                                   .stdStateFreqs = {0.2, 0.3, 0.5},
                                   .sympi = {{0, 3, 0}}};

// The start value 1.0 is also the lower bound of the uniform case, so that chain begins at the
// edge of its range.
BenchParam Shape(int id) { return {PARAM_SHAPE, id, {1.0}, {1.0, 1.0, 1.0, 1.0}}; }

// The second list holds the sizes of the two divisions, 100 and 300, and then their Dirichlet
// parameters, 2 and 3. Rates weighted by size average 1, so the first rate is 400 / 100 = 4 times
// its Dirichlet share: the mean is 4 * 0.4 = 1.6 and the mean square 16 * 0.2 = 3.2. The case with
// an empty division expects the same numbers, which holds when that division's parameter is left
// out of the sum; counted in, it would give 4 * 2 / 6 = 1.33.
BenchParam Multipliers(int type, int id) {
  return {.type = type,
          .id = id,
          .values = {1.0, 1.0},
          .subValues = {100.0, 300.0, 2.0, 3.0},
          .divisions = {0, 1}};
}

void SetOmega(ModelParams& settings) { settings.omegaDir = {2.0, 3.0}; }

// Omegas of sites under purifying, neutral and positive selection, with their frequencies.
BenchParam Ny98(int priorOfPositive) {
  // The cases use 0 for a uniform and 1 for an exponential prior of the positive omega. The second
  // list starts with the three frequencies, followed by their Dirichlet parameters 2, 1 and 1,
  // which give the first frequency the mean 2 / 4 and the mean square 2 * 3 / (4 * 5) = 0.3.
  return {PARAM_OMEGA,
          kOmegaNy98 + 2 * priorOfPositive,
          {0.5, 1.0, 2.0},
          {0.3, 0.3, 0.4, 2.0, 1.0, 1.0}};
}
// Positive omegas start at 1. With the exponential prior the value is 1 plus an exponential number
// of mean 1, so the mean is 2 and the mean square 1 + 2 + 2 = 5.
KesFlt Positive(const ParamRow& row) { return row.values[2]; }

// A ratio of neighbours lies between 0 and 1 as long as the omegas stay in order. Its mean is 1
// less the integral of 3 * r / (2 + r) over that range, 6 * ln(1.5) - 2 = 0.43.
KesFlt SmallestOfNext(const ParamRow& row) { return row.values[0] / row.values[1]; }

// One class from each distribution.
const BenchParam kM10 = {
    PARAM_OMEGA, kOmegaM10, {0.5, 1.5}, {0.5, 0.5, 0.5, 0.5, 2.0, 3.0, 1.0, 1.0, 1.0, 1.0}};
// One category from each distribution keeps the model small. The bounds here are for the shapes;
// the cases read one beta shape, at index 6, and one gamma shape, at index 9. For beta the floor
// of 0.05 replaces the bound 0, which makes the mean (0.05 + 2) / 2 = 1.025.
void SetM10(ModelParams& settings) {
  settings.numM10BetaCats = 1;
  settings.m10betaUni = {0.0, 2.0};
  settings.m10gammaUni = {1.0, 4.0};
}

// Means of squares: (a^2 + a*b + b^2) / 3 between bounds a and b, 2 / rate^2 for exponential
// priors, a * (a + 1) / (A * (A + 1)) for one of several Dirichlet shares with the sum A.
INSTANTIATE_TEST_SUITE_P(
    Proposals, ValueProposalTest,
    testing::Values(
        ValueCase{"Tratio",
                  Move_Tratio_Dir,
                  3.0,
                  {PARAM_TRATIO, kTratioBeta, {1.0}},
                  [](ModelParams& settings) {
                    settings.tratioBeta = {2.0, 3.0};
                  },
                  Proportion,
                  0.4,
                  0.2},
        ValueCase{"RevmatDirichlet", Move_Revmat_Dir, 4.0, kRevmat, SetRevmat, FirstValue, 0.3,
                  12.0 / 110.0},
        ValueCase{"RevmatSlider", Move_Revmat_Slider, 1.0, kRevmat, SetRevmat, FirstValue, 0.3,
                  12.0 / 110.0},
        ValueCase{"FrequenciesDirichlet", Move_Statefreqs, 2.0, kStateFreqs, SetNothing,
                  FirstSubValue, 0.4, 6.0 / 30.0},
        ValueCase{"FrequenciesSlider", Move_Statefreqs_Slider, 1.0, kStateFreqs, SetNothing,
                  FirstSubValue, 0.4, 6.0 / 30.0},
        ValueCase{"MultistateFrequencies", Move_StatefreqsSymDirMultistate, 4.0, kStandardFreqs,
                  SetNothing, FirstStandardFreq, 1.0 / 3.0, 6.0 / 42.0},
        ValueCase{"ExponentialSymDir",
                  Move_Beta,
                  5.0,
                  {PARAM_STATEFREQ, kSymDirExponential, {1.0}},
                  [](ModelParams& settings) { settings.symBetaExp = 2.0; },
                  FirstValue,
                  0.5,
                  0.5},
        ValueCase{"UniformSymDir",
                  Move_Beta,
                  5.0,
                  {PARAM_STATEFREQ, kSymDirUniform, {1.0}},
                  [](ModelParams& settings) {
                    settings.symBetaUni = {0.0, 3.0};
                  },
                  FirstValue,
                  1.5,
                  3.0},
        ValueCase{"ExponentialShape", Move_GammaShape_M, 5.0, Shape(kShapeExponential),
                  [](ModelParams& settings) { settings.shapeExp = 2.0; }, FirstValue, 0.5, 0.5},
        ValueCase{"UniformShape", Move_GammaShape_M, 5.0, Shape(kShapeUniform),
                  [](ModelParams& settings) {
                    settings.shapeUni = {1.0, 4.0};
                  },
                  FirstValue, 2.5, 7.0},
        ValueCase{"Pinvar",
                  Move_Pinvar,
                  1.0,
                  {PARAM_PINVAR, kPinvarUniform, {0.3}},
                  [](ModelParams& settings) {
                    // The mean square is (0.04 + 0.16 + 0.64) / 3 = 0.28.
                    settings.pInvarUni = {0.2, 0.8};
                  },
                  FirstValue,
                  0.5,
                  0.28},
        ValueCase{"Correlation",
                  Move_Adgamma,
                  2.0,
                  {PARAM_CORRELATION, kCorrelationUniform, {0.0}, std::vector<KesFlt>(16)},
                  [](ModelParams& settings) {
                    // The range is lopsided on purpose of the numbers: its mean is 0.25, and the
                    // mean square (0.25 - 0.5 + 1) / 3 is 0.25 as well.
                    settings.rateCorrUni = {-0.5, 1.0};
                  },
                  FirstValue,
                  0.25,
                  0.25},
        ValueCase{"SwitchRateSlider",
                  Move_SwitchRate,
                  2.0,
                  {PARAM_SWITCHRATES, kSwitchUniform, {1.0, 1.0}},
                  [](ModelParams& settings) {
                    settings.covSwitchUni = {0.0, 3.0};
                  },
                  FirstValue,
                  1.5,
                  3.0},
        // Not below 0.01.
        ValueCase{"SwitchRateMultiplier",
                  Move_SwitchRate_M,
                  5.0,
                  {PARAM_SWITCHRATES, kSwitchExponential, {1.0, 1.0}},
                  [](ModelParams& settings) { settings.covSwitchExp = 2.0; },
                  FirstValue,
                  0.51,
                  0.5101},
        ValueCase{"DivisionRatesDirichlet", Move_RateMult_Dir, 0.01,
                  Multipliers(PARAM_RATEMULT, kRateMultDirichlet), SetNothing, FirstValue, 1.6,
                  3.2},
        ValueCase{"DivisionRatesSlider", Move_RateMult_Slider, 1.0,
                  Multipliers(PARAM_RATEMULT, kRateMultDirichlet), SetNothing, FirstValue, 1.6,
                  3.2},
        ValueCase{"DivisionWithoutSites",
                  Move_RateMult_Slider,
                  1.0,
                  {.type = PARAM_RATEMULT,
                   .id = kRateMultDirichlet,
                   .values = {1.0, 1.0, 1.0},
                   .subValues = {100.0, 0.0, 300.0, 2.0, 1.0, 3.0},
                   .divisions = {0, 1, 2}},
                  SetNothing,
                  FirstValue,
                  1.6,
                  3.2},
        ValueCase{"GeneRates", Move_GeneRate_Dir, 4.0,
                  Multipliers(PARAM_GENETREERATE, kGeneTreeRate), SetNothing, FirstValue, 1.6, 3.2},
        ValueCase{"OmegaSlider",
                  Move_Omega,
                  3.0,
                  {PARAM_OMEGA, kOmegaDirichlet, {1.0}},
                  SetOmega,
                  Proportion,
                  0.4,
                  0.2},
        ValueCase{"OmegaMultiplier",
                  Move_Omega_M,
                  3.0,
                  {PARAM_OMEGA, kOmegaDirichlet, {1.0}},
                  SetOmega,
                  Proportion,
                  0.4,
                  0.2},
        ValueCase{"PurifyingOmega", Move_OmegaPur, 1.0, Ny98(1),
                  [](ModelParams& settings) {
                    settings.ny98omega1Beta = {2.0, 3.0};
                  },
                  FirstValue, 0.4, 0.2},
        ValueCase{"ExponentialPositiveOmega", Move_OmegaPos, 3.0, Ny98(1), SetNothing, Positive,
                  2.0, 5.0},
        ValueCase{"UniformPositiveOmega", Move_OmegaPos, 3.0, Ny98(0),
                  [](ModelParams& settings) {
                    settings.ny98omega3Pr = "Uniform";
                    // The prior reaches below 1, but a positive omega may not. The expected
                    // numbers are those of the range from 1 to 4: the mean is 2.5 and the mean
                    // square (1 + 4 + 16) / 3 = 7, where 0.5 as the lower bound would give a mean
                    // of 2.25.
                    settings.ny98omega3Uni = {0.5, 4.0};
                  },
                  Positive, 2.5, 7.0},
        // The distribution of the ratio is 3 * r / (2 + r).
        ValueCase{"OrderedOmegas",
                  Move_OmegaM3,
                  10.0,
                  {PARAM_OMEGA, kOmegaM3, {0.1, 1.0, 3.0}, {0.3, 0.3, 0.4, 1.0, 1.0, 1.0}},
                  SetNothing,
                  SmallestOfNext,
                  6.0 * std::log(1.5) - 2.0,
                  10.0 - 24.0 * std::log(1.5)},
        ValueCase{"OmegaFrequencies", Move_OmegaCat, 4.0, Ny98(1), SetNothing, FirstSubValue, 0.5,
                  0.3},
        ValueCase{"M10Frequencies", Move_OmegaCat, 4.0, kM10, SetM10,
                  [](const ParamRow& row) { return row.subValues[2]; }, 0.4, 0.2, 50'000},
        // Shapes are 0.05 at least.
        ValueCase{"M10Beta", Move_OmegaBeta_M, 4.0, kM10, SetM10,
                  [](const ParamRow& row) { return row.subValues[6]; }, 1.025, 1.3675, 50'000},
        ValueCase{"M10Gamma", Move_OmegaGamma_M, 4.0, kM10, SetM10,
                  [](const ParamRow& row) { return row.subValues[9]; }, 2.5, 7.0, 50'000}),
    [](const auto& test) { return test.param.name; });

TEST(SymmetricDirichletTest, HyperparameterAgreesWithTheFrequencies) {
  BenchParam freqs = kStandardFreqs;
  freqs.id = kSymDirUniformMulti;
  MoveBench bench({.params = {freqs}});
  modelParams[0].symBetaUni = {1.0, 4.0};
  // The two moves take turns on the hyperparameter and on the frequencies that depend on it. Over
  // the joint prior the hyperparameter keeps its own uniform distribution from 1 to 4, with the
  // mean 2.5; a ratio that ignored the density of the frequencies would shift it.
  bench.Use(Move_Beta, PARAM_STATEFREQ, {2.0});
  bench.Use(Move_StatefreqsSymDirMultistate, PARAM_STATEFREQ, {8.0});
  bench.ExpectMean("hyperparameter", bench.ValueOf(PARAM_STATEFREQ), 2.5);
  bench.Run();
}

TEST(AminoAcidModelTest, IsPickedByItsPriorProbability) {
  // Prior probabilities of ten models; they add up to 1 and are the very shares expected of the
  // samples.
  std::vector<KesFlt> shares = {0.2, 0.1, 0.05, 0.05, 0.1, 0.1, 0.1, 0.1, 0.05, 0.15};
  std::vector<KesFlt> lnShares;
  // The parameter holds the logarithms of the probabilities, while the check takes the
  // probabilities.
  for (const KesFlt share : shares) lnShares.push_back(std::log(share));
  MoveBench bench(
      {.params = {{PARAM_AAMODEL, kAaModelMixed, {0.0}, lnShares},
                  {PARAM_STATEFREQ, kStateFreqOfModel, {}, std::vector<KesFlt>(20, 0.05)}}});
  bench.Use(Move_Aamodel, PARAM_AAMODEL);
  const auto model = bench.ValueOf(PARAM_AAMODEL);
  bench.ExpectShares(
      "model", [model](const ChainState& state) { return static_cast<int>(model(state)); }, shares);
  bench.Run();
}

}  // namespace
}  // namespace kestrel
