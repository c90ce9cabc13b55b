/*
 * Gets a tree away from where it is while it ends up within the group constraint again.
 * ScrambleTree makes random moves that the constraint permits and then improves the tree on all
 * data. RegroupTree lifts the constraint for a while: it turns the groups into two-state columns,
 * adds them to a random part of the data and raises their weight until the tree shows all groups.
 * Both change the tree in place and draw from the caller's generator.
 */
#include "tarpan/parsimony/regrouping.hpp"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <unordered_set>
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

// Notes in a column which constrained taxa lie behind p.
void FillColumn(const treeInstance& tr, nodeptr p, int column, PackedBlock& block) {
  std::vector<std::uint8_t> isBehind(tr.nodep.size());
  markNodesInTree(p, tr, isBehind);
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    if (tr.constraintGroup[taxon] < 0) continue;
    std::uint64_t* const states = block.Set(tr.nodep[taxon]) + column / 64;
    // Clearing one state leaves the other: taxa behind p keep state 1, the other constrained ones
    // state 0. The block has to be filled with ones before.
    states[isBehind[taxon] ? 0 : kBlockWords] &= ~(std::uint64_t{1} << column % 64);
  }
}

// A column of two states for each group. The other taxa allow both, and so do all of them in the
// columns that are left over.
std::vector<PackedBlock> PackGroups(const treeInstance& tr) {
  const std::vector<TaxaHash> taxa = ConstrainedTaxa(tr);
  std::unordered_set<TaxaHash> waiting = tr.groupSplits;
  std::vector<PackedBlock> blocks;
  // Counts as full, so the first group opens a block. Without groups there is none.
  int column = kBlockColumns;
  for (const nodeptr p : markBranches(tr.start->back, tr.mxtips)) {
    // Free taxa can sit between two branches that split the constrained ones alike. Erasing the
    // hashes of both sides gives such a group just one column. Groups are found through branches,
    // so the tree has to show all of them at this point.
    if (waiting.erase(taxa[p - tr.storage.nodes.data()]) == 0) continue;
    waiting.erase(taxa[p->back - tr.storage.nodes.data()]);
    if (column == kBlockColumns) {
      column = 0;
      PackedBlock& block = blocks.emplace_back(tr, 2, 1);
      for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
        std::fill_n(block.Set(tr.nodep[taxon]), block.SetWords(), ~std::uint64_t{0});
      }
    }
    FillColumn(tr, p, column++, blocks.back());
  }
  return blocks;
}

// Leaves out one column in two, four or eight.
std::vector<PackedBlock> PackSomeColumns(treeInstance& tr, std::mt19937& random) {
  const std::vector<int> weights = tr.cdta.patternWeight;
  // 2, 4 or 8. Each pattern is left out with a chance of one in that number, together with its
  // whole weight.
  const unsigned interval = 2U << random() % 3;
  for (int& weight : tr.cdta.patternWeight) {
    if (random() % interval == 0) weight = 0;
  }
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
  // Each entry is a branch to go on from, with the constrained taxa that already lie on the near
  // side of it.
  std::vector<std::pair<nodeptr, TaxaHash>> waiting = {{left, behind(right)},
                                                       {right, behind(left)}};
  while (!waiting.empty()) {
    const auto [q, near] = waiting.back();
    waiting.pop_back();
    if (isTip(q->number, tr.mxtips)) continue;
    const nodeptr a = q->next->back, b = q->next->next->back;
    for (const auto& [ahead, passed] : {std::pair{a, b}, std::pair{b, a}}) {
      // A branch that is barred also ends the search there, so nothing behind it is listed.
      if (!MayPass(tr, behind(p->back), near, behind(passed), behind(ahead))) continue;
      places.push_back(ahead);
      waiting.emplace_back(ahead, near ^ behind(passed));
    }
  }
  return places;
}

// Takes a subtree and moves it, if it may go anywhere.
void MoveAtRandom(treeInstance& tr, std::mt19937& random) {
  // A tree of 10 taxa has 8 inner nodes, numbered from mxtips + 1 on. The turns then choose which
  // of the three subtrees at the node moves.
  nodeptr p = tr.nodep[tr.mxtips + 1 + static_cast<int>(random() % (tr.ntips - 2))];
  for (auto turns = random() % 3; turns > 0; --turns) p = p->next;
  const std::vector<nodeptr> places = ListPlaces(tr, p);
  if (places.empty()) return;
  // r has to be read now, as linking q to p overwrites q->back.
  const nodeptr q = places[random() % places.size()], r = q->back;
  hookupDefault(p->next->back, p->next->next->back, tr.numBranches);
  hookupDefault(p->next, q, tr.numBranches);
  hookupDefault(p->next->next, r, tr.numBranches);
}

}  // namespace

void ScrambleTree(treeInstance& tr, std::mt19937& random) {
  constexpr int kMovesPerTaxon = 3;
  for (int i = 0; i < kMovesPerTaxon * tr.ntips; ++i) MoveAtRandom(tr, random);
  std::vector<PackedBlock> blocks = compressDNA(tr, determineUninformativeSites(tr));
  // Packing fills in only the tips, but MoveSubtrees needs the sets of all records.
  ComputeAllSets(tr, blocks);
  MoveSubtrees(tr, blocks);
}

bool RegroupTree(treeInstance& tr, std::mt19937& random) {
  constexpr int kLargestWeight = 1 << 20;
  std::vector<PackedBlock> groups = PackGroups(tr);
  // Halved because the splits are there with the hashes of both sides.
  const auto groupCount = static_cast<std::int64_t>(tr.groupSplits.size() / 2);
  std::vector<PackedBlock> blocks = PackSomeColumns(tr, random);
  const std::size_t dataBlocks = blocks.size();
  // These are copies whose weights rise below. The originals keep a weight of 1 for counting.
  blocks.insert(blocks.end(), groups.begin(), groups.end());

  // The groups weigh more and more against the data, until each needs only one change.
  auto constraint = std::exchange(tr.groupSplits, {});
  bool isWhole = false;
  // Each weight goes on from the tree of the one before, up to 21 times in all.
  for (int weight = 1; !isWhole && weight <= kLargestWeight; weight *= 2) {
    for (std::size_t i = dataBlocks; i < blocks.size(); ++i) blocks[i].weight = weight;
    ComputeAllSets(tr, blocks);
    MoveSubtrees(tr, blocks);
    ComputeAllSets(tr, groups);
    // A group column has both states among the tips, so it costs at least one change. The sum
    // equals the number of groups only if none costs more, which means that each is split off by a
    // branch.
    isWhole = evaluateParsimony(tr, groups) == groupCount;
  }
  // Put back on failure too, though the tree may then break the constraint.
  tr.groupSplits = std::move(constraint);
  return isWhole;
}

}  // namespace tarpan
