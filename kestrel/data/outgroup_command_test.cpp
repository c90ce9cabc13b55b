/*
 * Checks how the outgroup command finds its taxon and that existing trees follow the change.
 */
#include "kestrel/data/outgroup_command.hpp"

#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/tree_constraints.hpp"

namespace kestrel {
namespace {

TEST_F(KestrelTest, OutgroupIsANameOrANumber) {
  // The second taxon is named 3, so "outgroup 3" can mean a name or a position.
  ASSERT_EQ(Execute(DataBlock({"ape A", "3 C", "cat G"})), NO_ERROR) << printed;
  ASSERT_EQ(Execute("outgroup CAT;"), NO_ERROR) << printed;
  EXPECT_EQ(printed, "   Setting outgroup to taxon \"cat\"\n");
  EXPECT_EQ(taxa.outGroupNum, 2);
  ASSERT_EQ(Execute("outgroup 3;"), NO_ERROR) << printed;
  EXPECT_EQ(taxa.outGroupNum, 1);  // names come first
  ASSERT_EQ(Execute("outgroup 1;"), NO_ERROR) << printed;
  EXPECT_EQ(taxa.outGroupNum, 0);
  EXPECT_EQ(Execute("outgroup 4;"), ERROR);
  EXPECT_EQ(printed, "   Taxon number 4 is out of range\n");
  EXPECT_EQ(Execute("outgroup bat;"), ERROR);
  EXPECT_EQ(printed, "   Could not find taxon bat in list of taxa\n");
}

// The block gives a count but no labels, and the range is taken from the names, so even 2 is
// refused.
TEST_F(KestrelTest, OutgroupNeedsNamedTaxa) {
  EXPECT_EQ(Execute("begin taxa; dimensions ntax=3; outgroup 2;"), ERROR);
}

TEST_F(KestrelTest, OutgroupRootsTheTreesAnew) {
  // The constraint must still hold after each new rooting.
  ASSERT_EQ(Execute(DataBlock({"ape ACGT", "bat ACGA", "cat AGGC", "dog ACTT", "elk ACTA"}) +
                    "constraint c = ape bat;\nprset topologypr=constraints(c);"),
            NO_ERROR)
      << printed;
  BinaryTree& tree = GetTreeFromIndex(0, 7, 0);
  // Moving the root should not change the sum of the branch lengths, so this value serves for all
  // three outgroups.
  const KesFlt length = TreeLen(tree);
  for (const int outgroup : {2, 4, 1}) {
    ASSERT_EQ(Execute("outgroup " + std::to_string(outgroup) + ";"), NO_ERROR) << printed;
    // The command counts taxa from 1 and the nodes from 0: outgroup 4 puts the node with index 3
    // at the root.
    EXPECT_EQ(tree.root->index, outgroup - 1);
    EXPECT_EQ(CheckConstraints(tree), NO_ERROR);
    EXPECT_DOUBLE_EQ(TreeLen(tree), length);
  }
}

}  // namespace
}  // namespace kestrel
