/*
 * Compares split numbers with an independent record, a map from sets of taxa to numbers, over many
 * random trees. Further tests force equal hashes and follow the convergence criterion through
 * successive trees.
 */
#include "tarpan/trees/bipartitions.hpp"

#include <map>
#include <set>

#include <gmock/gmock.h>

#include "tarpan/trees/testing/test_tree.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAreArray;

std::set<int> TipsBehind(const treeInstance& tr, nodeptr p) {
  std::vector<std::uint8_t> present(tr.mxtips + 1);
  markNodesInTree(p, tr, present);
  std::set<int> tips;
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    if (present[taxon]) tips.insert(taxon);
  }
  return tips;
}

TEST(BipartitionTest, HaveOneNumberInAllTrees) {
  TestTree tree(8);
  bipartitionHashTable table;
  std::map<std::set<int>, int> numbers;
  for (int seed = 1; seed < 200; ++seed) {
    tree.MakeRandom(seed);
    // Find comes before Insert, so a split that is new with this tree must still give -1.
    const std::vector<int> found = table.Find(tree.tr);
    const std::vector<int> splits = table.Insert(tree.tr);
    const std::vector<nodeptr> branches = InnerBranches(tree.tr);
    // An unrooted binary tree of 8 taxa has 8 - 3 = 5 inner branches.
    ASSERT_EQ(splits.size(), 5U);
    ASSERT_EQ(branches.size(), 5U);
    for (std::size_t i = 0; i < splits.size(); ++i) {
      const std::set<int> taxa = TipsBehind(tree.tr, branches[i]);
      EXPECT_FALSE(taxa.contains(1));
      // The size before the insertion is the next free number, as in the table. A known set keeps
      // its old one.
      const auto [known, isNew] = numbers.emplace(taxa, static_cast<int>(numbers.size()));
      EXPECT_EQ(splits[i], known->second);
      EXPECT_EQ(found[i], isNew ? -1 : splits[i]);
      EXPECT_THAT(table.Taxa(splits[i]), UnorderedElementsAreArray(taxa));
    }
  }
  EXPECT_EQ(table.entryCount(), static_cast<int>(numbers.size()));
}

TEST(BipartitionTest, AreToldApartWhenTheirHashesAreEqual) {
  TestTree tree(6);
  // Equal tip hashes cancel in pairs: {t3,t4} and {t5,t6} both get hash 0 and size 2, so only
  // comparing the taxa tells them apart.
  for (treeNode& node : tree.tr.storage.nodes) node.tipHash = 1;
  bipartitionHashTable table;
  tree.Read("((t1,t2),(t3,t4),(t5,t6));");
  EXPECT_THAT(table.Insert(tree.tr), ElementsAre(0, 1, 2));
  tree.Read("((t1,t2),(t3,t5),(t4,t6));");
  // The split of t1 and t2 from the rest is known from the first tree; the other two are new.
  EXPECT_THAT(table.Insert(tree.tr), testing::UnorderedElementsAre(3, 4, testing::Le(2)));
}

TEST(ConvergenceCriterionTest, IsTheShareOfDifferentSplits) {
  TestTree tree(6);
  bipartitionHashTable last;
  tree.Read("((t1,t2),(t3,t4),(t5,t6));");
  convergenceCriterion(tree.tr, last);
  EXPECT_EQ(convergenceCriterion(tree.tr, last), 0.0);
  tree.Read("((t1,t2),(t3,t5),(t4,t6));");
  EXPECT_DOUBLE_EQ(convergenceCriterion(tree.tr, last), 2.0 / 3);
  tree.Read("((t1,t3),(t2,t5),(t4,t6));");
  // Only {t4,t6} is shared with the tree before, so 4 of 6 differ. Had the first tree's splits
  // stayed in the table, the result would be 1.
  EXPECT_DOUBLE_EQ(convergenceCriterion(tree.tr, last), 2.0 / 3);
}

}  // namespace
}  // namespace tarpan
