/*
 * Checks how characters map to states: which pairs can mean the same, which characters end the
 * run, and which bits a code yields. The pair table covers both alphabets, since a letter can
 * differ between them. The last test pins the number of each state.
 */
#include "sorrel/alignment/character_states.hpp"

#include <string>

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

struct PairCase {
  Alphabet_Code alphabet;
  char first, second;
  bool compatible;
};
class CompatibilityTest : public testing::TestWithParam<PairCase> {};

TEST_P(CompatibilityTest, NeedsACommonState) {
  EXPECT_EQ(Are_Compatible(GetParam().first, GetParam().second, GetParam().alphabet),
            GetParam().compatible);
}
// Overlap decides, not equality: R and M share A, while R and Y share nothing. J is no amino acid
// here, yet as the second character it gives false instead of ending the run.
INSTANTIATE_TEST_SUITE_P(
    Pairs, CompatibilityTest,
    testing::Values(PairCase{kNucleotides, 'R', 'Y', false}, PairCase{kNucleotides, 'R', 'M', true},
                    PairCase{kNucleotides, 'B', 'S', true}, PairCase{kNucleotides, 'X', 'A', true},
                    PairCase{kNucleotides, 'A', 'N', false}, PairCase{kAminoAcids, 'B', 'D', false},
                    PairCase{kAminoAcids, 'B', 'N', true}, PairCase{kAminoAcids, 'Z', 'Q', true},
                    PairCase{kAminoAcids, 'X', 'J', false}, PairCase{kAminoAcids, 'W', 'X', true}));

TEST(CharacterStatesTest, RefuseWhatNamesNoState) {
  EXPECT_THROW(Are_Compatible('J', 'A', kAminoAcids), RunEnd);
  EXPECT_THROW(Assign_State_With_Ambiguity('E', kNucleotides), RunEnd);
  EXPECT_THROW(Assign_State_With_Ambiguity('O', kAminoAcids), RunEnd);
}

TEST(CharacterStatesTest, FollowTheOrderOfTheModels) {
  const std::string aminoAcids = "ARNDCQEGHILKMFPSTWYV";
  for (int state = 0; state < 20; ++state) {
    EXPECT_EQ(Assign_State(aminoAcids[state], kAminoAcids), state);
    EXPECT_EQ(StatesOfCode(state, kAminoAcids), 1 << state);
  }
  EXPECT_EQ(Assign_State('B', kAminoAcids), 2);
  EXPECT_EQ(Assign_State('U', kNucleotides), 3);
  EXPECT_EQ(Assign_State('R', kNucleotides), -1);
  const auto statesOf = [](char character) {
    return StatesOfCode(Assign_State_With_Ambiguity(character, kNucleotides), kNucleotides);
  };
  // Bit 0 is A, bit 1 C, bit 2 G and bit 3 T, so D, which is anything but C, gives 1101.
  EXPECT_EQ(statesOf('D'), 0b1101);
  EXPECT_EQ(statesOf('-'), 0b1111);
}

}  // namespace
}  // namespace sorrel
