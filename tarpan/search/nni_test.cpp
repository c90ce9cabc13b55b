/*
 * Checks interchanges of neighbours on an example tree of nine taxa, whose topology hash is noted
 * before a test changes anything. Two tests first exchange a pair of subtrees and see whether the
 * search mends that, freely and under a constraint. The third keeps the topology and holds the
 * numbers reported for the three ways around each inner branch against the likelihood of the tree.
 */
#include "tarpan/search/nni.hpp"

#include <algorithm>
#include <random>

#include <gtest/gtest.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/taxa_hash.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

class NniTest : public testing::Test {
 protected:
  // Members are initialised in this order: the tree is made with the threads, and the hash is
  // taken from the finished tree.
  OneThread threads_;
  treeInstance tr_ = MakeExampleTree(threads_, {.taxa = 9, .patterns = 400, .gaps = 0.0});
  std::uint64_t truth_ = HashOfTopology(tr_);
};

// Exchanges one subtree on each side of the first inner branch.
void SpoilTree(treeInstance& tr) {
  const auto branches = markBranches(tr.start->back, tr.mxtips);
  // Only a branch with two inner ends has a subtree to exchange on each side. The `next` of a tip
  // is the tip itself.
  const nodeptr p = *std::ranges::find_if(
      branches, [&](nodeptr q) { return q->next != q && q->back->next != q->back; });
  // Both are read before the first hookup, which overwrites `p->next->back`.
  const nodeptr a = p->next->back, b = p->back->next->back;
  hookupDefault(p->next, b, tr.numBranches);
  hookupDefault(p->back->next, a, tr.numBranches);
  evaluateGenericInitrav(tr, tr.start);
}

TEST_F(NniTest, FindsTheWayBack) {
  SpoilTree(tr_);
  ASSERT_NE(HashOfTopology(tr_), truth_);
  EXPECT_GE(encapsulateNNIs(tr_), 1);
  EXPECT_EQ(HashOfTopology(tr_), truth_);
  const double likelihood = evaluateGeneric(tr_, tr_.start);
  // A full recomputation has to agree with the value before it, which would be off if an
  // interchange had left a stale vector behind.
  EXPECT_NEAR(evaluateGenericInitrav(tr_, tr_.start), likelihood, 1e-6);
  EXPECT_EQ(encapsulateNNIs(tr_), 0);
}

TEST_F(NniTest, KeepsToAConstraint) {
  SpoilTree(tr_);
  const std::uint64_t spoilt = HashOfTopology(tr_);
  NoteBackbone(tr_);
  EXPECT_EQ(encapsulateNNIs(tr_), 0);
  EXPECT_EQ(HashOfTopology(tr_), spoilt);
  tr_.groupSplits = {1};  // stands for a branch that the tree doesn't have
  EXPECT_GE(encapsulateNNIs(tr_), 1);
  EXPECT_EQ(HashOfTopology(tr_), truth_);
}

TEST_F(NniTest, ComparesTheThreeWaysAroundEachBranch) {
  tr_.useFastScaling = false;
  evaluateGenericInitrav(tr_, tr_.start);
  treeEvaluate(tr_, 1.0);
  const double likelihood = tr_.likelihood;
  int branches = 0;
  CompareNNIs(tr_, [&](nodeptr p, const BranchAlternatives& alternatives) {
    ++branches;
    EXPECT_NE(p->next, p);
    EXPECT_NEAR(alternatives.likelihoods[0], likelihood, 0.01);
    EXPECT_LT(alternatives.likelihoods[1], likelihood);
    EXPECT_LT(alternatives.likelihoods[2], likelihood);
    for (std::size_t way = 0; way < 3; ++way) {
      double sum = 0.0;
      for (int i = 0; i < tr_.cdta.endsite; ++i) {
        sum += tr_.cdta.patternWeight[i] * alternatives.siteLikelihoods[way][i];
      }
      EXPECT_NEAR(sum, alternatives.likelihoods[way], 1e-6);
    }
  });
  // An unrooted binary tree of n taxa has n - 3 inner branches, here 6.
  EXPECT_EQ(branches, tr_.mxtips - 3);
  EXPECT_EQ(HashOfTopology(tr_), truth_);
}

}  // namespace
}  // namespace tarpan
