/*
 * Changes a tree at random within its group constraint, then improves it on a sample of the
 * columns. Each random move draws a record of an inner node, lists the branches that the
 * constraint leaves open to the subtree behind it, and relinks the node into one of them. These
 * moves touch links only, so ScrambleTree computes the sets after the last of them.
 */
#include "tarpan/parsimony/scrambling.hpp"

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "tarpan/parsimony/packed_sites.hpp"
#include "tarpan/parsimony/parsimony_spr.hpp"
#include "tarpan/parsimony/scores.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// Leaves out one column in two, four or eight.
std::vector<PackedBlock> PackSomeColumns(treeInstance& tr, std::mt19937& random) {
  const std::vector<int> weights = tr.cdta.patternWeight;
  const unsigned interval = 2U << random() % 3;
  for (int& weight : tr.cdta.patternWeight) {
    if (random() % interval == 0) weight = 0;
  }
  // Must run while the zeros are in place, as the weights are put back right after it.
  std::vector<PackedBlock> blocks = compressDNA(tr, determineUninformativeSites(tr));
  tr.cdta.patternWeight = weights;
  return blocks;
}

// The branches to which the subtree at p->back may go.
std::vector<nodeptr> ListPlaces(const treeInstance& tr, nodeptr p) {
  const std::vector<TaxaHash> taxa = ConstrainedTaxa(tr);
  const auto behind = [&](nodeptr q) { return taxa[q - tr.storage.nodes.data()]; };
  const nodeptr left = p->next->back, right = p->next->next->back;
  std::vector<nodeptr> places;
  // Walks away from p both ways, with `near` as the hash of the taxa already left behind. The
  // branches at left and right aren't listed themselves, since putting the subtree there would
  // give the same tree.
  std::vector<std::pair<nodeptr, TaxaHash>> waiting = {{left, behind(right)},
                                                       {right, behind(left)}};
  while (!waiting.empty()) {
    const auto [q, near] = waiting.back();
    waiting.pop_back();
    if (isTip(q->number, tr.mxtips)) continue;
    const nodeptr a = q->next->back, b = q->next->next->back;
    for (const auto& [ahead, passed] : {std::pair{a, b}, std::pair{b, a}}) {
      // A branch that may not be passed isn't entered, so nothing beyond it is listed either.
      if (!MayPass(tr, behind(p->back), near, behind(passed), behind(ahead))) continue;
      places.push_back(ahead);
      waiting.emplace_back(ahead, near ^ behind(passed));
    }
  }
  return places;
}

// Takes a subtree and moves it, if it may go anywhere.
void MoveAtRandom(treeInstance& tr, std::mt19937& random) {
  // Inner nodes are numbered from mxtips + 1, and 12 taxa have 10 of them. With fewer than 3 taxa
  // there would be none to draw.
  nodeptr p = tr.nodep[tr.mxtips + 1 + static_cast<int>(random() % (tr.ntips - 2))];
  for (auto turns = random() % 3; turns > 0; --turns) p = p->next;
  const std::vector<nodeptr> places = ListPlaces(tr, p);
  if (places.empty()) return;
  const nodeptr q = places[random() % places.size()], r = q->back;
  // Closes the gap first, while the ring of p still leads to the old neighbours.
  hookupDefault(p->next->back, p->next->next->back, tr.numBranches);
  hookupDefault(p->next, q, tr.numBranches);
  hookupDefault(p->next->next, r, tr.numBranches);
}

}  // namespace

void MoveAtRandom(treeInstance& tr, int moves, std::mt19937& random) {
  // A draw that finds no place still counts as a move.
  for (int i = 0; i < moves; ++i) MoveAtRandom(tr, random);
}

void ScrambleTree(treeInstance& tr, std::mt19937& random) {
  constexpr int kMovesPerTaxon = 3;
  MoveAtRandom(tr, kMovesPerTaxon * tr.ntips, random);
  std::vector<PackedBlock> blocks = PackSomeColumns(tr, random);
  ComputeAllSets(tr, blocks);
  MoveSubtrees(tr, blocks);
}

}  // namespace tarpan
