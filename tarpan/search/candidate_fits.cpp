#include "tarpan/search/candidate_fits.hpp"

#include <algorithm>
#include <cmath>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/search/search_effort.hpp"

namespace tarpan {
namespace {

// Fits the branch lengths in a few rounds, but gives up as soon as the tree can hardly become
// better than `wanted`.
void SmoothCandidate(treeInstance& tr, const savedTopology& fitted, double wanted) {
  const SearchEffort effort = ChooseEffort(tr);
  constexpr int kRounds = 8;
  MovingBranches moving = FindChanges(tr, fitted);
  for (int round = 0; round < kRounds; ++round) {
    const double before = tr.likelihood;
    SmoothMoving(tr, moving, 1, effort.smallestMove);
    evaluateGeneric(tr, tr.start);
    // A single Newton step can also go too far.
    if (tr.likelihood + effort.hope * std::abs(tr.likelihood - before) <= wanted) return;
  }
}

}  // namespace

MovingBranches FindChanges(const treeInstance& tr, const savedTopology& fitted) {
  MovingBranches moving(tr, false);
  const double* z = fitted.z.data();
  for (std::size_t i = 0; i < fitted.links.size(); i += 2, z += tr.numBranches) {
    const nodeptr p = fitted.links[i], q = fitted.links[i + 1];
    const bool isSame =
        p->back == q && std::equal(z, z + tr.numBranches, p->z, [](double a, double b) {
          return std::abs(a - b) <= kSmallestMove;
        });
    if (isSame) continue;
    moving.Add(p);
    moving.Add(q);
  }
  return moving;
}

void FitBestTree(treeInstance& tr, bestTreeList& best) {
  recallBestTree(best, 1, tr);
  treeEvaluate(tr, 1.0);
  // The lengths can also end at a worse place. From there a search would find the same tree again
  // and again.
  if (tr.likelihood < best.entries.front().tree.likelihood) recallBestTree(best, 1, tr);
  saveBestTree(best, tr);
}

bool AdoptCandidates(treeInstance& tr, const bestTreeList& candidates, double previous,
                     bestTreeList& best, bestTreeList* rivals) {
  constexpr double kNearlyAsGood = 0.5;
  const double hope = ChooseEffort(tr).hope;
  const savedTopology fitted = best.entries.front().tree;
  double highest = previous;
  double largestGain = 0.0;
  for (int rank = 1; rank <= candidates.count(); ++rank) {
    const double before = candidates.entries[rank - 1].tree.likelihood;
    if (rank > 3 && before + hope * largestGain <= highest) break;  // nor will the worse ones
    (rank == 1 ? recallBestTree : recallSimilarTree)(candidates, rank, tr);
    SmoothCandidate(tr, fitted, highest);
    largestGain = std::max(largestGain, tr.likelihood - before);
    if (rivals != nullptr && tr.likelihood > highest - kNearlyAsGood) saveBestTree(*rivals, tr);
    if (tr.likelihood <= highest || tr.likelihood - previous <= kSmallestGain) continue;
    highest = tr.likelihood;
    saveBestTree(best, tr);
  }
  return highest > previous;
}

}  // namespace tarpan
