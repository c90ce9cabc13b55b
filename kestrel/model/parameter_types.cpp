#include "kestrel/model/parameter_types.hpp"

#include <algorithm>
#include <cmath>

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

int FormOf(std::string_view keyword, std::initializer_list<std::string_view> forms) {
  return static_cast<int>(std::ranges::find(forms, keyword) - forms.begin());
}

void SetPrior(Param& param, std::string_view keyword, std::initializer_list<PriorForm> forms,
              int fixedId) {
  const PriorForm* form = std::ranges::find(forms, keyword, &PriorForm::keyword);
  param.printParam = form != forms.end();
  param.paramId = param.printParam ? form->id : fixedId;
}

void LimitTo(const std::array<KesFlt, 2>& bounds, Param& param) {
  param.min = std::max(param.min, bounds[0]);
  param.max = std::min(param.max, bounds[1]);
}

KesFlt DrawUniform(const std::array<KesFlt, 2>& bounds, Seed& seed) {
  return bounds[0] + (bounds[1] - bounds[0]) * RandomNumber(seed);
}

KesFlt DrawExponential(KesFlt rate, Seed& seed) {
  return -std::log(1.0 - RandomNumber(seed)) / rate;
}

}  // namespace kestrel
