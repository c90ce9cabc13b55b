/*
 * Defines the parameters that govern a clock tree, from speciation rates and population sizes to
 * the events and branch rates of relaxed clocks. Each ParamDefinition at the end ties names and
 * bounds to a function that sets up a Param and, where there is a prior, to a start function too.
 * DefineValue does the common setup, and functions here add what differs. Events and branch rates
 * go without it: they size their rows by the number of taxa and have a null start function.
 */
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/records/taxa.hpp"

// What lies behind the lengths of a clock tree: speciation, populations and clocks.
namespace kestrel {
namespace {

void DefineExtinction(Param& param) {
  DefineValue(param);
  // A beta distribution ends at 1, so that prior narrows the infinite upper bound of the
  // definition. The check needs the paramId and follows the setup.
  if (param.paramId == kExtinctionBeta) param.max = 1.0;
}

void DefinePopSize(Param& param) {
  const ModelParams& settings = SettingsOf(param);
  DefineValue(param);
  // With a species tree and variable sizes, each of its nodes has a size of its own: 3 species
  // make 3 tips and 2 interior nodes, 2 * 3 - 1 = 5 values.
  if (settings.topologyPr == "Speciestree" && settings.popVarPr == "Variable") {
    param.nValues = 2 * taxa.numSpecies - 1;  // by node of the species tree
  }
  // Turns printing off for sizes by node, so it has to come after nValues is final.
  param.printParam = param.printParam && param.nValues == 1;
}

// The bound goes in before DefineValue runs. An exponential prior has no mass below zero and keeps
// the 0.0 of the definition.
void DefineGrowth(Param& param) {
  // Populations may shrink.
  if (!PriorOf(param).Is(kExponential)) param.min = -kInfinity;
  DefineValue(param);
}

void DefineClockRate(Param& param) {
  DefineValue(param);
  param.updatesTrees = YES;
}

Status StartClockRate(const Param& param, const ParamRow& row, Seed& seed) {
  const Prior prior = PriorOf(param);
  // An exponential prior starts at the inverse of its rate, which is its mean, without using the
  // seed: a rate of 10 gives 0.1.
  row.values[0] = prior.Is(kExponential) ? 1.0 / prior.numbers[0] : prior.Start(seed);
  return NO_ERROR;
}

// Relaxed clocks have effective branch lengths, the sub-values, by node index.

void DefineCppEvents(Param& param) {
  param.paramId = kCppEvents;
  // The root is a node on top of the tips and interior nodes: 3 taxa need 3 + 2 + 1 = 6 slots.
  param.nSubValues = param.nEventNodes = 2 * localTaxa.numLocalTaxa;
  param.paramHeader = {"cppEvents"};
}

void DefineBranchRates(Param& param, int id, const char* column) {
  param.paramId = id;
  // Values and sub-values have the same count, so one node index serves both.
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

const ParamDefinition speciationParam = {"Lambda-mu",    "Speciation rate", 0.0,
                                         kInfinity,      DefineValue,       StartNear,
                                         &kSpeciationPr, "lambda-mu",       1.0};
const ParamDefinition extinctionParam = {"Mu/lambda",    "Extinction rate", 0.0,
                                         kInfinity,      DefineExtinction,  StartNear,
                                         &kExtinctionPr, "mu/lambda",       0.2};
const ParamDefinition popSizeParam = {"Popsize",     "Coalescent process population size parameter",
                                      1e-25F,        kInfinity,
                                      DefinePopSize, StartByPrior,
                                      &kPopSizePr,   "Popsize"};
const ParamDefinition growthParam = {
    "R_pop",     "Population growth rate", 0.0, kInfinity, DefineGrowth, StartNear, &kGrowthPr,
    "growthRate"};
const ParamDefinition clockRateParam = {"Clockrate",   "Base rate of clock", 1e-25F,
                                        kInfinity,     DefineClockRate,      StartClockRate,
                                        &kClockRatePr, "Clockrate"};
const ParamDefinition cppMultDevParam = {"Sigma_cpp",
                                         "Standard deviation (log) of CPP rate multipliers",
                                         0.0,
                                         kInfinity,
                                         DefineValue,
                                         StartByPrior,
                                         &kCppMultDevPr,
                                         "sigma_cpp"};
const ParamDefinition cppRateParam = {
    "Lambda_cpp", "Rate of rate-multiplying compound Poisson process",
    0.0,          kInfinity,
    DefineValue,  StartByPrior,
    &kCppRatePr,  "cppRate"};
const ParamDefinition cppEventsParam = {
    "Cpp",  "Events of rate-multiplying compound Poisson process", 1e-6, kInfinity, DefineCppEvents,
    nullptr};
const ParamDefinition tk02VarParam = {
    "TK02var",   "Variance of lognormal distribution of branch rates",
    0.0,         kInfinity,
    DefineValue, StartByPrior,
    &kTk02VarPr, "tk02_var"};
const ParamDefinition tk02BranchRatesParam = {"TK02branchrates",
                                              "Branch rates of tk02 relaxed clock",
                                              1e-6F,
                                              100.0,
                                              DefineTk02BranchRates,
                                              nullptr};
const ParamDefinition igrVarParam = {"Igrvar",    "Variance increase of igr model branch lenths",
                                     1e-6,        kInfinity,
                                     DefineValue, StartByPrior,
                                     &kIgrVarPr,  "igrvar"};
const ParamDefinition igrBranchLensParam = {
    "Igrbranchlens", "Branch lengths of relaxed clock", 0.0, kInfinity, DefineIgrBranchLens,
    nullptr};

}  // namespace kestrel
