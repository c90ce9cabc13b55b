/*
 * Checks tip states against bit sets worked out by hand. Each test lays out one row of entries
 * with Use, which writes to the global compressed data, and then asks for the states of taxon 0.
 * The destructor empties the globals again.
 */
#include "kestrel/likelihood/tip_states.hpp"

#include <gmock/gmock.h>

#include "kestrel/model/genetic_codes.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;

// One taxon with these entries.
class TipStatesTest : public testing::Test {
 protected:
  TipStatesTest() {
    // The codon tests read the genetic code of division 0, so its entry must exist before SetCode
    // is called.
    modelParams.resize(1);
    SetCode(0);
  }
  ~TipStatesTest() override {
    compressedData = {};
    modelParams.clear();
  }
  void Use(const std::vector<int>& entries, int nucModelId, int colsPerChar) {
    compressedData.compMatrix = entries;
    // The row is as long as all entries together, which makes them a single taxon.
    compressedData.compMatrixRowSize = static_cast<int>(entries.size());
    info_.nucModelId = nucModelId;
    info_.colsPerChar = colsPerChar;
    info_.numCompChars = static_cast<int>(entries.size()) / colsPerChar;
  }

  ModelInfo info_;
};

// One bit for each nucleotide, so that A | G is an ambiguous entry.
constexpr int A = 1, C = 2, G = 4, T = 8;

TEST_F(TipStatesTest, MissingDataAndGapsAllowEveryState) {
  Use({C, A | G, MISSING, GAP, C}, NUCMODEL_4BY4, 1);
  const TipCodes tip = GetTipCodes(info_, 0, std::vector{0, 1, 2, 3, 4});
  // MISSING and GAP both become 15 and share code 2, while the last C finds its code 0 again.
  EXPECT_THAT(tip.sets, ElementsAre(C, A | G, 15));
  EXPECT_THAT(tip.codes, ElementsAre(0, 1, 2, 2, 0));
}

TEST_F(TipStatesTest, Doublets) {
  Use({C, T, A | C, MISSING}, NUCMODEL_DOUBLET, 2);
  // C is 1 and T is 3, so the doublet is state 4 * 1 + 3 = 7.
  EXPECT_EQ(TipStates(info_, 0, 0), 1U << 7);
  // A or C followed by anything gives states 0 to 3 and 4 to 7.
  EXPECT_EQ(TipStates(info_, 0, 1), 0xffU);
}

TEST_F(TipStatesTest, CodonsSkipStops) {
  // TAA, TAG and TGA are stops: TAC and TAT are the codons after the 48 that start otherwise.
  Use({T, A, MISSING, T, T, T, A, A, A | C}, NUCMODEL_CODON, 3);
  EXPECT_EQ(TipStates(info_, 0, 0), std::uint64_t{3} << 48);
  // TTT is the last of the 64 codons, number 63, and the three stops before it bring it down to
  // 60.
  EXPECT_EQ(TipStates(info_, 0, 1), std::uint64_t{1} << 60);
  EXPECT_EQ(TipStates(info_, 0, 2), 3U);
}

TEST_F(TipStatesTest, CodonsCanStandForAminoAcids) {
  info_.dataType = PROTEIN;
  Use({T, G, MISSING, A, T, G}, NUCMODEL_AA, 3);
  // TGC and TGT set the same bit, TGG sets the other, and the stop TGA adds none.
  EXPECT_EQ(TipStates(info_, 0, 0), std::uint64_t{1} << 4 | std::uint64_t{1} << 17);  // Cys or Trp
  EXPECT_EQ(TipStates(info_, 0, 1), std::uint64_t{1} << 12);                          // Met
}

}  // namespace
}  // namespace kestrel
