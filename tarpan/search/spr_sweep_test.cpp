#include "tarpan/search/spr_sweep.hpp"

#include <string>

#include <gmock/gmock.h>

#include "common/testing/folder_test.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/start/starting_tree.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/taxa_hash.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {
namespace {

struct MoveCase {
  std::string name;
  bool thorough;
  std::vector<int> dataTypes;
  bool multiBranch;
  bool isConstrained = false;
};
// Six taxa stay as they are joined.
void ConstrainSomeTaxa(treeInstance& tr) {
  NoteBackbone(tr);
  for (int taxon = 7; taxon <= tr.mxtips; ++taxon) tr.constraintGroup[taxon] = -1;
  NoteGroups(tr);
}

class SprMovesTest : public testing::TestWithParam<MoveCase> {};

// A vector that wasn't brought up to date after a move shows at one of the next branches.
TEST_P(SprMovesTest, EveryBranchSeesTheTreeAsItIs) {
  OneThread threads;
  int moves = 0;
  for (unsigned seed = 1; seed <= 5; ++seed) {
    treeInstance tr = MakeExampleTree(threads, {.taxa = 12,
                                                .dataTypes = GetParam().dataTypes,
                                                .patterns = 60,
                                                .multiBranch = GetParam().multiBranch,
                                                .seed = seed});
    std::mt19937 random(seed);
    LinkRandomTree(tr, random);
    if (GetParam().isConstrained) ConstrainSomeTaxa(tr);
    evaluateGenericInitrav(tr, tr.start);
    sprState state;
    state.Thorough = GetParam().thorough;
    state.moveBaseLH = state.bestMoveLH = tr.likelihood;
    for (int i = 1; i <= 2 * tr.mxtips - 2; ++i) {
      const std::uint64_t topology = HashOfTopology(tr);
      const double before = state.moveBaseLH;
      rearrangeBIG(tr, state, tr.nodep[i], 1, 5);
      ASSERT_EQ(HashOfTopology(tr), topology);
      ASSERT_NEAR(evaluateGeneric(tr, tr.nodep[i]), before, 1e-6);
      if (state.bestMoveLH <= before) continue;
      restoreTreeFast(tr, state);
      ASSERT_NE(HashOfTopology(tr), topology);
      state.moveBaseLH = state.bestMoveLH = tr.likelihood;
      ++moves;
    }
    EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), state.moveBaseLH, 1e-6);
  }
  EXPECT_GT(moves, 10);
}

INSTANTIATE_TEST_SUITE_P(
    Modes, SprMovesTest,
    testing::Values(MoveCase{"Fast", false, {DNA_DATA}, false},
                    MoveCase{"Thorough", true, {DNA_DATA}, false},
                    MoveCase{"ThoroughUnderAConstraint", true, {DNA_DATA}, false, true},
                    MoveCase{
                        "ThoroughWithLengthsForEachPartition", true, {DNA_DATA, AA_DATA}, true}),
    [](const auto& test) { return test.param.name; });

TEST(SprSweepTest, FindsTheTreeOfTheData) {
  OneThread threads;
  for (const bool thorough : {false, true}) {
    treeInstance tr = MakeExampleTree(threads, {.taxa = 10, .patterns = 1000, .gaps = 0.0});
    const std::uint64_t truth = HashOfTopology(tr);
    std::mt19937 random(7);
    LinkRandomTree(tr, random);
    ASSERT_NE(HashOfTopology(tr), truth);
    evaluateGenericInitrav(tr, tr.start);
    treeEvaluate(tr, 1.0);
    sprState state;
    state.Thorough = thorough;
    analysisDef adef;
    bestTreeList candidates(20), best(1);
    saveBestTree(best, tr);
    for (int sweep = 0; sweep < 3; ++sweep) {
      const double previous = tr.likelihood;
      treeOptimizeRapid(tr, state, 1, 10, adef, candidates);
      if (!AdoptCandidates(tr, candidates, previous, best)) break;
      recallBestTree(best, 1, tr);
    }
    recallBestTree(best, 1, tr);
    EXPECT_EQ(HashOfTopology(tr), truth) << thorough;
  }
}

// From a tree that is two moves off, by way of one that is a single move off.
TEST(SprSweepTest, FindsABetterTreeBehindANeighbour) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 12, .patterns = 1000, .gaps = 0.0});
  const std::uint64_t truth = HashOfTopology(tr);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 1.0);
  sprState state;
  state.Thorough = true;
  state.cutoffThreshold = 1e9;
  const auto fitWorst = [&] {
    bestTreeList neighbours(5), fitted(1);
    ListNeighbours(tr, state, 2, 1e9, neighbours);
    recallBestTree(neighbours, neighbours.count(), tr);
    treeEvaluate(tr, 1.0);
    saveBestTree(fitted, tr);
    return fitted;
  };
  const bestTreeList near = fitWorst(), far = fitWorst();
  ASSERT_NE(near.entries.front().topology, truth);
  ASSERT_LT(far.entries.front().tree.likelihood, near.entries.front().tree.likelihood);
  recallBestTree(near, 1, tr);
  bestTreeList found(3);
  SearchNearChanges(tr, state, 5, far.entries.front().tree, found);
  ASSERT_GT(found.count(), 0);
  EXPECT_EQ(found.entries.front().topology, truth);
  recallBestTree(found, 1, tr);
  EXPECT_NEAR(evaluateGeneric(tr, tr.start), found.entries.front().tree.likelihood, 1e-6);
}

TEST(SprSweepTest, KeepsLengthsThatAFitMakesWorse) {
  OneThread threads;
  constexpr unsigned kSeed = 2365;  // such lengths are rare
  treeInstance tr = MakeExampleTree(threads, {.taxa = 8, .patterns = 8, .seed = kSeed});
  std::mt19937 random(kSeed);
  LinkRandomTree(tr, random);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 6.0 / 32.0);
  const double before = tr.likelihood;
  bestTreeList best(1);
  saveBestTree(best, tr);
  treeEvaluate(tr, 1.0);
  ASSERT_LT(tr.likelihood, before - 1.0);
  FitBestTree(tr, best);
  EXPECT_EQ(tr.likelihood, before);
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), before, 1e-6);
}

struct SearchConstraint {
  std::string name, newick;
  bool analysisDef::*option;
  std::vector<std::set<int>> groups;
};
class SearchConstraintTest : public common::FolderTest,
                             public testing::WithParamInterface<SearchConstraint> {
 protected:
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
      EXPECT_TRUE(KeepsGroups(tr, {1, 2, 3, 5, 6, 7, 9}, GetParam().groups));
      otherTrees += HashOfTopology(tr) != start;
    }
  }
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
