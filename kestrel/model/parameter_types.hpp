#pragma once

#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/priors.hpp"

namespace kestrel {

// How one type of parameter is made from the settings of its divisions.
struct ParamDefinition {
  const char* name = "";  // the division suffix follows
  const char* description = "";
  KesFlt min = 0.0;  // bounds of a value
  KesFlt max = 0.0;
  // Sizes, id and columns, and the bounds where the prior decides. The columns get the division
  // suffix, unless they name a division themselves.
  void (*Define)(Param& param) = nullptr;
  // Writes the start values of one chain. None for values that hang on a tree.
  Status (*Start)(const Param& param, const ParamRow& row, Seed& seed) = nullptr;
  const PriorRow* prior = nullptr;  // of each value, where one row of prset says it all
  // Of a parameter that has one value.
  const char* column = "";
  KesFlt start = 0.0;  // as near as the prior allows
};

// What most definitions take: a single value, and start values near the definition's own or as the
// prior gives them.
void DefineValue(Param& param);
Status StartNear(const Param& param, const ParamRow& row, Seed& seed);
Status StartByPrior(const Param& param, const ParamRow& row, Seed& seed);

// In the files of substitution, omega, rate and tree parameters.
extern const ParamDefinition tratioParam;
extern const ParamDefinition revMatParam;
extern const ParamDefinition omegaParam;
extern const ParamDefinition stateFreqParam;
extern const ParamDefinition symDirParam;  // stands in for stateFreqParam with standard characters
extern const ParamDefinition aaModelParam;
extern const ParamDefinition shapeParam;
extern const ParamDefinition pInvarParam;
extern const ParamDefinition correlationParam;
extern const ParamDefinition switchRatesParam;
extern const ParamDefinition rateMultParam;
extern const ParamDefinition geneTreeRateParam;
extern const ParamDefinition topologyParam;
extern const ParamDefinition brlensParam;
extern const ParamDefinition speciesTreeParam;
extern const ParamDefinition speciationParam;
extern const ParamDefinition extinctionParam;
extern const ParamDefinition popSizeParam;
extern const ParamDefinition growthParam;
extern const ParamDefinition clockRateParam;
extern const ParamDefinition cppMultDevParam;
extern const ParamDefinition cppRateParam;
extern const ParamDefinition cppEventsParam;
extern const ParamDefinition tk02VarParam;
extern const ParamDefinition tk02BranchRatesParam;
extern const ParamDefinition igrVarParam;
extern const ParamDefinition igrBranchLensParam;

const ParamDefinition& DefinitionOf(const Param& param);

// What the list of active parameters calls this type.
const char* LabelOf(int paramType);

// The settings and the derived model of a parameter's first division: they speak for all.
inline const ModelParams& SettingsOf(const Param& param) { return modelParams[param.relParts[0]]; }
inline const ModelInfo& ModelOf(const Param& param) { return modelSettings[param.relParts[0]]; }

// The numbers of rate categories among a parameter's divisions, each once. A correlation of site
// rates has a matrix for each of them, in this order.
std::vector<int> CategoryCounts(const Param& param);

// The prior that the definition names, as the settings have it.
Prior PriorOf(const Param& param);

// The rows of prset that make up the prior of a parameter's values. None where it isn't a matter of
// numbers alone: for trees, state frequencies and rate multipliers.
std::vector<const PriorRow*> PriorRowsOf(const Param& param);

// Takes the id of the prior's form, and the bounds of a uniform one for the values. What is fixed
// isn't printed.
void SetPrior(Param& param, const Prior& prior);

}  // namespace kestrel
