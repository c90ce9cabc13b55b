/*
 * Resolves the same polytomous tree 2000 times and looks at the clades that come out: which trees
 * are reached, and whether constraints hold in each of them. A tree is compared as the set of its
 * clades, so the order of children doesn't matter. Expected numbers of trees come from counting
 * binary trees by hand.
 */
#include "kestrel/trees/random_resolution.hpp"

#include <map>

#include <gmock/gmock.h>

#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/polytomous_tree.hpp"
#include "kestrel/trees/testing/constraints_test.hpp"
#include "kestrel/trees/testing/poly_tree_text.hpp"

namespace kestrel {
namespace {

class RandomResolutionTest : public ConstraintsTest {
 protected:
  // The clades of many random resolutions.
  std::vector<std::set<BitSet>> Resolve(const std::string& text, bool isRooted) {
    const TreePtr tree = AllocateFixedTree(localTaxa.numLocalTaxa, isRooted);
    Constrain(*tree);
    std::vector<std::set<BitSet>> results;
    // The fixed start makes the runs repeatable. The seed moves on with each draw, so it is set
    // outside the loop; inside, all rounds would be alike.
    Seed seed = 4711;
    for (int i = 0; i < 2000; ++i) {
      const PolyTreePtr poly = PolyTreeFrom(text);
      const ResolveResult result = RandResolve(tree.get(), *poly, seed, isRooted);
      // Dead ends are left out, so there may be fewer than 2000 results.
      if (result == kDeadEnd) continue;
      EXPECT_EQ(result, kResolved);
      // The rooted binary tree has one node more, above the real root: 10 against 9 for five tips.
      EXPECT_EQ(poly->nNodes, tree->nNodes - (isRooted ? 1 : 0));
      EXPECT_EQ(poly->root->index, poly->nNodes - 1);
      // RandResolve has released the split space, so it is made again to read the clades.
      AllocatePolyTreePartitions(*poly);
      std::set<BitSet> clades;
      for (const PolyNode* node : poly->intDownPass) {
        clades.emplace(node->split.begin(), node->split.end());
      }
      results.push_back(clades);
    }
    return results;
  }
};

TEST_F(RandomResolutionTest, ReachesEveryTreeAndKeepsTheClades) {
  DefineTaxa(6);
  std::map<std::set<BitSet>, int> counts;
  for (const std::set<BitSet>& clades : Resolve("((4,5,6),1,2,3)", YES)) {
    EXPECT_TRUE(clades.contains(Set({4, 5, 6})));
    ++counts[clades];
  }
  EXPECT_EQ(counts.size(), 15U * 3U);  // of four branches, of three tips

  counts.clear();
  for (const std::set<BitSet>& clades : Resolve("(1,2,3,4,5,6)", NO)) ++counts[clades];
  // Unrooted trees of six tips number 3 * 5 * 7 = 105.
  EXPECT_EQ(counts.size(), 105U);
}

TEST_F(RandomResolutionTest, NeverMakesAForbiddenClade) {
  DefineTaxa(5);
  Define(NEGATIVE_CONSTRAINT, {1, 2, 3});
  std::set<std::set<BitSet>> trees;
  for (const std::set<BitSet>& clades : Resolve("(1,2,3,4,5)", YES)) {
    EXPECT_FALSE(clades.contains(Set({1, 2, 3})));
    trees.insert(clades);
  }
  // Five tips have 105 rooted trees. The forbidden clade can be resolved in 3 ways and joined with
  // 4 and 5 in 3 ways, so 9 trees drop out and 96 remain.
  EXPECT_EQ(trees.size(), 105U - 3U * 3U);
}

TEST_F(RandomResolutionTest, KeepsTheTaxaOfAPartialConstraintApart) {
  DefineTaxa(6);
  localTaxa.localOutGroup = 5;
  Define(PARTIAL_CONSTRAINT, {1, 2}, {3, 4});
  for (const bool isRooted : {YES, NO}) {
    const auto results = Resolve("(1,2,3,4,5,6)", isRooted);
    // Many runs may end in a dead end here, but more than a quarter have to succeed.
    EXPECT_GT(results.size(), 500U);
    for (const std::set<BitSet>& clades : results) {
      // A clade separates the pairs when it holds 1 and 2 but neither 3 nor 4. Without a root
      // either side of a branch may be the clade, so the reverse counts too.
      const auto separates = [isRooted](const BitSet& clade) {
        const bool one = IsPartNested(Set({1, 2}), clade) && IsSectionEmpty(Set({3, 4}), clade);
        const bool two = IsPartNested(Set({3, 4}), clade) && IsSectionEmpty(Set({1, 2}), clade);
        return one || (!isRooted && two);
      };
      EXPECT_TRUE(std::ranges::any_of(clades, separates));
    }
  }
}

TEST_F(RandomResolutionTest, ReportsAConstraintThatAHardOneBreaks) {
  DefineTaxa(5);
  Define(HARD_CONSTRAINT, {1, 2, 3});
  Define(NEGATIVE_CONSTRAINT, {1, 2, 3});
  const PolyTreePtr poly = PolyTreeFrom("((1,2,3),4,5)");
  // Ties the clade to the first constraint, which the message then names as "c0".
  poly->root->left->lockId = 0;
  const TreePtr tree = AllocateFixedTree(5, YES);
  Constrain(*tree);
  Seed seed = 1;
  testing::internal::CaptureStdout();
  EXPECT_EQ(RandResolve(tree.get(), *poly, seed, YES), kResolveFailed);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Could not build a constraint tree since hard constraint \"c0\" and constraint "
            "\"c1\" are incompatible\n");
  // The conflict is found before anything is drawn, so the seed hasn't moved.
  EXPECT_EQ(seed, 1);
}

}  // namespace
}  // namespace kestrel
