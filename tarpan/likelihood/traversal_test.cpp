/*
 * Checks the lists of updates on ladder-shaped trees, where each inner node carries at least one
 * tip: their order, the clamped branch values and that great depth does no harm.
 */
#include "tarpan/likelihood/traversal.hpp"

#include <cmath>

#include <gmock/gmock.h>

#include "tarpan/records/node_links.hpp"

namespace tarpan {
namespace {

// Taxa 1, 2, 3 and so on leave the tree one after the other.
void LinkLadder(treeInstance& tr, int taxa) {
  tr.mxtips = taxa;
  buildNodeRecords(tr);
  nodeptr end = tr.nodep[1];
  for (int tip = 2; tip < taxa; ++tip) {
    // With 5 taxa the inner nodes are 6, 7 and 8, which carry tips 2, 3 and 4; tip 5 closes the
    // ladder at node 8.
    const nodeptr inner = tr.nodep[taxa + tip - 1];
    hookupDefault(inner, end, 1);
    hookupDefault(inner->next, tr.nodep[tip], 1);
    end = inner->next->next;
  }
  hookupDefault(end, tr.nodep[taxa], 1);
}

TEST(TraversalTest, ListsChildrenFirstAndATipBeforeAnInnerNode) {
  OneThread threads;
  treeInstance tr(threads);
  LinkLadder(tr, 5);
  // This has no finite logarithm, so the list must show that of zmin instead.
  tr.nodep[5]->z[0] = 0.0;
  determineFullTraversal(tr.nodep[1], tr);
  const traversalDescriptor& list = tr.td[0];
  ASSERT_EQ(list.count, 4);
  EXPECT_EQ(list.entries[0].pNumber, 1);
  EXPECT_EQ(list.Qz(0)[0], defaultz);
  EXPECT_EQ(list.entries[1].tipCase, TIP_TIP);
  EXPECT_EQ(list.entries[1].pNumber, 8);
  EXPECT_EQ(list.Rz(1)[0], std::log(zmin));
  EXPECT_EQ(list.entries[2].tipCase, TIP_INNER);
  EXPECT_EQ(list.entries[2].qNumber, 3);
  EXPECT_EQ(list.entries[2].rNumber, 8);
  EXPECT_EQ(list.entries[3].pNumber, 6);
}

TEST(TraversalTest, TreesMayBeAsDeepAsTheyHaveTaxa) {
  OneThread threads;
  treeInstance tr(threads);
  LinkLadder(tr, 300'000);
  determineFullTraversal(tr.nodep[1], tr);
  // The branch and one update for each of the 299,998 inner nodes.
  EXPECT_EQ(tr.td[0].count, 299'999);
  ListBranch(tr.nodep[300'000], tr.nodep[300'000]->back, tr);  // everything looks the other way
  EXPECT_EQ(tr.td[0].count, 299'999);
}

}  // namespace
}  // namespace tarpan
