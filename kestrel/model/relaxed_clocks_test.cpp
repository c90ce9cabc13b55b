/*
 * Checks effective branch lengths under rate events on a tree small enough to work out by hand.
 */
#include "kestrel/model/relaxed_clocks.hpp"

#include <vector>

#include <gmock/gmock.h>

#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

using testing::DoubleEq;
using testing::ElementsAre;

TEST(RelaxedClocksTest, RateEventsCountForAllBelowThem) {
  const TreePtr tree = TreeFrom("((1:1,2:1):2,3:3)");
  std::vector<BranchEvents> events(6);
  // Positions rise from the tip, so the walk down from node 3 meets the event at 0.75 first.
  events[0] = {{0.25, 3.0}, {0.75, 0.5}};
  events[3] = {{0.5, 2.0}};
  std::vector<KesFlt> lengths(6);
  UpdateCppEvolLength(events, lengths, tree->root->left, 1.0);
  // Above tip 1 the rate is 2, then 1, then 3.
  EXPECT_THAT(lengths, ElementsAre(DoubleEq(0.25 * 2.0 + 0.5 * 1.0 + 0.25 * 3.0), DoubleEq(2.0),
                                   DoubleEq(3.0), DoubleEq(1.0 + 2.0), 0.0, 0.0));
}

}  // namespace
}  // namespace kestrel
