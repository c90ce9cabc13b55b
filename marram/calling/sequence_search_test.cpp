/*
 * Checks the window search and the subsequence length on short strings whose scores can be counted
 * by hand.
 */
#include "marram/calling/sequence_search.hpp"

#include <gmock/gmock.h>

namespace marram {
namespace {

struct SearchCase {
  std::string name, sequence, pattern;
  int start, score;
};
class FindSubSequenceTest : public testing::TestWithParam<SearchCase> {};

TEST_P(FindSubSequenceTest, FindsTheFirstOfTheBestWindows) {
  const SequenceMatch match = findSubSequence(GetParam().sequence, GetParam().pattern);
  EXPECT_EQ(match.start, GetParam().start);
  EXPECT_EQ(match.score, GetParam().score);
}

// In OneError the window ACCT at 4 shares A, C and T with the pattern. In OneMissing the window
// GACGT at 4 holds A, C, G and T in order; ACGTT at 5 also scores 4 but comes later.
INSTANTIATE_TEST_SUITE_P(Patterns, FindSubSequenceTest,
                         testing::Values(SearchCase{"Exact", "TTACGTACGT", "ACGT", 2, 4},
                                         SearchCase{"OneError", "TTTTACCTTTTT", "ACGT", 4, 3},
                                         SearchCase{"OneMissing", "GGGGGACGTTTT", "ACCGT", 4, 4},
                                         SearchCase{"Longer", "ACG", "ACGT", 0, 0},
                                         SearchCase{"NoSequence", "", "ACGT", 0, 0},
                                         SearchCase{"NoPattern", "ACG", "", 0, 0}),
                         [](const auto& test) { return test.param.name; });

TEST(FindMatchTest, ScoresEveryWindow) {
  // The windows are AC, CG, GT and TA.
  EXPECT_THAT(findMatch("ACGTA", "GT"), testing::ElementsAre(0, 1, 2, 1));
  EXPECT_EQ(findMatchAction("ACCGGT", "CGATT"), 3);
}

}  // namespace
}  // namespace marram
