#include "kestrel/model/parameter_types.hpp"

#include <algorithm>

namespace kestrel {

const ParamDefinition& DefinitionOf(const Param& param) {
  // In the order of the types. No parameter has the two types without a definition.
  static constexpr std::array<const ParamDefinition*, kParamTypes> kDefinitions = {
      &tratioParam,
      &revMatParam,
      &omegaParam,
      &stateFreqParam,
      &shapeParam,
      &pInvarParam,
      &correlationParam,
      &switchRatesParam,
      &rateMultParam,
      &topologyParam,
      &brlensParam,
      &speciationParam,
      &extinctionParam,
      &popSizeParam,
      &aaModelParam,
      nullptr,
      nullptr,
      &growthParam,
      &cppMultDevParam,
      &cppRateParam,
      &tk02VarParam,
      &cppEventsParam,
      &tk02BranchRatesParam,
      &igrVarParam,
      &igrBranchLensParam,
      &clockRateParam,
      &speciesTreeParam,
      &geneTreeRateParam,
  };
  const bool isStandard = SettingsOf(param).dataType == STANDARD;
  if (param.paramType == PARAM_STATEFREQ && isStandard) return symDirParam;
  return *kDefinitions[param.paramType];
}

std::vector<int> CategoryCounts(const Param& param) {
  std::vector<int> counts;
  for (const int division : param.relParts) {
    const int count = modelParams[division].numGammaCats;
    if (std::ranges::find(counts, count) == counts.end()) counts.push_back(count);
  }
  return counts;
}

Prior PriorOf(const Param& param) { return PriorOf(SettingsOf(param), *DefinitionOf(param).prior); }

std::vector<const PriorRow*> PriorRowsOf(const Param& param) {
  const ModelParams& settings = SettingsOf(param);
  if (param.paramType == PARAM_REVMAT) {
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
  const KesFlt start = std::clamp(DefinitionOf(param).start, param.min, param.max);
  std::ranges::fill(row.values, prior.Is(kFixed) ? prior.numbers[0] : start);
  return NO_ERROR;
}

Status StartByPrior(const Param& param, const ParamRow& row, Seed& seed) {
  const Prior prior = PriorOf(param);
  for (KesFlt& value : row.values) value = prior.Start(seed);
  return NO_ERROR;
}

}  // namespace kestrel
