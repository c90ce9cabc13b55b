#include <algorithm>

#include "common/format.hpp"
#include "kestrel/model/parameter_types.hpp"

// Rates that vary over sites and divisions.
namespace kestrel {
namespace {

void DefineShape(Param& param) {
  const ModelParams& settings = SettingsOf(param);
  param.nValues = 1;
  param.nSubValues = settings.numGammaCats;  // the rates of the categories
  SetPrior(param, settings.shapePr,
           {{"Uniform", kShapeUniform}, {"Exponential", kShapeExponential}}, kShapeFixed);
  if (param.paramId == kShapeUniform) LimitTo(settings.shapeUni, param);
  param.paramHeader = {"alpha"};
}

Status StartShape(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  const ModelParams& settings = SettingsOf(param);
  const auto& [lowest, highest] = settings.shapeUni;
  KesFlt& shape = row.values[0];
  shape = param.paramId == kShapeFixed ? settings.shapeFix : 100.0;
  if (param.paramId == kShapeUniform && (shape < lowest || shape > highest)) {
    shape = (lowest + highest) / 2.0;
  }
  return NO_ERROR;
}

void DefinePinvar(Param& param) {
  param.nValues = 1;
  const ModelParams& settings = SettingsOf(param);
  SetPrior(param, settings.pInvarPr, {{"Uniform", kPinvarUniform}}, kPinvarFixed);
  if (param.paramId == kPinvarUniform) LimitTo(settings.pInvarUni, param);
  param.paramHeader = {"pinvar"};
}

Status StartPinvar(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  row.values[0] = param.paramId == kPinvarFixed ? SettingsOf(param).pInvarFix : param.min;
  return NO_ERROR;
}

void DefineCorrelation(Param& param) {
  const ModelParams& settings = SettingsOf(param);
  param.nValues = 1;
  // How likely a category is followed by another.
  for (const int count : CategoryCounts(param)) param.nSubValues += count * count;
  SetPrior(param, settings.rateCorrPr, {{"Uniform", kCorrelationUniform}}, kCorrelationFixed);
  if (param.paramId == kCorrelationUniform) LimitTo(settings.rateCorrUni, param);
  param.paramHeader = {"rho"};
  analysis.chainHasAdgamma = YES;
}

Status StartCorrelation(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  row.values[0] = param.paramId == kCorrelationFixed ? SettingsOf(param).rateCorrFix
                                                     : std::clamp(0.0, param.min, param.max);
  return NO_ERROR;
}

void DefineSwitchRates(Param& param) {
  param.nValues = 2;
  const ModelParams& settings = SettingsOf(param);
  SetPrior(param, settings.covSwitchPr,
           {{"Uniform", kSwitchUniform}, {"Exponential", kSwitchExponential}}, kSwitchFixed);
  if (param.paramId == kSwitchUniform) LimitTo(settings.covSwitchUni, param);
  param.paramHeader = {"s(off->on)", "s(on->off)"};
}

Status StartSwitchRates(const Param& param, const ParamRow& row, Seed& seed) {
  const ModelParams& settings = SettingsOf(param);
  std::ranges::copy(settings.covSwitchFix, row.values.begin());
  for (KesFlt& rate : row.values) {
    if (param.paramId == kSwitchUniform) rate = DrawUniform(settings.covSwitchUni, seed);
    if (param.paramId == kSwitchExponential) rate = DrawExponential(settings.covSwitchExp, seed);
  }
  return NO_ERROR;
}

// Multipliers have a value for each division. The sub-values are the weights of the divisions, then
// the parameters of the Dirichlet prior.

void DefineMultipliers(Param& param, const char* columnForm) {
  param.nValues = static_cast<int>(param.relParts.size());
  param.nSubValues = 2 * param.nValues;
  for (const int division : param.relParts) {
    param.paramHeader.push_back(common::Format("%s{%d}", columnForm, division + 1));
  }
}

void StartMultipliers(const Param& param, const ParamRow& row) {
  std::ranges::fill(row.values, 1.0);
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

Status StartGeneTreeRate(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  StartMultipliers(param, row);
  return NO_ERROR;
}

}  // namespace

const ParamDefinition shapeParam = {"Alpha",     "Shape of scaled gamma distribution of site rates",
                                    1e-6,        200.0,
                                    DefineShape, StartShape};
const ParamDefinition pInvarParam = {
    "Pinvar", "Proportion of invariable sites", 0.0, 1.0, DefinePinvar, StartPinvar};
const ParamDefinition correlationParam = {"Rho",
                                          "Autocorrelation of gamma distribution of site rates",
                                          -1.0,
                                          1.0,
                                          DefineCorrelation,
                                          StartCorrelation};
const ParamDefinition switchRatesParam = {
    "s_cov", "Switch rates of covarion model", 0.0, kInfinity, DefineSwitchRates, StartSwitchRates};
const ParamDefinition rateMultParam = {
    "Ratemultiplier", "Partition-specific rate multiplier", 0.0, kInfinity, DefineRateMult,
    StartRateMult};
const ParamDefinition geneTreeRateParam = {
    "Generatemult",   "Gene-specific rate multiplier", 0.0, kInfinity, DefineGeneTreeRate,
    StartGeneTreeRate};

}  // namespace kestrel
