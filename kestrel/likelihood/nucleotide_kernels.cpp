#include "kestrel/likelihood/nucleotide_kernels.hpp"

#include "kestrel/likelihood/combine.hpp"

namespace kestrel {

// Tables hold eight codes, or sixteen where a tip shows many kinds of ambiguous sites.
SIMD_CLONES void CondLikeDown_NUC4(const NodeUpdate& update, BlockRange blocks) {
  if (update.tableWidth == 8) {
    CombineNeighbours<4, 8>(update, blocks);
  } else {
    CombineNeighbours<4, 16>(update, blocks);
  }
}

SIMD_CLONES void CondLikeRoot_NUC4(const NodeUpdate& update, BlockRange blocks) {
  if (update.tableWidth == 8) {
    CombineAtRoot<4, 8>(update, blocks);
  } else {
    CombineAtRoot<4, 16>(update, blocks);
  }
}

KesFlt Likelihood_NUC4(const SiteTask& task) {
  SumSites(task);
  return SumLnLikelihoods(task, 0, 1);
}

}  // namespace kestrel
