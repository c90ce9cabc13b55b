/*
 * Defines the parameters for rate variation over sites and divisions. Each ParamDefinition at the
 * end joins a name and a range with two functions: one sets the parameter's layout, such as its
 * numbers of values and sub-values, and the other fills a row of that layout with start values.
 * The layout must therefore be defined first. The two kinds of multipliers share their helpers.
 */
#include <algorithm>

#include "common/format.hpp"
#include "kestrel/model/parameter_types.hpp"

// Rates that vary over sites and divisions.
namespace kestrel {
namespace {

void DefineShape(Param& param) {
  DefineValue(param);
  param.nSubValues = SettingsOf(param).numGammaCats;  // the rates of the categories
}

Status StartShape(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  const Prior prior = PriorOf(param);
  KesFlt& shape = row.values[0];
  // Starts at 100 whatever the seed, unless the prior fixes the shape.
  shape = prior.Is(kFixed) ? prior.numbers[0] : 100.0;
  if (prior.Is(kUniform) && (shape < prior.numbers[0] || shape > prior.numbers[1])) {
    // A uniform prior that excludes 100 starts in its middle: a range from 0 to 50 gives 25, while
    // one from 0 to 200 keeps 100.
    shape = (prior.numbers[0] + prior.numbers[1]) / 2.0;
  }
  return NO_ERROR;
}

void DefineCorrelation(Param& param) {
  DefineValue(param);
  // How likely a category is followed by another.
  for (const int count : CategoryCounts(param)) param.nSubValues += count * count;
  analysis.chainHasAdgamma = YES;
}

void DefineSwitchRates(Param& param) {
  param.nValues = 2;
  // Both rates share one prior, and LnPriorTerm adds up a density for each.
  SetPrior(param, PriorOf(param));
  param.paramHeader = {"s(off->on)", "s(on->off)"};
}

Status StartSwitchRates(const Param& param, const ParamRow& row, Seed& seed) {
  const Prior prior = PriorOf(param);
  if (!prior.Is(kFixed)) return StartByPrior(param, row, seed);
  // The prior must not fix more than two numbers, as the row has room for two.
  std::ranges::copy(prior.numbers, row.values.begin());
  return NO_ERROR;
}

// Multipliers have a value for each division. The sub-values are the weights of the divisions, then
// the parameters of the Dirichlet prior.

void DefineMultipliers(Param& param, const char* columnForm) {
  param.nValues = static_cast<int>(param.relParts.size());
  param.nSubValues = 2 * param.nValues;
  for (const int division : param.relParts) {
    // Divisions count from 0 inside and from 1 in the headers, so the first column is "m{1}" for
    // the form "m".
    param.paramHeader.push_back(common::Format("%s{%d}", columnForm, division + 1));
  }
}

void StartMultipliers(const Param& param, const ParamRow& row) {
  std::ranges::fill(row.values, 1.0);
  // Half the sub-values are weights, so three divisions with six sub-values take three rounds. A
  // fixed multiplier has none and just keeps its value of 1.
  for (int k = 0; 2 * k < param.nSubValues; ++k) {
    row.subValues[k] = modelSettings[param.relParts[k]].numDivChars;
    row.subValues[param.nValues + k] = 1.0;
  }
}

void DefineRateMult(Param& param) {
  DefineMultipliers(param, "m");
  param.paramId = kRateMultDirichlet;
  param.printParam = YES;
  // A division that has its branch lengths to itself needs no multiplier.
  if (SettingsOf(param).ratePr != "Fixed" && param.nValues > 1) return;
  param.paramId = kRateMultFixed;
  param.printParam = NO;
  param.nValues = 1;
  param.nSubValues = 0;
}

Status StartRateMult(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  // Has to come first, as it sets the Dirichlet parameters to 1 and would overwrite those from the
  // settings.
  StartMultipliers(param, row);
  for (int k = 0; 2 * k < param.nSubValues; ++k) {
    row.subValues[param.nValues + k] = modelParams[param.relParts[k]].ratePrDir;
  }
  return NO_ERROR;
}

void DefineGeneTreeRate(Param& param) {
  DefineMultipliers(param, "g_m");
  param.paramId = kGeneTreeRate;
  param.printParam = YES;
}

// Keeps the Dirichlet parameters at 1, a flat prior over the multipliers.
Status StartGeneTreeRate(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  StartMultipliers(param, row);
  return NO_ERROR;
}

}  // namespace

// The upper limit of 200 leaves room for the usual start at 100.
const ParamDefinition shapeParam = {"Alpha",     "Shape of scaled gamma distribution of site rates",
                                    1e-6,        200.0,
                                    DefineShape, StartShape,
                                    &kShapePr,   "alpha"};
const ParamDefinition pInvarParam = {
    "Pinvar", "Proportion of invariable sites", 0.0, 1.0, DefineValue, StartNear, &kPinvarPr,
    "pinvar"};
const ParamDefinition correlationParam = {"Rho",
                                          "Autocorrelation of gamma distribution of site rates",
                                          -1.0,
                                          1.0,
                                          DefineCorrelation,
                                          StartNear,
                                          &kRateCorrPr,
                                          "rho"};
// Has no column header here because DefineSwitchRates sets one for each of the two rates.
const ParamDefinition switchRatesParam = {"s_cov",
                                          "Switch rates of covarion model",
                                          0.0,
                                          kInfinity,
                                          DefineSwitchRates,
                                          StartSwitchRates,
                                          &kCovSwitchPr};
// Names no prior: LnMultipliers finds the Dirichlet parameters in the sub-values instead.
const ParamDefinition rateMultParam = {
    "Ratemultiplier", "Partition-specific rate multiplier", 0.0, kInfinity, DefineRateMult,
    StartRateMult};
const ParamDefinition geneTreeRateParam = {
    "Generatemult",   "Gene-specific rate multiplier", 0.0, kInfinity, DefineGeneTreeRate,
    StartGeneTreeRate};

}  // namespace kestrel
