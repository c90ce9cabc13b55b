/*
 * Moves one node of a small clock tree and compares the local update with a full calculation. The
 * first test has the root between the node and its upper neighbour, the second takes the root edge
 * away so that node 4 is the parent. The fixture sets ages and rates by hand.
 */
#include "sorrel/toolbox/likelihood/clock_likelihood.hpp"

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/toolbox/trees/tree_drawing.hpp"

namespace sorrel {
namespace {

// The tips are 0 to 3, node 4 joins c, d and 5, which joins a and b. The root lies between 4 and 5.
class LkTripletTest : public testing::Test {
 protected:
  void SetUp() override {
    // Capturing keeps the output of Add_Root off the screen.
    testing::internal::CaptureStdout();
    Add_Root(&tree->edges[0], *tree);
    testing::internal::GetCapturedStdout();
    tree->clock = std::make_unique<Clock_Record>();
    tree->clock->clock_rate = 0.5;
    tree->clock->edge_rate.assign(5, 1.0);
    tree->clock->edge_rate[2] = 3.0;
    // The ages go by node number: four tips, then nodes 4 and 5, then the root with 2.
    tree->clock->node_age = {0, 0, 0.2, 0, 1, 0.6, 2};
    Lk(*tree, kBothSides);
  }
  double FullLikelihood() {
    Lk(*tree);
    return tree->c_lnL;
  }
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 4, .sites = 40}));
  std::unique_ptr<Phylo_Tree> tree =
      TreeFor(analysis, "((taxon0:0.1,taxon1:0.1):0.2,taxon2:0.1,taxon3:0.1)");
  Phylo_Node* const node = &tree->nodes[5];
};

TEST_F(LkTripletTest, TakesTheLengthsFromTheAges) {
  const double likelihood = Lk_Triplet(tree->root_node.get(), node, *tree);
  // The path over the root is (2 - 1) + (2 - 0.6) = 2.4 in time, times the clock rate.
  EXPECT_DOUBLE_EQ(tree->edges[0].len, (2 * 2 - 1 - 0.6) * 0.5);
  EXPECT_DOUBLE_EQ(tree->nodes[0].b[0]->len, 0.6 * 0.5);
  EXPECT_DOUBLE_EQ(tree->nodes[1].b[0]->len, 0.6 * 0.5 * 3.0);
  EXPECT_NEAR(likelihood, FullLikelihood(), 1e-9);
}

TEST_F(LkTripletTest, KeepsTheAgeBetweenItsNeighbours) {
  tree->root_edge = nullptr;  // node 4 is the parent
  tree->clock->node_age[5] = 7.0;
  const double likelihood = Lk_Triplet(&tree->nodes[4], node, *tree);
  EXPECT_EQ(tree->clock->node_age[5], 1.0);
  // Node and parent now have the same age, which gives a length of 0; after the call it is the
  // minimum length.
  EXPECT_EQ(tree->edges[0].len, kMinLength);
  EXPECT_NEAR(likelihood, FullLikelihood(), 1e-9);

  tree->clock->node_age[5] = -3.0;
  tree->clock->node_age[0] = 0.4;
  Lk_Triplet(&tree->nodes[4], node, *tree);
  // The older of the two tips below sets the lower bound, so -3 rises to 0.4.
  EXPECT_EQ(tree->clock->node_age[5], 0.4);

  // A tip older than the parent at age 1 leaves no room for the node, and the run must end.
  tree->clock->node_age[0] = 1.5;
  testing::internal::CaptureStdout();
  EXPECT_THROW(Lk_Triplet(&tree->nodes[4], node, *tree), RunEnd);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "\n. a->num=4 d->num=5\n. up_bound = 1.000000, low_bound = 1.500000");
}

}  // namespace
}  // namespace sorrel
