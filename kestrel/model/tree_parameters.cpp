#include <algorithm>

#include "kestrel/model/parameter_types.hpp"

// Topologies, and the species tree over them.
namespace kestrel {
namespace {

template <class Condition>
int CountDivisions(const Param& param, Condition condition) {
  return static_cast<int>(std::ranges::count_if(
      param.relParts, [&](int division) { return condition(modelParams[division]); }));
}

bool IsClock(const ModelParams& settings) { return settings.brlensPr == "Clock"; }
bool IsRelaxed(const ModelParams& settings) {
  return IsClock(settings) && settings.clockVarPr != "Strict";
}
bool IsCalibrated(const ModelParams& settings) {
  return IsClock(settings) && settings.nodeAgePr == "Calibrated";
}

// Without branch lengths, the sample files hold the topology alone.
bool HidesBrlens(const Param& param) {
  const auto isTopology = [](const ModelParams& settings) {
    return settings.treeFormat == "Topology";
  };
  return CountDivisions(param, isTopology) == static_cast<int>(param.relParts.size());
}

// The id of the uniform topology; those of a constrained and a fixed one follow.
int FirstTopologyId(const Param& param) {
  const bool isCalibrated = CountDivisions(param, IsCalibrated) > 0;
  if (CountDivisions(param, IsRelaxed) > 0) {
    return isCalibrated ? kRelaxedCalibratedTopologyUniform : kRelaxedTopologyUniform;
  }
  if (CountDivisions(param, IsClock) == 0) return kTopologyUniform;
  return isCalibrated ? kCalibratedTopologyUniform : kClockTopologyUniform;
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
    param.paramId = settings.unconstrainedPr == "Uniform" ? kBrlensUniform : kBrlensExponential;
  } else if (IsClock(settings)) {
    param.paramId =
        kBrlensClockUniform + FormOf(settings.clockPrior, {"Uniform", "Coalescence", "Birthdeath",
                                                           "Fixed", "Speciestreecoalescence"});
  } else {
    param.paramId = kBrlensFixed;
  }
}

void DefineSpeciesTree(Param& param) {
  param.paramId = kSpeciesTree;
  param.printParam = YES;
}

}  // namespace

const ParamDefinition topologyParam = {"Tau", "Topology", 0.0, 0.0, DefineTopology, nullptr};
const ParamDefinition brlensParam = {"V", "Branch lengths", 0.0, kInfinity, DefineBrlens, nullptr};
const ParamDefinition speciesTreeParam = {"Spt", "Species tree",    0.0,
                                          0.0,   DefineSpeciesTree, nullptr};

}  // namespace kestrel
