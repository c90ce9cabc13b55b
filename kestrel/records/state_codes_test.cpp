/*
 * Checks that symbols, codes and labels agree in both directions, and how sets, gaps and missing
 * entries are classified. The fixture sets the format symbols in the global characters and resets
 * them afterwards, so a test may change them freely. Symbols are decoded through the helper Code,
 * which also checks the error report on each call.
 */
#include "kestrel/records/state_codes.hpp"

#include <string>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

class StateCodes : public testing::Test {
 protected:
  StateCodes() {
    characters.gapId = '-';
    characters.missingId = '?';
  }
  ~StateCodes() override { characters = {}; }

  // Returns the code and checks that ERROR, code -1 and a printed message come together or not at
  // all. Output is captured for that. CONTINUOUS doesn't fit this helper, since CharacterCode then
  // prints a message but returns NO_ERROR.
  static int Code(char symbol, int dataType) {
    int code = 0;
    testing::internal::CaptureStdout();
    const Status status = CharacterCode(symbol, code, dataType);
    const std::string printed = testing::internal::GetCapturedStdout();
    EXPECT_EQ(status == ERROR, code == -1);
    EXPECT_EQ(status == ERROR, !printed.empty());
    return code;
  }
};

TEST_F(StateCodes, NucleotideLettersAreSetsOfNucleotides) {
  const std::vector<std::pair<char, std::string>> sets = {
      {'R', "AG"},  {'Y', "CT"},  {'M', "AC"},  {'K', "GT"},  {'S', "CG"},   {'W', "AT"},
      {'V', "ACG"}, {'H', "ACT"}, {'D', "AGT"}, {'B', "CGT"}, {'N', "ACGT"},
  };
  for (const auto& [letter, members] : sets) {
    int set = 0;
    // The expected set is built from the single letters: for R, A | G = 1 | 4 = 5.
    for (const char nucleotide : members) set |= Code(nucleotide, DNA);
    EXPECT_EQ(Code(letter, DNA), set) << letter;
    EXPECT_EQ(Code(static_cast<char>(letter - 'A' + 'a'), RNA), set) << letter;
    EXPECT_EQ(NBits(set), static_cast<int>(members.size()));
    EXPECT_EQ(WhichNuc(set), letter);
  }
  EXPECT_EQ(Code('U', DNA), Code('T', RNA));
}

TEST_F(StateCodes, EachStateHasItsSymbolAndLabel) {
  const std::string aminoAcids = "ARNDCQEGHILKMFPSTWYV";
  for (int k = 0; k < 20; ++k) {
    EXPECT_EQ(Code(aminoAcids[k], PROTEIN), 1 << k);
    EXPECT_EQ(WhichAA(1 << k), aminoAcids[k]);
    EXPECT_EQ(StateCode_AA(k), aminoAcids[k]);
  }
  for (int k = 0; k < 10; ++k) {
    EXPECT_EQ(Code(static_cast<char>('0' + k), STANDARD), 1 << k);
    EXPECT_EQ(WhichStand(1 << k), '0' + k);
    EXPECT_EQ(StateCode_Std(k), '0' + k);
  }
  for (int k = 0; k < 4; ++k) EXPECT_EQ(WhichNuc(1 << k), StateCode_NUC4(k));
  EXPECT_EQ(Code('0', RESTRICTION), Code('a', RESTRICTION));
  EXPECT_EQ(Code('1', RESTRICTION), Code('B', RESTRICTION));
  EXPECT_EQ(StateCode_Std(10), '?');
  EXPECT_EQ(StateCode_AA(-1), '?');
  EXPECT_EQ(State_DOUBLET(6), "CG");

  // modelParams is global too, but the fixture doesn't reset it, so the test clears it at its end.
  // Nucleotides 0, 3 and 2 are A, T and G.
  modelParams.resize(1);
  modelParams[0].codonNucs[7] = {0, 3, 2};
  EXPECT_EQ(State_CODON(7, 0), "ATG");
  modelParams.clear();
}

TEST_F(StateCodes, OnlySymbolsOfTheTypeOrTheFormatAreKnown) {
  EXPECT_EQ(Code('-', DNA), GAP);
  EXPECT_EQ(Code('?', STANDARD), MISSING);
  EXPECT_EQ(Code('X', PROTEIN), MISSING);
  EXPECT_EQ(Code('B', PROTEIN), -1);
  EXPECT_EQ(Code('A', STANDARD), -1);
  EXPECT_EQ(Code('2', RESTRICTION), -1);
  EXPECT_EQ(Code('\xE9', DNA), -1);
  // N is now both a nucleotide set and the gap symbol, and the set wins. '?' has no entry in the
  // table and is no longer the missing symbol, so it becomes unknown.
  characters.gapId = 'N';
  characters.missingId = 0;
  EXPECT_EQ(Code('N', DNA), 15);
  EXPECT_EQ(Code('?', DNA), -1);
}

TEST_F(StateCodes, SetsAreShownByTypeAndTellWhatIsUncertain) {
  EXPECT_EQ(WhichAA(512 + 524288), '*');
  EXPECT_EQ(WhichStand(513), '*');
  // Bit 10 is the first one past the ten digits.
  EXPECT_EQ(WhichStand(1024), ' ');
  EXPECT_EQ(WhichRes(3), '*');
  EXPECT_EQ(WhichRes(MISSING), 'N');
  EXPECT_EQ(WhichAA(MISSING), '?');
  EXPECT_EQ(WhichNuc(GAP), '-');
  EXPECT_DOUBLE_EQ(WhichCont(-1234), -1.234);

  EXPECT_TRUE(IsMissing(15, DNA));
  EXPECT_FALSE(IsMissing(MISSING, DNA));
  EXPECT_TRUE(IsMissing(GAP, PROTEIN));
  EXPECT_TRUE(IsMissing(3, RESTRICTION));
  EXPECT_TRUE(IsAmbig(5, STANDARD));
  EXPECT_FALSE(IsAmbig(4, STANDARD));
  EXPECT_FALSE(IsAmbig(GAP, STANDARD));
  EXPECT_FALSE(IsAmbig(5, CONTINUOUS));
  EXPECT_EQ(CharacterNumber(8, STANDARD), 4);
  EXPECT_EQ(CharacterNumber(8, CONTINUOUS), 0);
}

}  // namespace
}  // namespace kestrel
