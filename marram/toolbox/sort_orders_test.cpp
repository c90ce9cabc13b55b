/*
 * Sorts a few indices with the orders and checks which comes first; `indices` keeps its
 * arrangement from one sort to the next.
 */
#include "marram/toolbox/sort_orders.hpp"

#include <algorithm>
#include <vector>

#include <gmock/gmock.h>

namespace marram {
namespace {

using testing::ElementsAre;

TEST(SortOrdersTest, PutTheNamedThingFirst) {
  std::vector<int> indices{0, 1, 2};
  const std::vector<float> fractions{0.2F, 0.5F, 0.3F};
  std::ranges::sort(indices, compare{fractions});
  EXPECT_THAT(indices, ElementsAre(1, 2, 0));
  std::ranges::sort(indices, _compare{fractions});
  EXPECT_THAT(indices, ElementsAre(0, 2, 1));
  const std::vector<SlopeChange> changes{{true, 9}, {false, 4}, {true, 6}};
  // The positions are 9, 4 and 6, so index 1 leads.
  std::ranges::sort(indices, compare2{changes});
  EXPECT_THAT(indices, ElementsAre(1, 2, 0));

  std::vector<MrmCall> calls(3);
  const std::vector<float> heights{5, 1, 3};
  for (int i = 0; i < 3; ++i) {
    calls[i].location = i;
    calls[i].quality = static_cast<float>(i + 1);
  }
  // The strengths, quality times the height at the call's location, are 1 * 5, 2 * 1 and 3 * 3, so
  // call 1 is the weakest.
  std::ranges::sort(indices, compare4{calls, heights});
  EXPECT_THAT(indices, ElementsAre(1, 0, 2));
}

}  // namespace
}  // namespace marram
