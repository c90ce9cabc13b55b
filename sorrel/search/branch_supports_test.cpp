#include "sorrel/search/branch_supports.hpp"

#include <cmath>

#include <gtest/gtest.h>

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
INSTANTIATE_TEST_SUITE_P(Values, StatisticTest,
                         testing::Values(StatisticCase{0.0, 0.0001}, StatisticCase{0.455, 0.5},
                                         StatisticCase{3.841, 0.95}, StatisticCase{3.2735, 0.925},
                                         StatisticCase{12.116, 0.9999},
                                         StatisticCase{500.0, 0.9999}));

// 40 sites say ab|cd; nothing says which of the other edges are right.
TEST(AlrtTest, TellsSupportedEdgesFromOthers) {
  const std::string one(40, 'A');
  const std::string two(40, 'C');
  const std::string rest(60, 'G');
  for (const Support_Test_Kind kind : {kAlrtStatistic, kChi2Support, kMinSupport, kSHSupport}) {
    Analysis analysis = MakeAnalysis({{"a", one + rest, {}},
                                      {"b", one + rest, {}},
                                      {"c", two + rest, {}},
                                      {"d", two + rest, {}},
                                      {"e", two + rest, {}}},
                                     kJC69, 1);
    analysis.options->alrt_kind = kind;
    const auto tree = TreeFor(analysis, "(a:0.1,b:0.1,(c:0.1,(d:0.1,e:0.1):0.1):0.5)");
    Round_Optimize(*tree, 100);
    aLRT(*tree);
    EXPECT_TRUE(tree->topo_locked);
    for (const Phylo_Edge& edge : tree->edges) {
      if (edge.rght->is_tip) continue;
      const bool supported = edge.len > 0.1;
      if (supported) {
        EXPECT_GT(edge.alrt_support, kind == kAlrtStatistic ? 20.0 : 0.99) << kind;
      } else {
        EXPECT_LT(edge.alrt_support, 0.5) << kind;
      }
    }
  }
}

}  // namespace
}  // namespace sorrel
