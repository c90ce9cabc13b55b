/*
 * Builds parsimony trees by stepwise addition and then subtree moves, either from nothing or from
 * a tree that lacks taxa. Both ways first pack the informative patterns, which fills in the sets
 * of the tips alone. The same blocks then go through the addition and on to the moves.
 */
#include "tarpan/parsimony/parsimony_tree.hpp"

#include <algorithm>
#include <cassert>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "tarpan/base/random.hpp"
#include "tarpan/parsimony/packed_sites.hpp"
#include "tarpan/parsimony/parsimony_spr.hpp"
#include "tarpan/parsimony/scores.hpp"
#include "tarpan/parsimony/stepwise_addition.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/random_tree.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// The taxa that the tree lacks, in random order.
std::vector<int> MissingTaxa(treeInstance& tr) {
  std::vector<std::uint8_t> present(tr.nodep.size());
  markNodesInTree(tr.start, tr, present);
  markNodesInTree(tr.start->back, tr, present);
  std::vector<int> missing;
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    if (!present[taxon]) missing.push_back(taxon);
  }
  const int count = static_cast<int>(missing.size());
  // Place i gets one of the count - i taxa from i on. This relies on randum staying below 1.
  for (int i = 0; i < count; ++i) {
    const int k = static_cast<int>((count - i) * randum(tr.parsimonySeed));
    std::swap(missing[i], missing[i + k]);
  }
  return missing;
}

}  // namespace

void makeParsimonyTree(treeInstance& tr, const analysisDef& adef) {
  assert(HasFreeMoves(tr));
  // The taxa are at 1 to mxtips. The first three have only one possible tree, so the addition
  // starts with index 4.
  const std::vector<int> taxa = makePermutation(tr.mxtips, tr, adef);
  std::vector<PackedBlock> blocks = compressDNA(tr, determineUninformativeSites(tr));
  tr.nextnode = tr.mxtips + 1;
  tr.ntips = 3;
  tr.start = tr.nodep[std::min({taxa[1], taxa[2], taxa[3]})];
  hookupDefault(tr.nodep[taxa[1]], tr.nodep[taxa[2]], tr.numBranches);
  insertParsimony(tr, blocks, buildNewTip(tr, tr.nodep[taxa[3]]), tr.nodep[taxa[1]]);
  stepwiseAddition(tr, blocks, std::span(taxa).subspan(4));
  MoveSubtrees(tr, blocks);
}

void makeParsimonyTreeIncomplete(treeInstance& tr, const analysisDef& adef) {
  checkSeed(adef);
  std::vector<PackedBlock> blocks = compressDNA(tr, determineUninformativeSites(tr));
  tr.start = findAnyTip(tr.start, tr.mxtips);
  // The tree has inner nodes already, and their sets are still empty.
  ComputeAllSets(tr, blocks);
  stepwiseAddition(tr, blocks, MissingTaxa(tr));
  MoveSubtrees(tr, blocks);
}

}  // namespace tarpan
