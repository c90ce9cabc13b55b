/*
 * Tests branch supports at three levels. The statistic's conversion is compared with its formula,
 * the resampling with an exact binomial probability, and the whole computation with a small
 * alignment in which one internal edge has evidence and the other has none.
 */
#include "sorrel/search/branch_supports.hpp"

#include <cmath>
#include <memory>

#include <gtest/gtest.h>

#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/random.hpp"
#include "sorrel/search/parameter_optimisation.hpp"
#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

struct StatisticCase {
  double statistic, chi2;  // and the distribution function of chi-square there
};
class StatisticTest : public testing::TestWithParam<StatisticCase> {};

TEST_P(StatisticTest, BecomesAProbability) {
  const double mixture = GetParam().chi2 + (1.0 - GetParam().chi2) / 2.0;
  EXPECT_NEAR(Statistics_To_Probabilities(GetParam().statistic), std::pow(mixture, 3), 1e-12);
}
// Covers a value below the table, points of the table, the middle between two of them (3.2735),
// and its upper end and beyond.
INSTANTIATE_TEST_SUITE_P(Values, StatisticTest,
                         testing::Values(StatisticCase{0.0, 0.0001}, StatisticCase{0.455, 0.5},
                                         StatisticCase{3.841, 0.95}, StatisticCase{3.2735, 0.925},
                                         StatisticCase{12.116, 0.9999},
                                         StatisticCase{500.0, 0.9999}));

// 20 of 50 sites are for the second arrangement and 30 for the first; the third is out of question.
// A sample speaks against the first as much as all sites speak for it if it has 25 of the 20.
TEST(SHTest, IsTheShareOfSamplesThatLeadLess) {
  SeedRandom(1);
  const int sites = 50;
  const double share = 0.4;
  const std::unique_ptr<Compressed_Align> data = Make_Cseq(2, sites, {"a", "b"});
  data->wght = {20, 30};
  data->site_to_pattern.assign(20, 0);
  data->site_to_pattern.resize(sites, 1);
  double expected = 0.0;
  // The chance of drawing none of the 20 sites. Each round of the loop turns the chance of `drawn`
  // into that of one more, and the sum is the chance of fewer than 25.
  double probability = std::pow(1.0 - share, sites);
  for (int drawn = 0; drawn < 25; ++drawn) {
    expected += probability;
    probability *= share / (1.0 - share) * (sites - drawn) / (drawn + 1);
  }
  // The totals are 20 - 30 = -10 and -450, so the observed lead is 10. A sample with 24 of the
  // first pattern has -2, centred 8, and supports the edge; 25 gives 10, which does not exceed the
  // lead.
  const PatternGains edge{{1.0, -9.0}, {-1.0, -9.0}};
  // Every sample sums to the totals, so the centred lead is 0 and the share is exactly 1.
  const PatternGains sure{{-9.0, -9.0}, {-9.0, -9.0}};
  const std::vector<double> supports = Statistics_To_SH({edge, sure}, *data);
  // The share of 1000 samples has a standard deviation near 0.01, so 0.03 leaves about three of
  // them.
  EXPECT_NEAR(supports[0], expected, 0.03);
  EXPECT_EQ(supports[1], 1.0);
}

// 40 sites say ab|cd; nothing says which of the other edges are right.
TEST(AlrtTest, TellsSupportedEdgesFromOthers) {
  const std::string one(40, 'A');
  const std::string two(40, 'C');
  const std::string rest(60, 'G');
  for (int kind = kAlrtStatistic; kind < kSupportTestCount; ++kind) {
    Analysis analysis = MakeAnalysis({{"a", one + rest, {}},
                                      {"b", one + rest, {}},
                                      {"c", two + rest, {}},
                                      {"d", two + rest, {}},
                                      {"e", two + rest, {}}},
                                     kJC69, 1);
    analysis.options->alrt_kind = static_cast<Support_Test_Kind>(kind);
    const auto tree = TreeFor(analysis, "(a:0.1,b:0.1,(c:0.1,(d:0.1,e:0.1):0.1):0.5)");
    // The fit must come first, as the lengths tell the two internal edges apart below: the one
    // without evidence shrinks from its initial 0.1.
    Round_Optimize(*tree, 100);
    aLRT(*tree);
    EXPECT_TRUE(tree->topo_locked);
    for (const Phylo_Edge& edge : tree->edges) {
      if (edge.rght->is_tip) continue;
      const bool supported = edge.len > 0.1;
      if (supported) {
        // The raw statistic is not a probability and needs a bound on its own scale.
        EXPECT_GT(edge.alrt_support, kind == kAlrtStatistic ? 20.0 : 0.99) << kind;
      } else {
        // Here the alternatives fit about equally well. A statistic of 0 would give only about
        // 0.125 as a parametric support.
        EXPECT_LT(edge.alrt_support, 0.5) << kind;
      }
    }
  }
}

}  // namespace
}  // namespace sorrel
