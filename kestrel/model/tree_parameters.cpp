#include <algorithm>

#include "kestrel/model/parameter_types.hpp"

// Topologies, and the species tree over them.
namespace kestrel {
namespace {

bool IsClock(const ModelParams& settings) { return settings.brlensPr == "Clock"; }
bool IsRelaxed(const ModelParams& settings) {
  return IsClock(settings) && settings.clockVarPr != "Strict";
}
bool IsCalibrated(const ModelParams& settings) {
  return IsClock(settings) && settings.nodeAgePr == "Calibrated";
}

// Place of the keyword among the others; their number when it isn't there.
int FormOf(std::string_view keyword, std::initializer_list<std::string_view> forms) {
  return static_cast<int>(std::ranges::find(forms, keyword) - forms.begin());
}

// Without branch lengths, the sample files hold the topology alone.
bool HidesBrlens(const Param& param) {
  return std::ranges::all_of(
      param.relParts, [](int division) { return modelParams[division].treeFormat == "Topology"; });
}

// The id of the uniform topology; those of a constrained and a fixed one follow. Clock settings of
// divisions under parsimony, which have no branch lengths, don't count.
int FirstTopologyId(const Param& param) {
  const auto any = [&param](bool (*condition)(const ModelParams&)) {
    return std::ranges::any_of(param.relParts, [condition](int division) {
      return !modelSettings[division].parsModelId && condition(modelParams[division]);
    });
  };
  if (any(IsRelaxed)) {
    return any(IsCalibrated) ? kRelaxedCalibratedTopologyUniform : kRelaxedTopologyUniform;
  }
  if (!any(IsClock)) return kTopologyUniform;
  return any(IsCalibrated) ? kCalibratedTopologyUniform : kClockTopologyUniform;
}

void DefineTopology(Param& param) {
  const bool isParsimony = std::ranges::all_of(
      param.relParts, [](int division) { return modelSettings[division].parsModelId; });
  // A division under parsimony has no branch lengths: its tree is the topology's.
  for (const int division : param.relParts) {
    ModelInfo& model = modelSettings[division];
    if (model.parsModelId) model.brlensParam = &param;
  }
  const std::string& prior = SettingsOf(param).topologyPr;
  const int form = FormOf(prior, {"Uniform", "Constraints", "Fixed"});
  const bool isFixed = prior == "Fixed";
  param.printParam = !isFixed && (isParsimony || HidesBrlens(param));
  if (isParsimony) {
    param.paramId = kParsimonyTopologyUniform + std::min(form, 2);
  } else if (prior == "Speciestree") {
    param.paramId = kTopologyOfGeneTree;
  } else {
    // Each of the first three has a twin for several sets of branch lengths.
    const int firstId = FirstTopologyId(param);
    param.paramId = firstId + (firstId == kTopologyUniform ? 2 * form : form);
  }
}

void DefineBrlens(Param& param) {
  const ModelParams& settings = SettingsOf(param);
  param.printParam = !HidesBrlens(param);
  if (settings.brlensPr == "Unconstrained") {
    param.paramId = PriorOf(settings, kUnconstrainedPr).form->id;
  } else if (IsClock(settings)) {
    param.paramId =
        kBrlensClockUniform + FormOf(settings.clockPrior, {"Uniform", "Coalescence", "Birthdeath",
                                                           "Fixed", "Speciestreecoalescence"});
  } else {
    param.paramId = kBrlensFixed;
  }
}

// The first division stands for the parameter. One under parsimony knows neither population sizes
// nor a clock rate.
void DefineSpeciesTree(Param& param) {
  std::stable_partition(param.relParts.begin(), param.relParts.end(),
                        [](int division) { return !modelSettings[division].parsModelId; });
  param.paramId = kSpeciesTree;
  param.printParam = YES;
}

}  // namespace

const ParamDefinition topologyParam = {"Tau", "Topology", 0.0, 0.0, DefineTopology, nullptr};
const ParamDefinition brlensParam = {"V", "Branch lengths", 0.0, kInfinity, DefineBrlens, nullptr};
const ParamDefinition speciesTreeParam = {"Spt", "Species tree",    0.0,
                                          0.0,   DefineSpeciesTree, nullptr};

}  // namespace kestrel
