/*
 * Checks the search for the best subtree move over genes with trees of their own, once in each
 * scoring mode. MakeGenes builds a tree with three partitions, exchanges two tips so that there is
 * something to gain, and fits the lengths. Both tests let FindBestGeneMove pick a move and hold
 * its score against a likelihood got in another way: on one shared tree, or on the changed tree
 * after a new fit.
 */
#include "tarpan/search/gene_moves.hpp"

#include <algorithm>
#include <random>

#include <gmock/gmock.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/gene_trees.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/search/spr_moves.hpp"
#include "tarpan/testing/example_tree.hpp"

namespace tarpan {
namespace {

// Twelve taxa less three, the limit that mesh_search.cpp sets for a tree of this size too.
inline constexpr int kMaxDistance = 9;

struct GeneSettings {
  int missingTaxa = 0;  // at most, in each gene
  bool multiGene = true;
  unsigned seed = 1;
};

// Starts from default lengths and sets up the mesh before the full evaluation, so it also works
// after executeInsert, which only links nodes.
void FitLengths(treeInstance& tr) {
  std::ranges::fill(tr.storage.z, defaultz);
  setupPointerMesh(tr);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 1.0);
}

// Three genes, and a tree on which two taxa have changed places.
treeInstance MakeGenes(JobRunner& threads, const GeneSettings& settings) {
  treeInstance tr = MakeExampleTree(threads, {.taxa = 12,
                                              .dataTypes = {DNA_DATA, AA_DATA, DNA_DATA},
                                              .patterns = 40,
                                              .multiBranch = true,
                                              .minBranch = 0.85,
                                              .multiGene = settings.multiGene,
                                              .seed = settings.seed});
  std::mt19937 random(settings.seed);
  for (const partitionInfo& gene : tr.partitionData) {
    // The same tip may be drawn twice, so five draws can leave fewer than five taxa missing.
    for (int i = 0; i < settings.missingTaxa; ++i) {
      const int tip = std::uniform_int_distribution<int>(1, tr.mxtips)(random);
      std::fill_n(tr.cdta.tipPatterns[tip].begin() + gene.lower, gene.Width(),
                  static_cast<std::uint8_t>(getUndetermined(gene.dataType)));
    }
  }
  threadFixModelIndices(tr);
  // Kept because the first hookup overwrites nodep[3]->back.
  const nodeptr p = tr.nodep[3]->back;
  hookupDefault(tr.nodep[3], tr.nodep[9]->back, tr.numBranches);
  hookupDefault(tr.nodep[9], p, tr.numBranches);
  testing::internal::CaptureStdout();
  makeMissingData(tr);
  testing::internal::GetCapturedStdout();
  FitLengths(tr);
  return tr;
}

SubtreeMove FindBestGeneMove(treeInstance& tr, GeneTreeMoves& moves) {
  testing::internal::CaptureStdout();
  const SubtreeMove best = FindBestMove(tr, moves, kMaxDistance);
  testing::internal::GetCapturedStdout();
  return best;
}

class GeneMovesTest : public testing::TestWithParam<bool> {};

TEST_P(GeneMovesTest, WithAllTaxaAreThoseOfTheSharedTree) {
  OneThread threads;
  for (unsigned seed = 1; seed <= 5; ++seed) {
    treeInstance shared = MakeGenes(threads, {.multiGene = false, .seed = seed});
    treeInstance genes = MakeGenes(threads, {.seed = seed});
    GeneTreeMoves moves(genes, GetParam());
    const SubtreeMove found = FindBestGeneMove(genes, moves);
    EXPECT_EQ(moves.terraceCounter(), 0);

    // Both trees come from the same steps and seed, so a record lies at the same offset from
    // nodep[1] in each.
    const nodeptr p = shared.nodep[1] + (found.bestPruneNode - genes.nodep[1]);
    const nodeptr q = shared.nodep[1] + (found.bestInsertBranch - genes.nodep[1]);
    removeNodeBIG(shared, p);
    insertBIG(shared, p, q, GetParam());
    EXPECT_NEAR(evaluateGeneric(shared, p), found.bestMoveLH, 0.01);
  }
}

TEST_P(GeneMovesTest, ScoreTheTreesThatTheGenesGet) {
  OneThread threads;
  for (unsigned seed = 1; seed <= 12; ++seed) {
    treeInstance tr = MakeGenes(threads, {.missingTaxa = 5, .seed = seed});
    const double before = tr.likelihood;
    GeneTreeMoves moves(tr, GetParam());
    const SubtreeMove best = FindBestGeneMove(tr, moves);
    EXPECT_GT(moves.terraceCounter(), 0);
    // Nodes 1 to 22 for 12 taxa. The likelihood must be the same wherever it is taken, which shows
    // that the scan has put the tree back.
    for (int node = 1; node < 2 * tr.mxtips - 1; ++node) {
      ASSERT_NEAR(evaluateGeneric(tr, tr.nodep[node]), before, 1e-6) << "node " << node;
    }
    // Stops here if no move was found, as executeInsert would then follow null pointers.
    ASSERT_GT(best.bestMoveLH, before);
    executeInsert(best);
    FitLengths(tr);
    EXPECT_GT(tr.likelihood, best.bestMoveLH - 0.01);
  }
}

INSTANTIATE_TEST_SUITE_P(Modes, GeneMovesTest, testing::Bool(),
                         [](const auto& test) { return test.param ? "Thorough" : "Fast"; });

}  // namespace
}  // namespace tarpan
