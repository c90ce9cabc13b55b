/*
 * Lays the values of all parameters side by side in one row for each chain, then fills the rows
 * with start values. The offsets come first, since the second function writes through them. It
 * runs the start function of each definition on copy 0 and then refreshes what is derived from the
 * new values.
 */
#include "kestrel/model/start_values.hpp"

#include <algorithm>

#include "kestrel/model/derived_values.hpp"
#include "kestrel/model/parameter_types.hpp"

namespace kestrel {

void AllocateNormalParams() {
  int values = 0;
  int intValues = 0;
  int eventNodes = 0;
  for (Param& param : params) {
    // Sub-values lie in the same row as values: after a parameter with 3 values and 4 sub-values,
    // the next one starts at 7.
    param.valuesAt = values;
    param.intValuesAt = intValues;
    param.eventsAt = eventNodes;
    values += param.nValues + param.nSubValues;
    intValues += param.nIntValues;
    eventNodes += param.nEventNodes;
  }
  const int chains = chainStates.numGlobalChains;
  chainStates.paramValues.Allocate(chains, values);
  chainStates.intValues.Allocate(chains, intValues);
  chainStates.cppEvents.Allocate(chains, eventNodes);
  chainStates.isGiven.Allocate(chains, numParams());
}

Status FillNormalParams(Seed& seed, int fromChain, int toChain, bool keepGiven) {
  for (int chain = fromChain; chain < toChain; ++chain) {
    for (const Param& param : params) {
      const ParamDefinition& definition = DefinitionOf(param);
      if (definition.Start == nullptr || (keepGiven && IsGiven(param, chain))) continue;
      EditableState state(chain, 0);
      const ParamRow row = state.Change(param);
      // The first chain of the range has already been filled, as chains are the outer loop.
      if (param.paramId == kStateFreqEmpirical && chain > fromChain) {
        // The data needn't be counted for each chain.
        std::ranges::copy(GetParamSubVals(param, fromChain, 0), row.subValues.begin());
        continue;
      }
      if (definition.Start(param, row, seed) != NO_ERROR) return ERROR;
      RefreshDerived(param, state);
    }
  }
  return NO_ERROR;
}

}  // namespace kestrel
