/*
 * Checks sweeps of subtree moves on data that evolved on a known tree. One test swaps that tree
 * for a random one and repeats sweep, adoption of candidates and recall of the best tree, until
 * the topology hash is that of the data again. The other draws starting trees under a constraint
 * and inspects the whole candidate list a sweep leaves behind, so a single tree that breaks a
 * group fails it.
 */
#include "tarpan/search/spr_sweep.hpp"

#include <string>

#include <gmock/gmock.h>

#include "common/testing/folder_test.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/search/candidate_fits.hpp"
#include "tarpan/start/starting_tree.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/trees/taxa_hash.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {
namespace {

TEST(SprSweepTest, FindsTheTreeOfTheData) {
  OneThread threads;
  for (const bool thorough : {false, true}) {
    treeInstance tr = MakeExampleTree(threads, {.taxa = 10, .patterns = 1000, .gaps = 0.0});
    // Taken before LinkRandomTree, which overwrites the links of the true tree.
    const std::uint64_t truth = HashOfTopology(tr);
    std::mt19937 random(7);
    LinkRandomTree(tr, random);
    ASSERT_NE(HashOfTopology(tr), truth);
    // The new links make the earlier vectors stale, so a full evaluation has to come before the
    // fit, and both before the first sweep.
    evaluateGenericInitrav(tr, tr.start);
    treeEvaluate(tr, 1.0);
    sprState state;
    state.Thorough = thorough;
    analysisDef adef;
    bestTreeList candidates(20), best(1);
    saveBestTree(best, tr);
    for (int sweep = 0; sweep < 3; ++sweep) {
      // The sweep keeps good moves at once and so changes tr.likelihood; the value to beat must be
      // noted first.
      const double previous = tr.likelihood;
      treeOptimizeRapid(tr, state, 1, 10, adef, candidates);
      if (!AdoptCandidates(tr, candidates, previous, best)) break;
      recallBestTree(best, 1, tr);
    }
    // When the loop breaks, `tr` needn't hold the best tree, so it is fetched once more.
    recallBestTree(best, 1, tr);
    EXPECT_EQ(HashOfTopology(tr), truth) << thorough;
  }
}

struct SearchConstraint {
  std::string name, newick;
  bool analysisDef::*option;
  std::vector<std::set<int>> groups;
};
class SearchConstraintTest : public common::FolderTest,
                             public testing::WithParamInterface<SearchConstraint> {
 protected:
  // runFiles is shared by the whole program; without the reset a later test would see the path of
  // this one's folder.
  ~SearchConstraintTest() override { runFiles = {}; }
};

// The data come from random trees that contradict the constraint, which lacks half of the taxa.
TEST_P(SearchConstraintTest, HoldsForEveryTreeOfASweep) {
  Write("a.tree", GetParam().newick + "\n");
  runFiles.tree_file = Path("a.tree");
  OneThread threads;
  int otherTrees = 0;
  for (unsigned seed = 1; seed <= 8; ++seed) {
    treeInstance tr = MakeExampleTree(threads, {.taxa = 14, .patterns = 100, .seed = seed});
    analysisDef adef;
    adef.restart = true;
    adef.*GetParam().option = true;
    tr.parsimonySeed = adef.parsimonySeed = seed;
    getStartingTree(tr, adef);
    const std::uint64_t start = HashOfTopology(tr);
    sprState state;
    bestTreeList candidates(20);
    treeOptimizeRapid(tr, state, 1, 10, adef, candidates);
    for (int rank = 1; rank <= candidates.count(); ++rank) {
      recallBestTree(candidates, rank, tr);
      // These seven taxa are the ones both constraints name. The other seven of the 14 may stand
      // anywhere, so they are left out of the comparison.
      EXPECT_TRUE(KeepsGroups(tr, {1, 2, 3, 5, 6, 7, 9}, GetParam().groups));
      otherTrees += HashOfTopology(tr) != start;
    }
  }
  // A sweep that never left its start would pass the check above. With 8 seeds and lists of 20
  // there are at most 160 trees, so more than 40 means over five other trees per seed on average.
  EXPECT_GT(otherTrees, 40);
}

INSTANTIATE_TEST_SUITE_P(Trees, SearchConstraintTest,
                         testing::Values(SearchConstraint{"Backbone",
                                                          "(t1,(t6,(t5,t9)),(t2,(t7,t3)));",
                                                          &analysisDef::binaryConstraint,
                                                          {{5, 6, 9}, {5, 9}, {2, 3, 7}, {3, 7}}},
                                         SearchConstraint{"Groups",
                                                          "((t1,t5,t9),(t2,(t7,t3)),t6);",
                                                          &analysisDef::groupingConstraint,
                                                          {{1, 5, 9}, {2, 3, 7}, {3, 7}}}),
                         [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan
