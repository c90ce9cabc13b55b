#pragma once

namespace kestrel {

// What a parameter is.
enum ParamType {
  PARAM_TRATIO = 0,
  PARAM_REVMAT = 1,
  PARAM_OMEGA = 2,
  PARAM_STATEFREQ = 3,
  PARAM_SHAPE = 4,
  PARAM_PINVAR = 5,
  PARAM_CORRELATION = 6,
  PARAM_SWITCHRATES = 7,
  PARAM_RATEMULT = 8,
  PARAM_TOPOLOGY = 9,
  PARAM_BRLENS = 10,
  PARAM_SPECRATE = 11,
  PARAM_EXTRATE = 12,
  PARAM_POPSIZE = 13,
  PARAM_AAMODEL = 14,
  // 15 and 16 are the Brownian motion of continuous data, which has no parameters yet.
  PARAM_GROWTH = 17,
  PARAM_CPPMULTDEV = 18,
  PARAM_CPPRATE = 19,
  PARAM_TK02VAR = 20,
  PARAM_CPPEVENTS = 21,
  PARAM_TK02BRANCHRATES = 22,
  PARAM_IGRVAR = 23,
  PARAM_IGRBRANCHLENS = 24,
  PARAM_CLOCKRATE = 25,
  PARAM_SPECIESTREE = 26,
  PARAM_GENETREERATE = 27,
};
inline constexpr int kParamTypes = 28;

// What a parameter is together with its prior: kinds of proposals name the ids that they serve.
enum ParamId {
  kTratioBeta = 1,
  kTratioFixed = 2,
  kRevmatDirichlet = 3,
  kRevmatFixed = 4,
  kOmegaDirichlet = 5,
  kOmegaFixed = 6,

  // Frequencies of standard characters: the hyperprior, for characters with two states and with
  // more.
  kSymDirUniform = 7,
  kSymDirUniformMulti = 8,
  kSymDirExponential = 9,
  kSymDirExponentialMulti = 10,
  kSymDirFixed = 11,
  kSymDirFixedMulti = 12,
  kSymDirEqual = 13,  // equal frequencies

  kStateFreqDirichlet = 14,
  kStateFreqUser = 15,
  kStateFreqEmpirical = 16,
  kStateFreqEqual = 17,
  kStateFreqOfModel = 18,  // those of a fixed amino-acid model

  kShapeUniform = 19,
  kShapeExponential = 20,
  kShapeFixed = 21,
  kPinvarUniform = 22,
  kPinvarFixed = 23,
  kCorrelationUniform = 24,
  kCorrelationFixed = 25,
  kSwitchUniform = 26,
  kSwitchExponential = 27,
  kSwitchFixed = 28,
  kRateMultDirichlet = 29,
  kRateMultFixed = 30,

  // Topologies. "Many": several parameters of branch lengths share the topology.
  kTopologyUniform = 34,
  kTopologyUniformMany = 35,
  kTopologyConstrained = 36,
  kTopologyConstrainedMany = 37,
  kTopologyFixed = 38,
  kTopologyFixedMany = 39,
  kClockTopologyUniform = 40,
  kClockTopologyConstrained = 41,
  kClockTopologyFixed = 42,
  kCalibratedTopologyUniform = 43,
  kCalibratedTopologyConstrained = 44,
  kCalibratedTopologyFixed = 45,
  kParsimonyTopologyUniform = 46,
  kParsimonyTopologyConstrained = 47,
  kParsimonyTopologyFixed = 48,
  kRelaxedTopologyUniform = 117,
  kRelaxedTopologyConstrained = 118,
  kRelaxedTopologyFixed = 119,
  kRelaxedCalibratedTopologyUniform = 121,
  kRelaxedCalibratedTopologyConstrained = 122,
  kRelaxedCalibratedTopologyFixed = 123,
  kTopologyOfGeneTree = 124,

  kBrlensUniform = 49,
  kBrlensExponential = 50,
  kBrlensFixed = 51,
  kBrlensClockUniform = 52,
  kBrlensClockCoalescence = 53,
  kBrlensClockBirthDeath = 54,
  kBrlensClockFixed = 55,
  kBrlensClockSpeciesTree = 56,
  kBrlensParsimony = 57,

  kSpeciationUniform = 60,
  kSpeciationExponential = 61,
  kSpeciationFixed = 62,
  kExtinctionBeta = 63,
  kExtinctionFixed = 65,
  kPopSizeUniform = 66,
  kPopSizeGamma = 67,
  kPopSizeFixed = 68,
  kPopSizeNormal = 69,
  kPopSizeLognormal = 70,
  kAaModelFixed = 71,
  kAaModelMixed = 72,
  kGrowthUniform = 73,
  kGrowthExponential = 74,
  kGrowthFixed = 75,
  kGrowthNormal = 76,

  // Omegas of codon models with classes: the first id of each model. The others count up through
  // the forms of its priors, the last prior fastest: Ny98omega1pr (Beta, Fixed), Ny98omega3pr
  // (Uniform, Exponential, Fixed); M3omegapr (Exponential, Fixed); M10betapr and M10gammapr
  // (Uniform, Exponential, Fixed); each followed by Codoncatfreqs (Dirichlet, Fixed).
  kOmegaNy98 = 77,
  kOmegaM3 = 89,
  kOmegaM10 = 93,
  kOmegaM10Last = 110,

  kCppRateFixed = 111,
  kCppRateExponential = 112,
  kCppMultDevFixed = 113,
  kTk02VarFixed = 114,
  kTk02VarExponential = 115,
  kTk02VarUniform = 116,
  kCppEvents = 125,
  kTk02BranchRates = 126,
  kIgrVarFixed = 129,
  kIgrVarExponential = 130,
  kIgrVarUniform = 131,
  kIgrBranchLens = 132,
  kClockRateFixed = 133,
  kClockRateNormal = 134,
  kClockRateLognormal = 135,
  kClockRateGamma = 136,
  kClockRateExponential = 137,
  kSpeciesTree = 138,
  kGeneTreeRate = 139,
  kRevmatMixed = 140,
};

}  // namespace kestrel
