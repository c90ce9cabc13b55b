/*
 * Compares trees under models fitted to each of them. The best tree is fitted again first, since
 * its new likelihood is the mark for the rivals. A rival then either takes its place in `best` or
 * is undone, so that the next one starts from the winner's model.
 */
#include "tarpan/search/rival_fits.hpp"

#include <cstdint>

#include "tarpan/optimise/fit_position.hpp"
#include "tarpan/start/model_fit.hpp"

namespace tarpan {
namespace {

// Returns whether the tree beats this likelihood.
bool FitRival(treeInstance& tr, const analysisDef& adef, const RivalFits& fits, double wanted) {
  for (const double epsilon : fits.epsilons) {
    // With the best tree at -5000, `leastGain` 1 and `mostGain` 10, `wanted` is -4999, and a rival
    // below -5009 after its first fit is given up.
    if (epsilon != fits.epsilons.front() && tr.likelihood < wanted - fits.mostGain) return false;
    FitModel(tr, adef, false, false, epsilon);
  }
  return tr.likelihood > wanted;
}

}  // namespace

bool FitRivals(treeInstance& tr, const analysisDef& adef, const bestTreeList& rivals,
               const RivalFits& fits, bestTreeList& best) {
  const std::uint64_t before = best.entries.front().topology;
  recallBestTree(best, 1, tr);
  FitModel(tr, adef, false, false, fits.epsilons.back());
  ReplaceBestTree(best, tr);
  FitPosition fit(tr);
  for (int rank = 1; rank <= rivals.count(); ++rank) {
    if (rivals.entries[rank - 1].topology == before) continue;
    recallBestTree(rivals, rank, tr);
    if (FitRival(tr, adef, fits, best.entries.front().tree.likelihood + fits.leastGain)) {
      ReplaceBestTree(best, tr);
      fit = FitPosition(tr);
    } else {
      RecallTopology(best.entries.front().tree, tr);
      fit.Restore(tr);
    }
  }
  return best.entries.front().topology != before;
}

}  // namespace tarpan
