#include "sorrel/toolbox/search/rell_support.hpp"

#include <gtest/gtest.h>

#include "sorrel/base/random.hpp"

namespace sorrel {
namespace {

// The tree is better at one of four sites and equal at the others, so it is at least as good in
// every sample; the alternative is as good only in those that miss the site.
TEST(StatisticsToRELLTest, CountsTheSamplesThatTheTreeWins) {
  SeedRandom(2);
  Compressed_Align data;
  data.site_to_pattern = {0, 1, 0, 0};
  Phylo_Tree tree;
  tree.data = &data;
  tree.nni_site_lk = {{{-1.0, -1.0}, {-1.0, -2.0}, {-1.0, -2.0}}};
  EXPECT_EQ(Statistics_to_RELL(tree), 1.0);
  std::swap(tree.nni_site_lk[0], tree.nni_site_lk[1]);
  EXPECT_NEAR(Statistics_to_RELL(tree), 0.316, 0.05);  // (3/4)^4
}

}  // namespace
}  // namespace sorrel
