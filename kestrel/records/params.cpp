/*
 * Turns a parameter's offsets and counts into views of the shared rows in chainStates: slot and
 * copy pick the row, the parameter its stretch of it. The views own nothing, so writing through
 * them changes the chain's state, and they must be fetched again after Allocate or Rearrange.
 */
#include "kestrel/records/params.hpp"

namespace kestrel {

int Param::nPrintSubParams() const {
  return static_cast<int>(
      std::ranges::count_if(subParams, [](const Param* param) { return param->printParam; }));
}

std::span<KesFlt> GetParamVals(const Param& param, int slot, int copy) {
  return chainStates.paramValues.Row(slot, copy).subspan(param.valuesAt, param.nValues);
}

// With valuesAt 1 and nValues 1, the sub-values start at element 2.
std::span<KesFlt> GetParamSubVals(const Param& param, int slot, int copy) {
  return chainStates.paramValues.Row(slot, copy)
      .subspan(param.valuesAt + param.nValues, param.nSubValues);
}

std::span<int> GetParamIntVals(const Param& param, int slot, int copy) {
  return chainStates.intValues.Row(slot, copy).subspan(param.intValuesAt, param.nIntValues);
}

std::span<KesFlt> GetParamStdStateFreqs(const Param& param, int slot, int copy) {
  return chainStates.stdStateFreqs.Row(slot, copy)
      .subspan(param.stdStateFreqsAt, param.nStdStateFreqs);
}

std::span<BranchEvents> GetParamEvents(const Param& param, int slot, int copy) {
  return chainStates.cppEvents.Row(slot, copy).subspan(param.eventsAt, param.nEventNodes);
}

// Kept in copy 0's row alone: one flag serves both copies.
int& IsGiven(const Param& param, int slot) { return chainStates.isGiven.Row(slot, 0)[param.index]; }

BinaryTree& GetTree(const Param& param, int slot, int copy) {
  return GetTreeFromIndex(param.treeIndex, slot, copy);
}

// The entry must already hold a tree.
BinaryTree& GetTreeFromIndex(int treeIndex, int slot, int copy) {
  return *chainStates.mcmcTree.Row(slot, copy)[treeIndex];
}

}  // namespace kestrel
