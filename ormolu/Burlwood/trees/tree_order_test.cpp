/*
 * Parses a description, applies one of the orders and compares the tree written back. No Update is
 * needed in between, since parsing already sets the weights that LeftOrder and RightOrder compare.
 */
#include "ormolu/Burlwood/trees/tree_order.hpp"

#include <gtest/gtest.h>

#include "ormolu/Burlwood/trees/testing/newick_of.hpp"

namespace ormolu {
namespace {

template <class Order>
std::string Ordered(const std::string& description) {
  Tree tree;
  EXPECT_EQ(tree.Parse(description), 0);
  Order(&tree).Order();
  return NewickOf(tree);
}

TEST(TreeOrderTest, PutsLargeSubtreesFirstOrLast) {
  EXPECT_EQ(Ordered<LeftOrder>("(D,(C,(A,B)));"), "(((A,B),C),D);");
  EXPECT_EQ(Ordered<RightOrder>("(((A,B),C),D);"), "(D,(C,(A,B)));");
  EXPECT_EQ(Ordered<LeftOrder>("(A,B,C,D);"), "(A,D,C,B);");
}

TEST(TreeOrderTest, SortsByTheFirstLabel) {
  EXPECT_EQ(Ordered<AlphaOrder>("((d,c),(b,a));"), "((a,b),(c,d));");
  // Bytes are compared, so capitals come before small letters.
  EXPECT_EQ(Ordered<AlphaOrder>("(B,a,C);"), "(B,C,a);");
}

}  // namespace
}  // namespace ormolu
