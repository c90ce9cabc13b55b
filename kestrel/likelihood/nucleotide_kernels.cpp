#include "kestrel/likelihood/nucleotide_kernels.hpp"

#include <algorithm>

#include "kestrel/likelihood/combine.hpp"

namespace kestrel {
namespace {

// With many kinds of ambiguous sites a tip's table grows out of a register.
bool HasLargeTable(const NodeUpdate& update) {
  return std::max({update.left.tableWidth, update.right.tableWidth, update.rootTip.tableWidth}) >
         kBlockSites;
}

}  // namespace

SIMD_CLONES void CondLikeDown_NUC4(const NodeUpdate& update, BlockRange blocks) {
  if (HasLargeTable(update)) {
    CombineNeighbours<4, TipSource<false>>(update, blocks);
  } else {
    CombineNeighbours<4, TipSource<true>>(update, blocks);
  }
}

SIMD_CLONES void CondLikeRoot_NUC4(const NodeUpdate& update, BlockRange blocks) {
  if (HasLargeTable(update)) {
    CombineNeighbours<4, TipSource<false>>(update, blocks, TipSource<false>(update.rootTip));
  } else {
    CombineNeighbours<4, TipSource<true>>(update, blocks, TipSource<true>(update.rootTip));
  }
}

KesFlt Likelihood_NUC4(const SiteTask& task) {
  SumSites(task);
  return SumLnLikelihoods(task, 0, 1);
}

}  // namespace kestrel
