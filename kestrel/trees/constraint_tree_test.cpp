/*
 * Builds constraint trees for six taxa and checks their shape, the locks, the flags and the
 * printed warnings. A test defines its constraints first and then calls Build, which applies them
 * to a new binary tree and keeps the captured output in messages_.
 */
#include "kestrel/trees/constraint_tree.hpp"

#include <gmock/gmock.h>

#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/polytomous_tree.hpp"
#include "kestrel/trees/testing/constraints_test.hpp"
#include "kestrel/trees/testing/poly_tree_text.hpp"

namespace kestrel {
namespace {

class ConstraintTreeTest : public ConstraintsTest {
 protected:
  ConstraintTreeTest() { DefineTaxa(6); }

  // May be called more than once in a test: tree_ is replaced, while poly_ is reused and starts
  // again as a star.
  Status Build(bool isRooted) {
    tree_ = AllocateFixedTree(6, isRooted);
    Constrain(*tree_);
    testing::internal::CaptureStdout();
    const Status status = BuildConstraintTree(*tree_, *poly_, localTaxa.localTaxonNames);
    messages_ = testing::internal::GetCapturedStdout();
    return status;
  }

  TreePtr tree_;
  PolyTreePtr poly_ = AllocatePolyTree(6);
  std::string messages_;
};

TEST_F(ConstraintTreeTest, HoldsNestedConstraintsAndTheOutgroupLast) {
  localTaxa.localOutGroup = 2;
  Define(HARD_CONSTRAINT, {4, 5});
  Define(HARD_CONSTRAINT, {1, 2, 3});  // with the outgroup: 4, 5 and 6 for an unrooted tree
  // A negative constraint gets no node, so nIntNodes below is 3: the root and the two hard
  // constraints.
  Define(NEGATIVE_CONSTRAINT, {1, 2});
  EXPECT_EQ(Build(NO), NO_ERROR);
  EXPECT_EQ(messages_, "");
  EXPECT_EQ(TextOf(*poly_), "(((4,5),6),1,2,3)");
  EXPECT_EQ(poly_->root->left->lockId, 1);
  EXPECT_EQ(poly_->root->left->left->lockId, 0);
  EXPECT_EQ(poly_->root->left->left->index, 6);
  // Tips have the indices 0 to 5 and interior nodes follow from the inside out: 6 for (4,5), 7 for
  // the clade around it and 8 for the root.
  EXPECT_EQ(poly_->root->index, 8);
  EXPECT_EQ(tree_->nLockedNodes, 2);
  EXPECT_EQ(poly_->nIntNodes, 3);

  // In a rooted tree {1,2,3} stays as defined and becomes a clade beside (4,5), instead of one
  // around it.
  EXPECT_EQ(Build(YES), NO_ERROR);
  EXPECT_EQ(TextOf(*poly_), "((1,2,3),(4,5),6)");
}

TEST_F(ConstraintTreeTest, SwitchesOffWhatHoldsAnyway) {
  Define(HARD_CONSTRAINT, {2, 3});
  Define(HARD_CONSTRAINT, {4});
  Define(HARD_CONSTRAINT, {3, 2});
  Define(HARD_CONSTRAINT, {});
  // Five of six taxa are the whole of an unrooted tree without its outgroup, so this locks the
  // root. The next one finds the root locked and counts as a duplicate.
  Define(HARD_CONSTRAINT, {2, 3, 4, 5, 6});
  Define(HARD_CONSTRAINT, {2, 3, 4, 5, 6});
  EXPECT_EQ(Build(NO), NO_ERROR);
  EXPECT_EQ(messages_,
            "   WARNING: Constraint 'c1' refers to a single tip and\n"
            "            will be disregarded\n"
            "   WARNING: Constraint 'c2' is a duplicate of another constraint\n"
            "            and will be ignored\n"
            "   WARNING: Constraint 'c3' refers only to deleted taxa\n"
            "            and will be disregarded\n"
            "   WARNING: Constraint 'c5' is a duplicate of another constraint\n"
            "            and will be ignored\n");
  EXPECT_THAT(tree_->constraintFlags,
              testing::ElementsAre(YES, NO, kSameAsAnother, NO, YES, kSameAsAnother));
  EXPECT_EQ(tree_->nLockedNodes, 2);
  EXPECT_EQ(poly_->root->lockId, 4);
}

TEST_F(ConstraintTreeTest, RefusesConstraintsThatExcludeEachOther) {
  Define(HARD_CONSTRAINT, {1, 2, 3});
  Define(HARD_CONSTRAINT, {1, 4});
  EXPECT_EQ(Build(YES), ERROR);
  const std::string message =
      "   Could not build a constraint tree since hard constraint \"c0\" and constraint \"c1\" are "
      "incompatible\n";
  EXPECT_EQ(messages_, message);
  // Clears the definitions so that names start at c0 again. This time the obstacle is a child of
  // the root, {2,3}, which shares just taxon 2 with {1,2,4}; above it was the enclosing clade
  // {1,2,3}.
  constraints = {};
  Define(HARD_CONSTRAINT, {2, 3});
  Define(HARD_CONSTRAINT, {1, 2, 4});
  EXPECT_EQ(Build(YES), ERROR);
  EXPECT_EQ(messages_, message);
}

}  // namespace
}  // namespace kestrel
