#include "kestrel/records/params.hpp"

namespace kestrel {

int Param::nPrintSubParams() const {
  return static_cast<int>(
      std::ranges::count_if(subParams, [](const Param* param) { return param->printParam; }));
}

std::span<KesFlt> GetParamVals(const Param& param, int chain, int state) {
  return chainStates.paramValues.Row(chain, state).subspan(param.valuesAt, param.nValues);
}

std::span<KesFlt> GetParamSubVals(const Param& param, int chain, int state) {
  return chainStates.paramValues.Row(chain, state)
      .subspan(param.valuesAt + param.nValues, param.nSubValues);
}

std::span<int> GetParamIntVals(const Param& param, int chain, int state) {
  return chainStates.intValues.Row(chain, state).subspan(param.intValuesAt, param.nIntValues);
}

std::span<KesFlt> GetParamStdStateFreqs(const Param& param, int chain, int state) {
  return chainStates.stdStateFreqs.Row(chain, state)
      .subspan(param.stdStateFreqsAt, param.nStdStateFreqs);
}

std::span<BranchEvents> GetParamEvents(const Param& param, int chain, int state) {
  return chainStates.cppEvents.Row(chain, state).subspan(param.eventsAt, param.nEventNodes);
}

BinaryTree& GetTree(const Param& param, int chain, int state) {
  return GetTreeFromIndex(param.treeIndex, chain, state);
}

BinaryTree& GetTreeFromIndex(int treeIndex, int chain, int state) {
  return *chainStates.mcmcTree.Row(chain, state)[treeIndex];
}

}  // namespace kestrel
