/*
 * Runs the combine templates for any number of states, with one copy compiled for exactly 20
 * states and one for all other counts. The choice is made on each call from the update's shape, so
 * callers needn't know of it; the likelihood has no such split.
 */
#include "kestrel/likelihood/general_kernels.hpp"

#include "kestrel/likelihood/combine.hpp"

namespace kestrel {
namespace {

SIMD_CLONES void CombineAminoAcids(const NodeUpdate& update, BlockRange blocks) {
  CombineNeighbours<20, 0>(update, blocks);
}
SIMD_CLONES void CombineAnyStates(const NodeUpdate& update, BlockRange blocks) {
  CombineNeighbours<0, 0>(update, blocks);
}
SIMD_CLONES void CombineAminoAcidsAtRoot(const NodeUpdate& update, BlockRange blocks) {
  CombineAtRoot<20, 0>(update, blocks);
}
SIMD_CLONES void CombineAnyStatesAtRoot(const NodeUpdate& update, BlockRange blocks) {
  CombineAtRoot<0, 0>(update, blocks);
}

}  // namespace

void CondLikeDown_Gen(const NodeUpdate& update, BlockRange blocks) {
  (update.shape.states == 20 ? CombineAminoAcids : CombineAnyStates)(update, blocks);
}

void CondLikeRoot_Gen(const NodeUpdate& update, BlockRange blocks) {
  (update.shape.states == 20 ? CombineAminoAcidsAtRoot : CombineAnyStatesAtRoot)(update, blocks);
}

KesFlt Likelihood_Gen(const SiteTask& task) {
  SumSites(task);
  return SumLnLikelihoods(task, 0, 0);
}

}  // namespace kestrel
