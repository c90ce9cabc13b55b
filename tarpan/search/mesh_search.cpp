/*
 * Does one round of subtree moves after a fit of the model. meshTreeSearch evaluates the tree, has
 * it scanned with SharedTreeMoves or, for trees of genes, GeneTreeMoves, then makes the winning
 * move and writes the tree. SharedTreeMoves changes the tree itself during the scan: Prune comes
 * first, then the calls to Score, and Restore ends it.
 */
#include "tarpan/search/mesh_search.hpp"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/search/gene_moves.hpp"
#include "tarpan/search/move_scan.hpp"
#include "tarpan/search/spr_moves.hpp"
#include "tarpan/trees/newick_writer.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

void FitModel(treeInstance& tr, const analysisDef& adef) {
  const double start = gettime();
  modOpt(tr, adef, false, false, 5.0);
  printBothOpen("Model optimization time: %f %f\n", gettime() - start, tr.likelihood);
}

// Moves subtrees of the one tree that all partitions share.
class SharedTreeMoves : public PrunedTree {
 public:
  SharedTreeMoves(treeInstance& tr, bool thorough) : tr_(tr), thorough_(thorough) {}

  void Prune(nodeptr p) override {
    // Noted before removeNodeBIG takes p out, as Restore needs the old neighbours and their
    // lengths.
    p1_ = p->next->back;
    p2_ = p->next->next->back;
    z1_ = BranchValues(p1_);
    z2_ = BranchValues(p2_);
    removeNodeBIG(tr_, p);
  }

  double Score(nodeptr p, nodeptr q) override {
    // Ends and lengths are noted first, as insertBIG puts p between q and r and may change the
    // lengths around it.
    const nodeptr r = q->back;
    const nodeptr s = p->back;
    const std::vector<double> zq = BranchValues(q);
    const std::vector<double> zs = BranchValues(s);
    insertBIG(tr_, p, q, thorough_);
    // Each looks at the branch to which the vectors were turned last.
    const double likelihood = evaluateGeneric(tr_, thorough_ ? p->next->next : p);
    // Closes the branch of q again. The other two records of p keep stale links until the next
    // insertion or Restore.
    hookup(q, r, zq);
    hookup(p, s, zs);
    return likelihood;
  }

  // Also undoes the direct link between the neighbours, as hookup gives both a new partner. The
  // vector at p is computed again because Score left it made for another place.
  void Restore(nodeptr p) override {
    hookup(p->next, p1_, z1_);
    hookup(p->next->next, p2_, z2_);
    newviewGeneric(tr_, p);
  }

 private:
  std::vector<double> BranchValues(nodeptr p) const { return {p->z, p->z + tr_.numBranches}; }

  treeInstance& tr_;
  bool thorough_;
  nodeptr p1_ = nullptr, p2_ = nullptr;  // the neighbours of the pruned node
  std::vector<double> z1_, z2_;
};

SubtreeMove FindBestMove(treeInstance& tr, bool thorough) {
  // 12 taxa give 9 nodes, 20 give 10.
  const int maxDistance = std::min(10, tr.ntips - 3);
  if (!tr.multiGene) {
    std::printf("Enter %f\n", tr.likelihood);
    SharedTreeMoves moves(tr, thorough);
    return FindBestMove(tr, moves, maxDistance);
  }
  GeneTreeMoves moves(tr, thorough);
  const SubtreeMove best = FindBestMove(tr, moves, maxDistance);
  printBothOpen("Number of terrace moves encountered during SPR: %d\n", moves.terraceCounter());
  return best;
}

}  // namespace

void meshTreeSearch(treeInstance& tr, const analysisDef& adef, bool thorough) {
  FitModel(tr, adef);
  const double start = gettime();
  evaluateGenericInitrav(tr, tr.start);
  nodeRectifier(tr);
  const SubtreeMove best = FindBestMove(tr, thorough);
  // Scoring overwrote tr.likelihood, and the message below needs that of the tree before the move.
  evaluateGenericInitrav(tr, tr.start);
  if (best.bestPruneNode != nullptr) {
    printBothOpen("Done %f -> %f best insert at %d remove at %d\n", tr.likelihood, best.bestMoveLH,
                  best.bestInsertBranch->number, best.bestPruneNode->number);
    executeInsert(best);
  } else {
    printBothOpen("SPR moves did not yield an imporved tree\n");
  }
  WriteWhole(ResultPath("sprTree"), Tree2String(tr, tr.start->back));
  const double end = gettime();
  printBothOpen("SPR time: %f\n", end - start);
  printBothOpen("Total time: %f\n", end - tr.masterTime);
}

}  // namespace tarpan
