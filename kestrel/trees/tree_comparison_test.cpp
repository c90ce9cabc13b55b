/*
 * Checks that comparisons ignore the order of children, and that the choice of root tip matters
 * for whole trees but not for unrooted topologies.
 */
#include "kestrel/trees/tree_comparison.hpp"

#include <gmock/gmock.h>

#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

TEST(AreTopologiesSameTest, IgnoresSidesAndTheRootOfUnrootedTrees) {
  const TreePtr tree = TreeFrom("((1,2),(3,4),5)");
  EXPECT_TRUE(AreTopologiesSame(*tree, *TreeFrom("((4,3),(1,2),5)")));
  // Rooted at tip 3 instead of 5, yet it has the same inner branches, 12|345 and 34|125.
  EXPECT_TRUE(AreTopologiesSame(*tree, *TreeFrom("(4,((2,1),5),3)")));
  EXPECT_FALSE(AreTopologiesSame(*tree, *TreeFrom("((1,3),(2,4),5)")));

  const TreePtr rooted = TreeFrom("((1,2),(3,4))");
  EXPECT_TRUE(AreTopologiesSame(*rooted, *TreeFrom("((4,3),(1,2))")));
  EXPECT_FALSE(AreTopologiesSame(*rooted, *TreeFrom("(((1,2),3),4)")));
  EXPECT_FALSE(AreTopologiesSame(*rooted, *tree));  // as many nodes of each kind
}

TEST(AreTreesSameTest, ComparesBranchLengths) {
  const TreePtr tree = TreeFrom("((1:1,2:2):3,3:4,4:5)");
  // The length 4.0000005 is off by 5e-7, within the tolerance of 1e-6.
  EXPECT_TRUE(AreTreesSame(*tree, *TreeFrom("(3:4.0000005,(2:2,1:1):3,4:5)")));
  EXPECT_FALSE(AreTreesSame(*tree, *TreeFrom("(3:4,(2:2,1:1):3,4:5.1)")));
  // Branches and lengths agree, but root tips 3 and 4 have branches longer than 0.
  EXPECT_FALSE(AreTreesSame(*tree, *TreeFrom("(4:5,(2:2,1:1):3,3:4)")));  // another root
}

}  // namespace
}  // namespace kestrel
