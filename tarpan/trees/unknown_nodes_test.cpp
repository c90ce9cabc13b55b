/*
 * Tests on four taxa and two partitions that a node takes its place from the partition that knows
 * it.
 */
#include "tarpan/trees/unknown_nodes.hpp"

#include <cmath>

#include <gtest/gtest.h>

#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/bipartitions.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {
namespace {

void SetLengths(nodeptr p, double first, double second) {
  hookup(p, p->back, std::vector{std::exp(-first), std::exp(-second)});
}

// The second partition lacks t2, so the way from t1 to the others is all that it knows.
TEST(UnknownNodesTest, AreWhereOtherPartitionsHaveThem) {
  TestTree tree(4);
  treeInstance& tr = tree.tr;
  tr.numBranches = 2;
  tr.multiBranch = true;
  buildNodeRecords(tr);
  tr.fracchanges = {1.0, 3.0};
  tr.partitionContributions = {0.5, 0.5};
  tr.coveredPartitions = {0, 3, 1, 3, 3};
  tree.Read("((t1,t2),t3,t4);");
  const nodeptr tip = tr.nodep[1], inner = InnerBranches(tr).front(), other = tr.nodep[3];
  SetLengths(tip, 0.1, 1.9);
  SetLengths(inner, 0.3, 0.1);
  SetLengths(other, 0.2, 0.7);
  PlaceUnknownNodes(tr);
  // The way is 1.9 + 0.1 = 2.0 long in the second partition. The first has 0.1 and 0.3 there, so
  // the shares are 1/4 and 3/4: 0.5 and 1.5.
  EXPECT_NEAR(-std::log(tip->z[1]), 0.5, 1e-9);
  EXPECT_NEAR(-std::log(inner->back->z[1]), 1.5, 1e-9);
  // Both t3 and t4 have data, so the way ends at their node and this branch stays as it was.
  EXPECT_NEAR(-std::log(other->z[1]), 0.7, 1e-9);
  EXPECT_NEAR(-std::log(tip->z[0]), 0.1, 1e-9);
}

}  // namespace
}  // namespace tarpan
