/*
 * Checks the conversions against each other for both alphabets, and the vector and pattern
 * functions on small examples. Invalid input is expected to end the run, which shows here as a
 * RunEnd exception. The random draws are seeded and judged by their shares.
 */
#include "sorrel/toolbox/alignment/state_conversion.hpp"

#include <array>
#include <vector>

#include <gtest/gtest.h>

#include "sorrel/alignment/character_states.hpp"
#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/base/random.hpp"

namespace sorrel {
namespace {

class StateConversionTest : public testing::TestWithParam<Alphabet_Code> {};

TEST_P(StateConversionTest, GoesBothWays) {
  const int states = GetParam() == kNucleotides ? 4 : 20;
  for (int state = 0; state < states; ++state) {
    const char letter = Reciproc_Assign_State(state, GetParam());
    EXPECT_EQ(Assign_State(letter, GetParam()), state);
    EXPECT_EQ(Reciproc_Assign_State(state + states, GetParam()), letter);
    EXPECT_EQ(Get_State_From_Ui(1 << state, GetParam()), state);
  }
  testing::internal::CaptureStdout();
  // These are the empty set, a set of two states, and a single bit just past the last state.
  for (const std::int32_t bits : {0, 3, 1 << states}) {
    EXPECT_THROW(Get_State_From_Ui(bits, GetParam()), RunEnd) << bits;
  }
  EXPECT_THROW(Reciproc_Assign_State(-1, GetParam()), RunEnd);
  EXPECT_EQ(
      testing::internal::GetCapturedStdout().find("\n. ui=0\n. Err in file state_conversion.cpp"),
      0U);
}
INSTANTIATE_TEST_SUITE_P(Alphabets, StateConversionTest,
                         testing::Values(kNucleotides, kAminoAcids));

TEST(IsInvarTest, LooksAtAllPairs) {
  const auto data = Make_Cseq(2, 2, {"a", "b", "c"});
  data->seqs[0].state = "RM";
  data->seqs[1].state = "AA";
  data->seqs[2].state = "XC";  // fits M, but not A
  // R stands for A or G, so R, A and X can all be A. In the second pattern M fits both A and C,
  // but A and C exclude each other.
  EXPECT_TRUE(Is_Invar(0, kNucleotides, *data));
  EXPECT_FALSE(Is_Invar(1, kNucleotides, *data));
}

TEST(PickStateTest, FollowsTheProbabilities) {
  SeedRandom(2);
  constexpr int kDraws = 20000;
  const std::vector<double> probabilities{0.5, 0.0, 0.2, 0.3};
  std::array<double, 4> shares{};
  for (int draw = 0; draw < kDraws; ++draw) shares[Pick_State(probabilities)] += 1.0 / kDraws;
  // For a share of 0.5 the standard deviation over 20000 draws is about 0.0035, so the tolerance
  // is more than four of them.
  for (int state = 0; state < 4; ++state) EXPECT_NEAR(shares[state], probabilities[state], 0.015);
  EXPECT_EQ(shares[1], 0.0);
}

TEST(GetStateFromPLkTest, FindsTheFirstPositiveEntry) {
  Subst_Model model;
  Phylo_Tree tree;
  tree.model = &model;
  const std::vector<double> vector{1, 0, 0, 0, 0, 0, 0.5, 1, 0, 0, 0, 0, 1};
  // From offset 4 the entries are 0, 0, 0.5 and 1, so state 2 comes first, not the larger state 3.
  // From offset 8 all four are 0, and the 1 right after them must not be read.
  EXPECT_EQ(Get_State_From_P_Lk(vector, 4, tree), 2);
  EXPECT_EQ(Get_State_From_P_Lk(vector, 8, tree), -1);
}

}  // namespace
}  // namespace sorrel
