/*
 * Checks the start values that parameters get from given settings, and the empirical frequencies
 * that state frequencies can start from. The first fixture makes parameters, allocates their rows
 * and fills them with a fixed seed, after which the tests read copy 0 of chain 0. The second one
 * writes a tiny matrix of state codes into the global tables, so that frequencies can be worked
 * out by hand.
 */
#include "kestrel/model/start_values.hpp"

#include <gmock/gmock.h>

#include "kestrel/model/amino_acid_matrices.hpp"
#include "kestrel/model/empirical_frequencies.hpp"
#include "kestrel/model/testing/parameters_test.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"

namespace kestrel {
namespace {

using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;
using testing::Pointwise;

class StartValuesTest : public ParametersTest {
 protected:
  static void Start(int numChains = 1) {
    // The number of chains must be set before the rows are allocated, as it decides how many there
    // are.
    chainStates.numGlobalChains = numChains;
    AllocateNormalParams();
    Seed seed = 1;
    ASSERT_EQ(FillNormalParams(seed, 0, numChains), NO_ERROR);
  }
  static std::span<KesFlt> Values(int type, int division = 0) {
    return GetParamVals(Find(type, division), 0, 0);
  }
  static std::span<KesFlt> SubValues(int type, int division = 0) {
    return GetParamSubVals(Find(type, division), 0, 0);
  }
};

TEST_F(StartValuesTest, EveryParameterHasItsPlaceInARow) {
  MakeParams([](ModelParams& m) {
    m.nst = "6";
    m.ratesModel = "Invgamma";
    m.shapeUni = {0.0, 50.0};
    m.pInvarPr = "Fixed";
  });
  Start(2);
  // Six equal rates are divided by their sum, which leaves 1/6 for each.
  EXPECT_THAT(Values(PARAM_REVMAT), Each(1.0 / 6.0));
  EXPECT_THAT(SubValues(PARAM_STATEFREQ), Each(0.25));
  // The middle of the range from 0 to 50.
  EXPECT_THAT(Values(PARAM_SHAPE), ElementsAre(25.0));
  EXPECT_THAT(Values(PARAM_PINVAR), ElementsAre(0.1));
  EXPECT_EQ(GetParamVals(Find(PARAM_SHAPE), 1, 0)[0], 25.0);
  EXPECT_EQ(GetParamVals(Find(PARAM_SHAPE), 1, 1)[0], 0.0);  // the other copy is left alone
  // The rows are zero after allocation, so a sum of 4 shows that the rates were derived from the
  // shape when it got its start value.
  KesFlt sum = 0.0;
  for (const KesFlt rate : SubValues(PARAM_SHAPE)) sum += rate;
  EXPECT_NEAR(sum, 4.0, 1e-6);
}

TEST_F(StartValuesTest, LieWithinUniformPriors) {
  MakeParams([](ModelParams& m) {
    m.ratesModel = "Adgamma";
    m.rateCorrUni = {0.2, 0.5};
    m.brlensPr = "Clock";
    m.clockPrior = "Birthdeath";
    m.speciationPr = "Uniform";
    m.speciationUni = {2.0, 5.0};
  });
  Start();
  // The start value is the lower bound here, and so it is for the speciation rate below.
  EXPECT_THAT(Values(PARAM_CORRELATION), ElementsAre(0.2));
  EXPECT_THAT(Values(PARAM_SPECRATE), ElementsAre(2.0));
  EXPECT_EQ(Find(PARAM_SPECRATE).max, 5.0);

  MakeParams([](ModelParams& m) {
    m.ratesModel = "Propinv";
    m.pInvarUni = {0.1, 0.3};
  });
  Start();
  EXPECT_THAT(Values(PARAM_PINVAR), ElementsAre(0.1));

  MakeParams([](ModelParams& m) {
    m.dataType = STANDARD;
    m.symPiPr = "Uniform";
    m.symBetaUni = {0.1, 0.5};
  });
  Start();
  // The definition of this parameter carries 1.0, which lies above the range from 0.1 to 0.5, so
  // the nearest bound is expected.
  EXPECT_THAT(Values(PARAM_STATEFREQ), ElementsAre(0.5));
}

TEST_F(StartValuesTest, RatesOfDivisionsAreWeighted) {
  SetDivisions(2);
  MakeParams([](ModelParams& m) { m.ratePr = "Dirichlet"; });
  modelSettings[0].numDivChars = 30;
  modelSettings[1].numDivChars = 10;
  modelParams[1].ratePrDir = 2.0;
  Start();
  EXPECT_THAT(Values(PARAM_RATEMULT), ElementsAre(1.0, 1.0));
  // The numbers of characters come first, then the Dirichlet parameters. With both multipliers at
  // 1, the mean weighted by 30 and 10 characters is 1 as well.
  EXPECT_THAT(SubValues(PARAM_RATEMULT), ElementsAre(30.0, 10.0, 1.0, 2.0));
}

TEST_F(StartValuesTest, SampledAminoAcidModelSetsTheFrequenciesOfAllDivisions) {
  SetDivisions(2);
  // Different entries unlink the frequencies, so that each division has a parameter of its own.
  links.linkTable[PARAM_STATEFREQ] = {0, 1};
  MakeParams([](ModelParams& m) {
    m.dataType = PROTEIN;
    m.aaModelPr = "Mixed";
  });
  ASSERT_NE(&Find(PARAM_STATEFREQ, 0), &Find(PARAM_STATEFREQ, 1));
  Start();
  // The model is drawn at random, so the expected frequencies are looked up by the index that was
  // drawn.
  const int model = static_cast<int>(Values(PARAM_AAMODEL)[0]);
  for (const int division : {0, 1}) {
    EXPECT_THAT(SubValues(PARAM_STATEFREQ, division),
                Pointwise(testing::Eq(), GetAaRates(model).pi));
  }
}

// The user gives frequencies for three classes, the model has two.
TEST_F(StartValuesTest, FixedFrequenciesOfM10SumToOne) {
  MakeParams([](ModelParams& m) {
    m.nucModel = "Codon";
    m.omegaVar = "M10";
    m.codonCatFreqPr = "Fixed";
    m.codonCatFreqFix = {0.6, 0.2, 0.2};
    m.numM10BetaCats = 2;
    m.numM10GammaCats = 1;
  });
  Start();
  const KesFlt tolerance = 1e-9;
  // The first two frequencies, 0.6 and 0.2, are divided by their sum of 0.8, which gives 0.75 and
  // 0.25. The beta class shares its 0.75 between two categories, 0.375 each, and the single gamma
  // category keeps 0.25. The two class frequencies follow.
  EXPECT_THAT(SubValues(PARAM_OMEGA).first(5),
              ElementsAre(DoubleNear(0.375, tolerance), DoubleNear(0.375, tolerance),
                          DoubleNear(0.25, tolerance), DoubleNear(0.75, tolerance),
                          DoubleNear(0.25, tolerance)));
  // Medians of the halves of a uniform distribution, and 1 plus the mean of an exponential one.
  EXPECT_THAT(Values(PARAM_OMEGA),
              ElementsAre(DoubleNear(0.25, 1e-4), DoubleNear(0.75, 1e-4), DoubleNear(2.0, 1e-4)));
}

TEST_F(StartValuesTest, RefusesDirichletParametersOfAnotherModel) {
  MakeParams();
  // Neither 0, which would pass, nor the 4 states of the model. Start can't be used below, because
  // it asserts success.
  modelParams[0].numDirParams = 16;
  chainStates.numGlobalChains = 1;
  AllocateNormalParams();
  Seed seed = 1;
  testing::internal::CaptureStdout();
  EXPECT_EQ(FillNormalParams(seed, 0, 1), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Mismatch between number of dirichlet parameters (16) and the number of states "
            "(4)\n");
}

// Replaces the data by a few codes in which each set bit is a possible state, so A is 1, C is 2, G
// is 4, T is 8, and 5 is A or G.
class EmpiricalFreqsTest : public ParametersTest {
 protected:
  // One taxon whose pattern has this weight.
  static void SetData(std::vector<int> codes, int colsPerChar, float weight = 1.0F) {
    localTaxa.numLocalTaxa = 1;
    ModelInfo& model = modelSettings[0];
    model.colsPerChar = colsPerChar;
    // Six codes at three columns for each character make 2 characters.
    model.numCompChars = static_cast<int>(codes.size()) / colsPerChar;
    compressedData.compMatrixRowSize = static_cast<int>(codes.size());
    compressedData.origChar.assign(codes.size(), 0);
    compressedData.numSitesOfPat.assign(model.numCompChars, 1.0F);
    // Only the first pattern gets the weight; the others count once.
    compressedData.numSitesOfPat[0] = weight;
    // Moved last, since the size of the codes is read above.
    compressedData.compMatrix = std::move(codes);
  }
};

TEST_F(EmpiricalFreqsTest, AmbiguousEntriesCountInParts) {
  MakeParams();
  SetData({1, 2, 5}, 1, 2.0F);  // A twice, C, A or G
  // A counts 2 + 0.5, C counts 1 and G counts 0.5; divided by the total of 4 this gives 0.625,
  // 0.25 and 0.125.
  EXPECT_THAT(GetEmpiricalFreqs(std::vector{0}), ElementsAre(0.625, 0.25, 0.125, 0.0));
}

TEST_F(EmpiricalFreqsTest, AminoAcidsAreSetsOfStates) {
  MakeParams([](ModelParams& m) { m.dataType = PROTEIN; });
  SetData({1 << 2, 1 << 3}, 1);
  const std::vector<KesFlt> freqs = GetEmpiricalFreqs(std::vector{0});
  EXPECT_EQ(freqs[2], 0.5);
  EXPECT_EQ(freqs[3], 0.5);
}

TEST_F(EmpiricalFreqsTest, TranslatedCodonsCountAsAminoAcids) {
  MakeParams([](ModelParams& m) { m.nucModel = "Protein"; });
  // The third code of the second codon is A or G, but both translate to the same amino acid, so
  // the count isn't split.
  SetData({1, 8, 4, 1, 1, 5}, 3);  // ATG; AAR is always Lys
  const std::vector<KesFlt> freqs = GetEmpiricalFreqs(std::vector{0});
  EXPECT_EQ(freqs[11], 0.5);  // K
  EXPECT_EQ(freqs[12], 0.5);  // M
}

TEST_F(EmpiricalFreqsTest, CodonsFollowFromNucleotides) {
  MakeParams([](ModelParams& m) { m.nucModel = "Codon"; });
  SetData({1, 1, 2}, 3);
  const std::vector<KesFlt> freqs = GetEmpiricalFreqs(std::vector{0});
  // The 64 codons without the three stop codons.
  ASSERT_EQ(freqs.size(), 61U);
  // A has frequency 2/3 and C has 1/3, so AAA gets (2/3)^3 and AAC gets (2/3)^2 * 1/3. All stop
  // codons contain T, which is absent here, so leaving them out changes no sum.
  EXPECT_NEAR(freqs[0], 8.0 / 27.0, 1e-12);  // AAA
  EXPECT_NEAR(freqs[1], 4.0 / 27.0, 1e-12);  // AAC
}

using RestrictionSitesTest = KestrelTest;

// Variable sites are all that the likelihood sees.
TEST_F(RestrictionSitesTest, CodingChangesNoEmpiricalFrequencies) {
  ASSERT_EQ(Execute(DataBlock({"ape 1101", "bat 1111", "cat 1100", "dog 1110"},
                              "datatype=restriction gap=- missing=?") +
                    "delete dog; lset coding=variable; prset statefreqpr=fixed(empirical);"),
            NO_ERROR)
      << printed;
  // The three taxa that remain have 3 zeros among 12 entries. Had only the variable columns, the
  // third and fourth, been counted, it would be 3 of 6 and both frequencies 0.5.
  EXPECT_THAT(GetParamSubVals(*modelSettings[0].stateFreq, 0, 0),
              ElementsAre(DoubleNear(0.25, 1e-12), DoubleNear(0.75, 1e-12)));
}

}  // namespace
}  // namespace kestrel
