/*
 * Runs baseFrequenciesGTR on tiny alignments whose frequencies can be worked out by hand. They
 * cover the sharing of ambiguous characters, the two ways of treating a missing state, and the
 * means within classes.
 */
#include "tarpan/models/base_frequencies.hpp"

#include <numeric>

#include <gmock/gmock.h>

#include "tarpan/base/run_end.hpp"
#include "tarpan/models/pair_models.hpp"
#include "tarpan/records/testing/small_data.hpp"

namespace tarpan {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;

TEST(BaseFrequenciesTest, ShareAmbiguousCharactersByWhatIsKnown) {
  OneThread threads;
  // R is A three times out of four, and a gap says nothing.
  treeInstance tr = MakeSmallData(threads, {{DNA_DATA, {"AAAGCT", "RRRR--"}}});
  baseFrequenciesGTR(tr);
  // These values reproduce themselves: A gets 3 + 4 * 0.6 / 0.8 + 2 * 0.6 = 7.2 of 12 characters,
  // which is 0.6 again, and C gets 1 + 2 * 0.1 = 1.2. The rounds only come near them, hence the
  // tolerances.
  EXPECT_THAT(tr.partitionData[0].frequencies,
              ElementsAre(DoubleNear(0.6, 3e-3), DoubleNear(0.1, 1e-3), DoubleNear(0.2, 3e-3),
                          DoubleNear(0.1, 1e-3)));
}

TEST(BaseFrequenciesTest, EndTheRunWhenTheDataLackABase) {
  OneThread threads;
  // Y means C or T, so nothing here allows a G, which is state 2.
  treeInstance tr = MakeSmallData(threads, {{DNA_DATA, {"ACT", "ACY"}}});
  testing::internal::CaptureStdout();
  EXPECT_THROW(baseFrequenciesGTR(tr), RunEnd);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              HasSubstr("Empirical base frequency for state number 2 is equal to zero in DNA data "
                        "partition p1\n"));
}

TEST(BaseFrequenciesTest, GoOnWhenABootstrapMissesABase) {
  OneThread threads;
  treeInstance tr = MakeSmallData(threads, {{DNA_DATA, {"ACTG", "ACYG"}}});
  // The last column, the only one with a G, isn't drawn. Weights that differ from the original
  // ones lead to smoothing instead of the end of the run.
  tr.cdta.patternWeight = {2, 1, 1, 0};
  baseFrequenciesGTR(tr);
  EXPECT_NEAR(tr.partitionData[0].frequencies[2], 0.001, 1e-6);
}

TEST(BaseFrequenciesTest, LeaveSomethingForRareAminoAcids) {
  OneThread threads;
  const std::string allButTryptophan = "ARNDCQEGHILKMFPSTYV";
  treeInstance tr = MakeSmallData(threads, {{AA_DATA, {allButTryptophan, allButTryptophan}}});
  baseFrequenciesGTR(tr);
  const std::vector<double>& frequencies = tr.partitionData[0].frequencies;
  EXPECT_NEAR(frequencies[17], 0.001, 1e-9);
  // The 19 amino acids that occur had 1/19 each and give up 0.001 together.
  EXPECT_NEAR(frequencies[0], 0.999 / 19, 1e-9);
  EXPECT_NEAR(std::accumulate(frequencies.begin(), frequencies.end(), 0.0), 1.0, 1e-12);
}

TEST(BaseFrequenciesTest, AreEqualWithinAClassOfPairs) {
  OneThread threads;
  treeInstance tr =
      MakeSmallData(threads, {{SECONDARY_DATA_6, {"\x01\x01\x01\x02\x04\x08\x10\x20"}}});
  tr.secondaryModel = 2;  // S6C
  setupSecondaryStructureSymmetries(tr);
  baseFrequenciesGTR(tr);
  // State 0 is counted three times in eight and the others once. It shares a class with state 4,
  // so both get (0.375 + 0.125) / 2 = 0.25.
  EXPECT_THAT(tr.partitionData[0].frequencies, ElementsAre(0.25, 0.125, 0.125, 0.125, 0.25, 0.125));
}

}  // namespace
}  // namespace tarpan
