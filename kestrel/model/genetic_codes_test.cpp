/*
 * Compares the tables that SetCode fills with full translations of each code, written in another
 * codon order than the tables use. Each case sets the division to a different code first, so that
 * leftovers from an earlier call would show.
 */
#include "kestrel/model/genetic_codes.hpp"

#include <string>
#include <string_view>

#include <gmock/gmock.h>

#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

// The dot takes place 0, as amino acids are numbered from 1.
constexpr std::string_view kAminoAcids = ".ARNDCQEGHILKMFPSTWYV*";

struct CodeCase {
  std::string code;
  std::string translation;  // as the codes are published: TTT, TTC, TTA, TTG, TCT ... GGG
};
class SetCodeTest : public testing::TestWithParam<CodeCase> {
  // Two divisions, so that the tested one isn't the first and a fixed index 0 would be noticed.
  void SetUp() override { modelParams.assign(2, {}); }
  void TearDown() override { modelParams.clear(); }
};

TEST_P(SetCodeTest, TranslatesAndNumbersTheCodons) {
  ModelParams& params = modelParams[1];
  params.geneticCode = "Ciliates";  // leaves its own codons behind
  SetCode(1);
  params.geneticCode = GetParam().code;
  SetCode(1);

  constexpr std::string_view kPublishedOrder = "TCAG";
  int sense = 0;
  for (int i = 0; i < 64; ++i) {
    // Turns a nucleotide's place in ACGT into its place in TCAG. ATG becomes 2, 0, 3, so its
    // letter is at 16 * 2 + 4 * 0 + 3 = 35.
    const auto position = [&](int nucleotide) {
      return static_cast<int>(kPublishedOrder.find("ACGT"[nucleotide]));
    };
    const std::array<int, 3> codon = {i / 16, i / 4 % 4, i % 4};
    const char expected =
        GetParam()
            .translation[16 * position(codon[0]) + 4 * position(codon[1]) + position(codon[2])];
    EXPECT_EQ(kAminoAcids[params.codon[i]], expected) << "codon " << i;
    // Stops have no entry in the sense tables, so the count must not move on.
    if (expected == '*') continue;
    EXPECT_EQ(params.codonNucs[sense], codon);
    EXPECT_EQ(kAminoAcids[params.codonAAs[sense]], expected);
    ++sense;
  }
}
INSTANTIATE_TEST_SUITE_P(
    Codes, SetCodeTest,
    testing::Values(
        CodeCase{"Universal", "FFLLSSSSYY**CC*WLLLLPPPPHHQQRRRRIIIMTTTTNNKKSSRRVVVVAAAADDEEGGGG"},
        CodeCase{"Vertmt", "FFLLSSSSYY**CCWWLLLLPPPPHHQQRRRRIIMMTTTTNNKKSS**VVVVAAAADDEEGGGG"},
        CodeCase{"Mycoplasma", "FFLLSSSSYY**CCWWLLLLPPPPHHQQRRRRIIIMTTTTNNKKSSRRVVVVAAAADDEEGGGG"},
        CodeCase{"Yeast", "FFLLSSSSYY**CCWWTTTTPPPPHHQQRRRRIIMMTTTTNNKKSSRRVVVVAAAADDEEGGGG"},
        CodeCase{"Ciliates", "FFLLSSSSYYQQCC*WLLLLPPPPHHQQRRRRIIIMTTTTNNKKSSRRVVVVAAAADDEEGGGG"},
        CodeCase{"Metmt", "FFLLSSSSYY**CCWWLLLLPPPPHHQQRRRRIIMMTTTTNNKKSSSSVVVVAAAADDEEGGGG"}),
    [](const auto& test) { return test.param.code; });

}  // namespace
}  // namespace kestrel
