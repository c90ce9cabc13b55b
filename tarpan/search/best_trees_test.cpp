/*
 * Trees of known or made-up likelihood are saved, the working tree is changed, and then ranks,
 * order and recalled trees are checked. Two of the tests set likelihoods by hand, as only the
 * bookkeeping matters there; the other two compute them, to see that the vectors fit the tree
 * again.
 */
#include "tarpan/search/best_trees.hpp"

#include <gtest/gtest.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/trees/taxa_hash.hpp"

namespace tarpan {
namespace {

TEST(BestTreesTest, KeepsEachTopologyOnceAndTheBestFirst) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 8});
  std::mt19937 random(5);
  savedTopology a, b, c, d;
  for (savedTopology* tree : {&a, &b, &c, &d}) {
    LinkRandomTree(tr, random);
    SaveTopology(tr, *tree);
  }
  struct Save {
    const savedTopology& tree;
    double likelihood;
    int rank;
  };
  bestTreeList list(2);
  // The list has two places. The second save of b is worse but replaces the first, and falls to
  // rank 2. Then c fails with -30.0 against -20.0, but a tie at -20.0 is enough to push b out.
  // Last, d replaces c and goes ahead of a, which leaves a at rank 2.
  for (const Save& save : {Save{a, -10.0, 1}, Save{b, -5.0, 1}, Save{b, -20.0, 2},
                           Save{c, -30.0, 0}, Save{c, -20.0, 2}, Save{d, -8.0, 1}}) {
    RecallTopology(save.tree, tr);
    tr.likelihood = save.likelihood;
    tr.start = tr.nodep[3];  // any tip will do
    EXPECT_EQ(saveBestTree(list, tr), save.rank) << save.likelihood;
  }
  ASSERT_EQ(list.count(), 2);
  RecallTopology(a, tr);
  const std::uint64_t second = HashOfTopology(tr);
  recallBestTree(list, 2, tr);
  EXPECT_EQ(tr.likelihood, -10.0);
  EXPECT_EQ(HashOfTopology(tr), second);
}

TEST(BestTreesTest, KeepsOneOfTheTreesThatTheDataCantTellApart) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 8});
  std::mt19937 random(5);
  bestTreeList list(3, 0.01);
  // The second and third are only 0.005 away from the first and are dropped, even the better one.
  // The last is 0.02 away and stays.
  for (const double likelihood : {-10.0, -10.005, -9.995, -10.02}) {
    LinkRandomTree(tr, random);
    tr.likelihood = likelihood;
    saveBestTree(list, tr);
  }
  ASSERT_EQ(list.count(), 2);
  EXPECT_EQ(list.entries[0].tree.likelihood, -10.0);
  EXPECT_EQ(list.entries[1].tree.likelihood, -10.02);
}

TEST(BestTreesTest, BringsBackTheTreeWithItsLengths) {
  OneThread threads;
  treeInstance tr =
      MakeExampleTree(threads, {.taxa = 9, .dataTypes = {DNA_DATA, AA_DATA}, .multiBranch = true});
  const double before = evaluateGenericInitrav(tr, tr.start);
  bestTreeList list(1);
  saveBestTree(list, tr);
  std::mt19937 random(3);
  LinkRandomTree(tr, random);
  recallBestTree(list, 1, tr);
  // The saved number comes back as it was. Computing it anew from the recalled lengths may differ
  // by rounding.
  EXPECT_EQ(tr.likelihood, before);
  EXPECT_NEAR(evaluateGeneric(tr, tr.start), before, 1e-9);
}

TEST(BestTreesTest, ComputesWhatHasChangedBetweenSimilarTrees) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 12});
  const double before = evaluateGenericInitrav(tr, tr.start);
  bestTreeList list(1);
  saveBestTree(list, tr);
  // With 12 taxa the first is a tip and the others are inner nodes, so changes at both kinds of
  // branch are undone.
  for (const nodeptr p : {tr.nodep[5], tr.nodep[15], tr.nodep[18]}) {
    // Both records of a branch hold its length and must agree.
    p->z[0] = p->back->z[0] = 0.5;
    evaluateGenericInitrav(tr, tr.start);
    evaluateGeneric(tr, tr.nodep[9]);  // turns vectors
    recallSimilarTree(list, 1, tr);
    EXPECT_EQ(evaluateGeneric(tr, tr.start), before);
  }
}

}  // namespace
}  // namespace tarpan
