/*
 * Derives a tree for each gene from the full tree by leaving out taxa without data. Presence bits
 * and a start tip per gene come first, since linking reads both. Linking then walks the full tree
 * bottom-up and joins the records through `backs`, skipping inner nodes with data on one side
 * only. Lookups from a full-tree branch use these links to find a nearby record of each gene.
 */
#include "tarpan/likelihood/gene_trees.hpp"

#include <cassert>

#include "tarpan/base/console.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/likelihood/subtree_walk.hpp"

namespace tarpan {
namespace {

// Sets which taxa the gene has, and returns how many.
int FindTaxa(treeInstance& tr, int model) {
  int present = 0;
  tr.startVector[model] = nullptr;
  for (int tip = 1; tip <= tr.mxtips; ++tip) {
    if (!tr.coveredPartitions[tip][model]) continue;
    const nodeptr node = tr.nodep[tip];
    // Partition MASK_LENGTH + 1 is bit 1 of word 1, the place where IsPresent looks.
    node->isPresent[model / MASK_LENGTH] |= 1U << model % MASK_LENGTH;
    if (present++ == 0) tr.startVector[model] = node;
  }
  return present;
}

// The start tip has no place in `open`, as it's joined last, from above.
void LinkGene(treeInstance& tr, int model) {
  for (treeNode& node : tr.storage.nodes) node.backs[model] = nullptr;
  // By node number: the gene's topmost record in the subtree below, still without a neighbour
  // above.
  std::vector<nodeptr> open(tr.nodep.size(), nullptr);
  const nodeptr start = tr.startVector[model];
  WalkSubtree(
      SharedTree(), start->back, tr.mxtips,
      [&](nodeptr p) {
        if (isTip(p->number, tr.mxtips)) open[p->number] = IsPresent(p, model) ? p : nullptr;
        // Tips store their result here; inner nodes get theirs on the way back, when both subtrees
        // are done.
        return true;
      },
      [&](nodeptr p) {
        const nodeptr first = open[p->next->back->number];
        const nodeptr second = open[p->next->next->back->number];
        // With data on one side only, that side's record is handed up and this node stays out of
        // the gene's tree; with none, null goes up.
        open[p->number] = first == nullptr ? second : first;
        if (first == nullptr || second == nullptr) return;
        hookupMESH(p->next, first, model, defaultz);
        hookupMESH(p->next->next, second, model, defaultz);
        open[p->number] = p;
      });
  hookupMESH(start, open[start->back->number], model, defaultz);
}

// The first record of each gene behind p in the order of a walk, and how many nodes lie above it.
struct NearestRecords {
  std::vector<nodeptr> nodes;
  std::vector<int> depths;
};

// A record counts as part of a gene's tree once `backs` is set, so the genes have to be linked
// before.
NearestRecords FindBehind(nodeptr p, const treeInstance& tr) {
  const int genes = tr.NumberOfModels();
  NearestRecords found{std::vector<nodeptr>(genes, nullptr), std::vector<int>(genes, -1)};
  int missing = genes;
  int depth = 0;
  WalkSubtree(
      SharedTree(), p, tr.mxtips,
      [&](nodeptr q) {
        for (int model = 0; model < genes; ++model) {
          if (found.nodes[model] != nullptr || q->backs[model] == nullptr) continue;
          found.nodes[model] = q;
          found.depths[model] = depth;
          --missing;
        }
        // Depth grows only when the walk goes below q, which matches the decrement on leaving.
        // Once no gene is missing, nothing further is entered.
        const bool goOn = missing > 0 && !isTip(q->number, tr.mxtips);
        depth += goOn;
        return goOn;
      },
      [&](nodeptr /*q*/) { --depth; });
  return found;
}

}  // namespace

void makeMissingData(treeInstance& tr) {
  if (!tr.multiGene) return;
  if (tr.NumberOfModels() < 2 || !tr.multiBranch) {
    Refuse("Trees of single genes need several partitions, each with its own branch lengths\n");
  }
  tr.startVector.resize(tr.partitionData.size());
  tr.mxtipsVector.resize(tr.partitionData.size());
  double missingSites = 0.0, sites = 0.0;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const int present = tr.mxtipsVector[model] = FindTaxa(tr, model);
    const int missing = tr.mxtips - present;
    printBothOpen("Partition %d has %d missing taxa and %d present taxa\n\n", model, missing,
                  present);
    // LinkGene counts on this too: without a present tip besides the start it would join a null
    // record.
    if (present < 3) {
      Refuse("Partition %d (%s) has data for fewer than three taxa, so there is no tree for it\n",
             model, tr.partitionData[model].partitionName.c_str());
    }
    const double width = tr.partitionData[model].Width();
    // Weighted by sites: 100 sites lacking 1 of 9 taxa beside 300 complete ones give 100 / 3600,
    // or 2.78%.
    missingSites += width * missing;
    sites += width * tr.mxtips;
  }
  printBothOpen("Percentage of gene-sampling induced gappyness in this alignment: %2.2f%s\n",
                100.0 * missingSites / sites, "%");
}

void setupPointerMesh(treeInstance& tr) {
  if (!tr.multiGene) return;
  for (int model = 0; model < tr.NumberOfModels(); ++model) LinkGene(tr, model);
}

void hookupMESH(nodeptr p, nodeptr q, int model, double z) {
  p->backs[model] = q;
  q->backs[model] = p;
  p->z[model] = q->z[model] = z;
}

std::vector<nodeptr> findNext(nodeptr p, const treeInstance& tr) {
  const NearestRecords left = FindBehind(p, tr);
  const NearestRecords right = FindBehind(p->back, tr);
  std::vector<nodeptr> nearest = left.nodes;
  for (std::size_t model = 0; model < nearest.size(); ++model) {
    const int leftDepth = left.depths[model], rightDepth = right.depths[model];
    // Depth -1 means that this side has no record of the gene. Depths 2 and 1 take the right
    // record, 2 and 2 keep the left.
    if (leftDepth < 0 || (rightDepth >= 0 && rightDepth < leftDepth)) {
      nearest[model] = right.nodes[model];
    }
    assert(nearest[model] != nullptr);
  }
  return nearest;
}

}  // namespace tarpan
