#include <algorithm>
#include <cmath>

#include "kestrel/model/parameter_types.hpp"
#include "kestrel/numerics/prior_densities.hpp"
#include "kestrel/records/taxa.hpp"

// What lies behind the lengths of a clock tree: speciation, populations and clocks.
namespace kestrel {
namespace {

void DefineOneValue(Param& param, const char* column) {
  param.nValues = 1;
  param.paramHeader = {column};
}

struct Density {
  PriorDensity LnPriorProb;
  PriorRatio LnPriorRatio;
  std::span<const KesFlt> priorParams;
};
void SetDensity(Param& param, const Density& density) {
  param.LnPriorProb = density.LnPriorProb;
  param.LnPriorRatio = density.LnPriorRatio;
  param.priorParams = density.priorParams;
}

// Birth and death of lineages.

void DefineSpeciation(Param& param) {
  DefineOneValue(param, "lambda-mu");
  const ModelParams& settings = SettingsOf(param);
  SetPrior(param, settings.speciationPr,
           {{"Uniform", kSpeciationUniform}, {"Exponential", kSpeciationExponential}},
           kSpeciationFixed);
  if (param.paramId == kSpeciationUniform) LimitTo(settings.speciationUni, param);
}

Status StartSpeciation(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  row.values[0] = param.paramId == kSpeciationFixed ? SettingsOf(param).speciationFix
                                                    : std::clamp(1.0, param.min, param.max);
  return NO_ERROR;
}

void DefineExtinction(Param& param) {
  DefineOneValue(param, "mu/lambda");
  SetPrior(param, SettingsOf(param).extinctionPr, {{"Beta", kExtinctionBeta}}, kExtinctionFixed);
  if (param.paramId == kExtinctionBeta) LimitTo({0.0, 1.0}, param);
}

Status StartExtinction(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  row.values[0] = param.paramId == kExtinctionFixed ? SettingsOf(param).extinctionFix : 0.2;
  return NO_ERROR;
}

// Populations.

void DefinePopSize(Param& param) {
  const ModelParams& settings = SettingsOf(param);
  DefineOneValue(param, "Popsize");
  if (settings.topologyPr == "Speciestree" && settings.popVarPr == "Variable") {
    param.nValues = 2 * taxa.numSpecies - 1;  // by node of the species tree
  }
  SetPrior(param, settings.popSizePr,
           {{"Uniform", kPopSizeUniform},
            {"Gamma", kPopSizeGamma},
            {"Normal", kPopSizeNormal},
            {"Lognormal", kPopSizeLognormal}},
           kPopSizeFixed);
  param.printParam = param.printParam && param.nValues == 1;
  switch (param.paramId) {
    case kPopSizeUniform:
      LimitTo(settings.popSizeUni, param);
      return SetDensity(param, {LnPriorProbUniform, LnProbRatioUniform, settings.popSizeUni});
    case kPopSizeGamma:
      return SetDensity(param, {LnPriorProbGamma, LnProbRatioGamma, settings.popSizeGamma});
    case kPopSizeNormal:
      return SetDensity(
          param, {LnPriorProbTruncatedNormal, LnProbRatioTruncatedNormal, settings.popSizeNormal});
    case kPopSizeLognormal:
      return SetDensity(param,
                        {LnPriorProbLognormal, LnProbRatioLognormal, settings.popSizeLognormal});
    default:
      return SetDensity(param, {LnPriorProbFix, nullptr, {&settings.popSizeFix, 1}});
  }
}

KesFlt StartSize(const Param& param, Seed& seed) {
  const ModelParams& settings = SettingsOf(param);
  switch (param.paramId) {
    case kPopSizeUniform:
      return DrawUniform(settings.popSizeUni, seed);
    case kPopSizeGamma:
      return settings.popSizeGamma[0] / settings.popSizeGamma[1];
    case kPopSizeNormal:
      return settings.popSizeNormal[0];
    case kPopSizeLognormal:
      return std::exp(settings.popSizeLognormal[0]);
    default:
      return settings.popSizeFix;
  }
}

Status StartPopSize(const Param& param, const ParamRow& row, Seed& seed) {
  for (KesFlt& size : row.values) size = StartSize(param, seed);
  return NO_ERROR;
}

void DefineGrowth(Param& param) {
  const ModelParams& settings = SettingsOf(param);
  DefineOneValue(param, "growthRate");
  SetPrior(
      param, settings.growthPr,
      {{"Uniform", kGrowthUniform}, {"Exponential", kGrowthExponential}, {"Normal", kGrowthNormal}},
      kGrowthFixed);
  // Populations may shrink.
  if (param.paramId != kGrowthExponential) param.min = -kInfinity;
  if (param.paramId == kGrowthUniform) LimitTo(settings.growthUni, param);
}

Status StartGrowth(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  row.values[0] = param.paramId == kGrowthFixed ? SettingsOf(param).growthFix
                                                : std::clamp(0.0, param.min, param.max);
  return NO_ERROR;
}

// The clock, and how it varies.

void DefineClockRate(Param& param) {
  const ModelParams& settings = SettingsOf(param);
  DefineOneValue(param, "Clockrate");
  param.updatesTrees = YES;
  SetPrior(param, settings.clockRatePr,
           {{"Normal", kClockRateNormal},
            {"Lognormal", kClockRateLognormal},
            {"Gamma", kClockRateGamma},
            {"Exponential", kClockRateExponential}},
           kClockRateFixed);
  switch (param.paramId) {
    case kClockRateNormal:
      return SetDensity(param, {LnPriorProbNormal, LnProbRatioNormal, settings.clockRateNormal});
    case kClockRateLognormal:
      return SetDensity(param,
                        {LnPriorProbLognormal, LnProbRatioLognormal, settings.clockRateLognormal});
    case kClockRateGamma:
      return SetDensity(param, {LnPriorProbGamma, LnProbRatioGamma, settings.clockRateGamma});
    case kClockRateExponential:
      return SetDensity(
          param, {LnPriorProbExponential, LnProbRatioExponential, {&settings.clockRateExp, 1}});
    default:
      return SetDensity(param, {LnPriorProbFix, nullptr, {&settings.clockRateFix, 1}});
  }
}

KesFlt MeanClockRate(const Param& param) {
  const ModelParams& settings = SettingsOf(param);
  switch (param.paramId) {
    case kClockRateNormal:
      return settings.clockRateNormal[0];
    case kClockRateLognormal:
      return std::exp(settings.clockRateLognormal[0]);
    case kClockRateGamma:
      return settings.clockRateGamma[0] / settings.clockRateGamma[1];
    case kClockRateExponential:
      return 1.0 / settings.clockRateExp;
    default:
      return settings.clockRateFix;
  }
}

Status StartClockRate(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  row.values[0] = MeanClockRate(param);
  return NO_ERROR;
}

void DefineCppMultDev(Param& param) {
  DefineOneValue(param, "sigma_cpp");
  param.paramId = kCppMultDevFixed;
}

Status StartCppMultDev(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  row.values[0] = SettingsOf(param).cppMultDevFix;
  return NO_ERROR;
}

void DefineCppRate(Param& param) {
  DefineOneValue(param, "cppRate");
  SetPrior(param, SettingsOf(param).cppRatePr, {{"Exponential", kCppRateExponential}},
           kCppRateFixed);
}

Status StartCppRate(const Param& param, const ParamRow& row, Seed& seed) {
  const ModelParams& settings = SettingsOf(param);
  row.values[0] = param.paramId == kCppRateFixed ? settings.cppRateFix
                                                 : DrawExponential(settings.cppRateExp, seed);
  return NO_ERROR;
}

// The variance of a relaxed clock.
struct Variance {
  KesFlt fixed;
  std::array<KesFlt, 2> bounds;
  KesFlt rate;
};
KesFlt StartVariance(const std::string& prior, const Variance& numbers, Seed& seed) {
  if (prior == "Uniform") return DrawUniform(numbers.bounds, seed);
  return prior == "Exponential" ? DrawExponential(numbers.rate, seed) : numbers.fixed;
}

void DefineTk02Var(Param& param) {
  DefineOneValue(param, "tk02_var");
  const ModelParams& settings = SettingsOf(param);
  SetPrior(param, settings.tk02varPr,
           {{"Uniform", kTk02VarUniform}, {"Exponential", kTk02VarExponential}}, kTk02VarFixed);
  if (param.paramId == kTk02VarUniform) LimitTo(settings.tk02varUni, param);
}

Status StartTk02Var(const Param& param, const ParamRow& row, Seed& seed) {
  const ModelParams& s = SettingsOf(param);
  row.values[0] = StartVariance(s.tk02varPr, {s.tk02varFix, s.tk02varUni, s.tk02varExp}, seed);
  return NO_ERROR;
}

void DefineIgrVar(Param& param) {
  DefineOneValue(param, "igrvar");
  const ModelParams& settings = SettingsOf(param);
  SetPrior(param, settings.igrvarPr,
           {{"Uniform", kIgrVarUniform}, {"Exponential", kIgrVarExponential}}, kIgrVarFixed);
  if (param.paramId == kIgrVarUniform) LimitTo(settings.igrvarUni, param);
}

Status StartIgrVar(const Param& param, const ParamRow& row, Seed& seed) {
  const ModelParams& s = SettingsOf(param);
  row.values[0] = StartVariance(s.igrvarPr, {s.igrvarFix, s.igrvarUni, s.igrvarExp}, seed);
  return NO_ERROR;
}

// Relaxed clocks have effective branch lengths, the sub-values, by node index.

void DefineCppEvents(Param& param) {
  param.paramId = kCppEvents;
  param.nSubValues = param.nEventNodes = 2 * localTaxa.numLocalTaxa;
  param.paramHeader = {"cppEvents"};
}

void DefineBranchRates(Param& param, int id, const char* column) {
  param.paramId = id;
  param.nValues = param.nSubValues = 2 * localTaxa.numLocalTaxa;
  param.paramHeader = {column};
}
void DefineTk02BranchRates(Param& param) {
  DefineBranchRates(param, kTk02BranchRates, "tk02_branchrates");
}
void DefineIgrBranchLens(Param& param) {
  DefineBranchRates(param, kIgrBranchLens, "ibr_branchlens");
}

}  // namespace

const ParamDefinition speciationParam = {"Lambda-mu", "Speciation rate", 0.0,
                                         kInfinity,   DefineSpeciation,  StartSpeciation};
const ParamDefinition extinctionParam = {"Mu/lambda", "Extinction rate", 0.0,
                                         kInfinity,   DefineExtinction,  StartExtinction};
const ParamDefinition popSizeParam = {"Popsize",     "Coalescent process population size parameter",
                                      1e-25F,        kInfinity,
                                      DefinePopSize, StartPopSize};
const ParamDefinition growthParam = {
    "R_pop", "Population growth rate", 0.0, kInfinity, DefineGrowth, StartGrowth};
const ParamDefinition clockRateParam = {"Clockrate", "Base rate of clock", 1e-25F,
                                        kInfinity,   DefineClockRate,      StartClockRate};
const ParamDefinition cppMultDevParam = {"Sigma_cpp",
                                         "Standard deviation (log) of CPP rate multipliers",
                                         0.0,
                                         kInfinity,
                                         DefineCppMultDev,
                                         StartCppMultDev};
const ParamDefinition cppRateParam = {
    "Lambda_cpp",  "Rate of rate-multiplying compound Poisson process",
    0.0,           kInfinity,
    DefineCppRate, StartCppRate};
const ParamDefinition cppEventsParam = {
    "Cpp",  "Events of rate-multiplying compound Poisson process", 1e-6, kInfinity, DefineCppEvents,
    nullptr};
const ParamDefinition tk02VarParam = {
    "TK02var",     "Variance of lognormal distribution of branch rates",
    0.0,           kInfinity,
    DefineTk02Var, StartTk02Var};
const ParamDefinition tk02BranchRatesParam = {"TK02branchrates",
                                              "Branch rates of tk02 relaxed clock",
                                              1e-6F,
                                              100.0,
                                              DefineTk02BranchRates,
                                              nullptr};
const ParamDefinition igrVarParam = {"Igrvar",     "Variance increase of igr model branch lenths",
                                     1e-6,         kInfinity,
                                     DefineIgrVar, StartIgrVar};
const ParamDefinition igrBranchLensParam = {
    "Igrbranchlens", "Branch lengths of relaxed clock", 0.0, kInfinity, DefineIgrBranchLens,
    nullptr};

}  // namespace kestrel
