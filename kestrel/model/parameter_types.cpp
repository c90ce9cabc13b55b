/*
 * Finds the definition of a parameter by its type, and works out its prior, bounds and start
 * values from the settings of its first division. The table is indexed by type number, so its rows
 * have to keep the order of the PARAM_ constants. The start functions rely on bounds that SetPrior
 * has narrowed, so a parameter must be defined before its chains are started.
 */
#include "kestrel/model/parameter_types.hpp"

#include <algorithm>
#include <array>

namespace kestrel {
namespace {

// In the order of the types. No parameter has the two types without a definition.
struct TypeRow {
  const ParamDefinition* definition;
  const char* label;
};
constexpr std::array<TypeRow, kParamTypes> kTypes = {{
    {&tratioParam, "Tratio"},
    {&revMatParam, "Revmat"},
    {&omegaParam, "Omega"},
    {&stateFreqParam, "Statefreq"},
    {&shapeParam, "Shape"},
    {&pInvarParam, "Pinvar"},
    {&correlationParam, "Correlation"},
    {&switchRatesParam, "Switchrates"},
    {&rateMultParam, "Ratemultiplier"},
    {&topologyParam, "Topology"},
    {&brlensParam, "Brlens"},
    {&speciationParam, "Speciationrate"},
    {&extinctionParam, "Extinctionrate"},
    {&popSizeParam, "Popsize"},
    {&aaModelParam, "Aamodel"},
    {nullptr, "Brownian corr."},
    {nullptr, "Brownian sigma"},
    {&growthParam, "Growthrate"},
    {&cppMultDevParam, "Cppmultdev"},
    {&cppRateParam, "Cpprate"},
    {&tk02VarParam, "TK02var"},
    {&cppEventsParam, "Cppevents"},
    {&tk02BranchRatesParam, "TK02"},
    {&igrVarParam, "Igrvar"},
    {&igrBranchLensParam, "Igrbranchlens"},
    {&clockRateParam, "Clockrate"},
    {&speciesTreeParam, "Speciestree"},
    {&geneTreeRateParam, "Generatemult"},
}};

}  // namespace

const char* LabelOf(int paramType) { return kTypes[paramType].label; }

const ParamDefinition& DefinitionOf(const Param& param) {
  const bool isStandard = SettingsOf(param).dataType == STANDARD;
  if (param.paramType == PARAM_STATEFREQ && isStandard) return symDirParam;
  return *kTypes[param.paramType].definition;
}

std::vector<int> CategoryCounts(const Param& param) {
  std::vector<int> counts;
  for (const int division : param.relParts) {
    const int count = modelParams[division].numGammaCats;
    // Keeps the order of first appearance: divisions with 4, 8 and 4 categories give {4, 8}.
    if (std::ranges::find(counts, count) == counts.end()) counts.push_back(count);
  }
  return counts;
}

// Only for definitions that name a prior row, as the pointer is followed unchecked.
Prior PriorOf(const Param& param) { return PriorOf(SettingsOf(param), *DefinitionOf(param).prior); }

std::vector<const PriorRow*> PriorRowsOf(const Param& param) {
  const ModelParams& settings = SettingsOf(param);
  if (param.paramType == PARAM_REVMAT) {
    // Asks the derived model and not the settings, because translated nucleotides are protein only
    // there.
    if (ModelOf(param).dataType == PROTEIN) return {&kAaRevMatPr};
    return {settings.nst == "Mixed" ? &kRevRatePr : &kRevMatPr};
  }
  if (param.paramType == PARAM_OMEGA) {
    if (settings.omegaVar == "Ny98") return {&kNy98Omega1Pr, &kNy98Omega3Pr, &kCodonCatFreqPr};
    if (settings.omegaVar == "M3") return {&kM3OmegaPr, &kCodonCatFreqPr};
    if (settings.omegaVar == "M10") return {&kM10BetaPr, &kM10GammaPr, &kCodonCatFreqPr};
  }
  const PriorRow* const own = DefinitionOf(param).prior;
  return own == nullptr ? std::vector<const PriorRow*>() : std::vector{own};
}

void SetPrior(Param& param, const Prior& prior) {
  param.paramId = prior.form->id;
  param.printParam = !prior.Is(kFixed);
  if (!prior.Is(kUniform)) return;
  // A uniform prior can narrow the bounds but not widen them: 0 to 100 with a prior from 2 to 200
  // becomes 2 to 100.
  param.min = std::max(param.min, prior.numbers[0]);
  param.max = std::min(param.max, prior.numbers[1]);
}

void DefineValue(Param& param) {
  param.nValues = 1;
  param.paramHeader = {DefinitionOf(param).column};
  SetPrior(param, PriorOf(param));
}

Status StartNear(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  const Prior prior = PriorOf(param);
  // A start of 1 under a uniform prior from 2 to 5 becomes 2. A fixed prior ignores this and gives
  // its own number.
  const KesFlt start = std::clamp(DefinitionOf(param).start, param.min, param.max);
  std::ranges::fill(row.values, prior.Is(kFixed) ? prior.numbers[0] : start);
  return NO_ERROR;
}

Status StartByPrior(const Param& param, const ParamRow& row, Seed& seed) {
  const Prior prior = PriorOf(param);
  // Asks the prior anew for each value, so random starts can differ within one row.
  for (KesFlt& value : row.values) value = prior.Start(seed);
  return NO_ERROR;
}

}  // namespace kestrel
