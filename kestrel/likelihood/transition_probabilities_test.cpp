/*
 * Compares the kernels with matrix exponentials of rate matrices that the tests put together on
 * their own. A test sets up modelSettings and adds parameters, then ExpectProbabilities has
 * UpDateCijk store the eigen systems, runs the kernel on them and checks its output element by
 * element. The fixtures for codons, proteins and standard characters build on the nucleotide one
 * and change its settings. The last tests check BranchLengthFor alone.
 */
#include "kestrel/likelihood/transition_probabilities.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include <gmock/gmock.h>

#include "kestrel/likelihood/eigen_updates.hpp"
#include "kestrel/likelihood/testing/model_test.hpp"
#include "kestrel/likelihood/testing/textbook_rates.hpp"
#include "kestrel/model/amino_acid_matrices.hpp"
#include "kestrel/model/genetic_codes.hpp"
#include "kestrel/records/amino_acid_models.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

class TiProbsTest : public ModelTest {
 protected:
  explicit TiProbsTest(int divisions = 1) : ModelTest(divisions) {
    node_.length = 0.4;
    modelSettings[0].dataType = DNA;
    modelSettings[0].numModelStates = 4;
    modelSettings[0].numCijkParts = 1;
  }

  static void UseFrequencies(const Frequencies& pi) { AddParam(PARAM_STATEFREQ, {}, pi); }

  // Compares with the exponentials of these matrices times the branch length.
  void ExpectProbabilities(TiProbsKernel kernel, const std::vector<DoubleMatrix>& matrices,
                           int division = 0) {
    // Standard characters mix matrices of several sizes, so the sizes are added up one by one.
    // This allows one eigen system for each expected matrix, more than needed where gamma
    // categories share one.
    std::size_t systemSize = 0;
    std::size_t size = 0;
    for (const DoubleMatrix& q : matrices) {
      systemSize += CijkSize(q.Size());
      size += q.Elements().size();
    }
    std::vector<KesFlt> cijk(systemSize);
    const auto store = [&](int part, const EigenSystem& system) {
      StoreCijk(modelSettings[division], part, system, cijk);
    };
    // The kernels that work from eigen systems read what this call stores, so it has to come
    // first.
    ASSERT_EQ(UpDateCijk(modelSettings[division], State(), store), NO_ERROR);
    // No probability is -1, so an element that the kernel leaves out fails the checks below.
    std::vector<CondLikeFlt> tiProbs(size, -1.0F);
    kernel(node_, modelSettings[division], State(), cijk, tiProbs);

    const CondLikeFlt* probability = tiProbs.data();
    // The list also fixes the order of the output: one matrix after another, each row by row.
    for (const DoubleMatrix& q : matrices) {
      const DoubleMatrix expected = Exponential(Times(q, node_.length));
      for (const KesFlt element : expected.Elements()) {
        ASSERT_NEAR(*probability, element, 2e-7) << "at " << probability - tiProbs.data();
        // The tolerance above would let a tiny negative value pass, so the sign is checked too.
        ASSERT_GE(*probability++, 0.0F);
      }
    }
  }

  TreeNode node_;
};

const Frequencies kPi = {0.1, 0.2, 0.3, 0.4};

TEST_F(TiProbsTest, ClosedFormsOfNucleotides) {
  UseFrequencies(kPi);
  AddParam(PARAM_TRATIO, {3.5});
  AddParam(PARAM_SHAPE, {0.5}, {0.2, 1.8});
  AddParam(PARAM_PINVAR, {0.2});
  AddParam(PARAM_RATEMULT, {0.5});
  const DoubleMatrix f81 = Rates(kPi, [](int, int) { return 1.0; });
  // The multiplier 0.5 is spread over the 1 - 0.2 of the sites that vary, then multiplied by the
  // category rate: 0.5 / 0.8 * 0.2 = 0.125 and 0.5 / 0.8 * 1.8 = 1.125.
  ExpectProbabilities(TiProbs_Fels, {Times(f81, 0.125), Times(f81, 1.125)});
  modelSettings[0].nst = 2;
  const DoubleMatrix hky = Rates(kPi, [](int i, int j) { return TransitionOr(3.5, i, j); });
  ExpectProbabilities(TiProbs_Hky, {Times(hky, 0.125), Times(hky, 1.125)});
  // The general kernel has to reach the same numbers through the eigen system as the closed form
  // does.
  ExpectProbabilities(TiProbs_Gen, {Times(hky, 0.125), Times(hky, 1.125)});
}

TEST_F(TiProbsTest, SixRates) {
  UseFrequencies(kPi);
  AddParam(PARAM_REVMAT, kRevMat);
  // Both settings of nst take their six rates from the same parameter, so one expected matrix
  // serves for both.
  for (const int nst : {6, kNstMixed}) {
    modelSettings[0].nst = nst;
    ExpectProbabilities(TiProbs_Gen, {Rates(kPi, RevMat)});
  }
}

TEST_F(TiProbsTest, Doublets) {
  modelSettings[0].nucModelId = NUCMODEL_DOUBLET;
  modelSettings[0].numModelStates = 16;
  modelSettings[0].nst = 6;
  AddParam(PARAM_REVMAT, kRevMat);
  Frequencies pi(16);
  std::iota(pi.begin(), pi.end(), 1.0);
  // 1 + 2 + ... + 16 = 136, so the frequencies add up to one.
  for (KesFlt& frequency : pi) frequency /= 136.0;
  UseFrequencies(pi);
  // The branch length counts substitutions per nucleotide and a doublet has two, so 0.4 acts as
  // 0.8.
  ExpectProbabilities(TiProbs_Gen, {Times(DoubletRates(pi), 2.0)});
}

class CodonTiProbsTest : public TiProbsTest {
 protected:
  CodonTiProbsTest() {
    modelParams[0].geneticCode = "Vertmt";
    SetCode(0);
    modelSettings[0].nucModelId = NUCMODEL_CODON;
    modelSettings[0].numModelStates = 60;
    modelSettings[0].nst = 2;
    AddParam(PARAM_TRATIO, {3.5});
    // Sixty states make eight rounds of 1 to 7 and then 1 to 4: 8 * 28 + 10 = 234.
    for (int i = 0; i < 60; ++i) pi_.push_back((1.0 + i % 7) / 234.0);
    UseFrequencies(pi_);
  }

  Frequencies pi_;
};

TEST_F(CodonTiProbsTest, OneOmega) {
  ASSERT_NEAR(std::accumulate(pi_.begin(), pi_.end(), 0.0), 1.0, 1e-12);
  AddParam(PARAM_OMEGA, {0.3});
  const DoubleMatrix q = CodonRates(pi_, 0.3);
  // Dividing by the mean rate gives one substitution per codon and unit of length; the 3 is for
  // its three nucleotides.
  ExpectProbabilities(TiProbs_Gen, {Times(q, 3.0 / MeanRate(q, pi_))});
}

TEST_F(CodonTiProbsTest, ClassesOfOmegaShareOneScale) {
  modelSettings[0].numOmegaCats = modelSettings[0].numCijkParts = 3;
  AddParam(PARAM_OMEGA, {0.1, 1.0, 4.0}, {0.5, 0.3, 0.2, 1.0, 1.0, 1.0});
  std::vector<DoubleMatrix> matrices = {CodonRates(pi_, 0.1), CodonRates(pi_, 1.0),
                                        CodonRates(pi_, 4.0)};
  // The mean is taken over the classes with their frequencies 0.5, 0.3 and 0.2. One common factor
  // keeps the classes at different speeds; scaling each by its own mean would make them equally
  // fast.
  const KesFlt mean = 0.5 * MeanRate(matrices[0], pi_) + 0.3 * MeanRate(matrices[1], pi_) +
                      0.2 * MeanRate(matrices[2], pi_);
  for (DoubleMatrix& q : matrices) q = Times(q, 3.0 / mean);
  ExpectProbabilities(TiProbs_GenCov, matrices);
}

TEST_F(TiProbsTest, CovarionNucleotides) {
  // Four nucleotides, each with the switch on or off.
  modelSettings[0].numModelStates = 8;
  modelSettings[0].nst = 6;
  UseFrequencies(kPi);
  AddParam(PARAM_REVMAT, kRevMat);
  AddParam(PARAM_SWITCHRATES, {0.5, 1.5});
  const DoubleMatrix q = Rates(kPi, RevMat);
  ExpectProbabilities(TiProbs_Gen, {Covarion(q, 1.0, 0.5, 1.5)});
  // A category rate changes the substitutions but not the switching, which stays at 0.5 and 1.5.
  // One eigen system can't be stretched to fit both categories, so each has its own part.
  modelSettings[0].numCijkParts = modelSettings[0].numGammaCats = 2;
  AddParam(PARAM_SHAPE, {0.5}, {0.2, 1.8});
  ExpectProbabilities(TiProbs_GenCov, {Covarion(q, 0.2, 0.5, 1.5), Covarion(q, 1.8, 0.5, 1.5)});
}

class ProteinTiProbsTest : public TiProbsTest {
 protected:
  ProteinTiProbsTest() {
    modelSettings[0].dataType = PROTEIN;
    modelSettings[0].numModelStates = 20;
    for (int i = 0; i < 20; ++i) pi_.push_back((1.0 + i) / 210.0);
    UseFrequencies(pi_);
    std::vector<KesFlt> rates;
    for (int i = 0; i < 20; ++i) {
      // The upper triangle row by row, 190 rates in all.
      for (int j = i + 1; j < 20; ++j) rates.push_back(RevMatOf(i, j));
    }
    AddParam(PARAM_REVMAT, rates);
    AddParam(PARAM_AAMODEL, {AAMODEL_WAG});
    wag_ = DoubleMatrix(20);
    std::ranges::copy(GetAaRates(AAMODEL_WAG).rates, wag_.Elements().begin());
  }
  // Symmetric, because a pair is stored once but may be asked for in either order. For 1 and 2 it
  // gives 0.01 * (1 + 3 + 2) = 0.06.
  static KesFlt RevMatOf(int i, int j) { return 0.01 * (1 + (i + j) % 5 + i * j % 3); }

  // The matrix of each model: -1 is the sampled one.
  DoubleMatrix Model(int aaModelId) const {
    // The sampled model is the value of PARAM_AAMODEL, which the constructor sets to WAG, so -1
    // has the same matrix.
    if (aaModelId == -1 || aaModelId == AAMODEL_WAG) return wag_;
    if (aaModelId == AAMODEL_GTR) return Rates(pi_, RevMatOf);
    return Rates(aaModelId == AAMODEL_EQ ? pi_ : Frequencies(20, 0.05),
                 [](int, int) { return 1.0; });
  }

  Frequencies pi_;
  DoubleMatrix wag_;
};

TEST_F(ProteinTiProbsTest, EveryKindOfModelWithAndWithoutCovarion) {
  for (const int model : {-1, +AAMODEL_POISSON, +AAMODEL_WAG, +AAMODEL_EQ, +AAMODEL_GTR}) {
    SCOPED_TRACE(model);
    modelSettings[0].aaModelId = model;
    modelSettings[0].numModelStates = 20;
    // The round before has added switch rates, which must not reach the model with 20 states.
    modelSettings[0].switchRates = nullptr;
    ExpectProbabilities(TiProbs_Gen, {Model(model)});
    modelSettings[0].numModelStates = 40;
    AddParam(PARAM_SWITCHRATES, {2.5, 0.7});
    ExpectProbabilities(TiProbs_Gen, {Covarion(Model(model), 1.0, 2.5, 0.7)});
  }
}

TEST_F(TiProbsTest, RestrictionSites) {
  modelSettings[0].dataType = RESTRICTION;
  UseFrequencies({0.3, 0.7});
  AddParam(PARAM_SHAPE, {0.5}, {0.2, 1.8});
  const DoubleMatrix q = Rates({0.3, 0.7}, [](int, int) { return 1.0; });
  ExpectProbabilities(TiProbs_Res, {Times(q, 0.2), Times(q, 1.8)});
}

// Ordered characters move one state at a time: from 0 to 2 the way leads through 1.
KesFlt Neighbours(int i, int j) { return std::abs(i - j) == 1 ? 1.0 : 0.0; }

TEST_F(TiProbsTest, StandardCharactersWithEqualFrequencies) {
  ModelInfo& info = modelSettings[0];
  info.dataType = STANDARD;
  info.numCijkParts = 0;
  AddParam(PARAM_STATEFREQ, {}).paramId = kSymDirEqual;
  AddParam(PARAM_SHAPE, {0.5}, {0.2, 1.8});
  std::vector<DoubleMatrix> matrices;
  const auto use = [&](int kind, int n, const Exchangeability& exchangeability) {
    info.tiNeeded[kind] = YES;
    const DoubleMatrix q = Rates(Frequencies(n, 1.0 / n), exchangeability);
    // Both categories of a kind come before the next kind, as the kernel writes them.
    matrices.push_back(Times(q, 0.2));
    matrices.push_back(Times(q, 1.8));
  };
  // Unordered characters with 2 to 10 states have the kinds 0 to 8; ordered ones with 3 to 6
  // states follow as 9 to 12.
  for (const int n : {2, 3, 10}) use(n - 2, n, [](int, int) { return 1.0; });
  for (const int n : {3, 4, 5, 6}) use(n + 6, n, Neighbours);
  ExpectProbabilities(TiProbs_Std, matrices);
}

// Two divisions share the frequencies; the second one has binary characters too.
class StandardTiProbsTest : public TiProbsTest {
 protected:
  StandardTiProbsTest() : TiProbsTest(2) {
    Param& stateFreq = AddParam(PARAM_STATEFREQ, {1.0}, {}, {0, 1});
    AddParam(PARAM_RATEMULT, {1.0}, {}, {0, 1});
    stateFreq.paramId = kSymDirExponentialMulti;
    // Each entry holds the place of its first frequency in the row, the number of states and the
    // ordering. The places 0 to 3 belong to the binary characters, two for each of the two beta
    // categories.
    stateFreq.sympi = {{4, 3, UNORDERED}, {7, 5, ORDERED}, {12, 3, UNORDERED}};
    const Frequencies row = {0.2, 0.8, 0.6, 0.4, 0.1, 0.1, 0.8, 0.1,
                             0.2, 0.3, 0.2, 0.2, 0.5, 0.2, 0.3};
    stateFreq.nStdStateFreqs = static_cast<int>(row.size());
    chainStates.stdStateFreqs.Allocate(2, stateFreq.nStdStateFreqs);
    std::ranges::copy(row, chainStates.stdStateFreqs.Row(kSlot, 1).begin());
    modelSettings[0].dataType = modelSettings[1].dataType = STANDARD;
    // Binary characters take no eigen system, so the parts count the entries of sympi: the first
    // for division 0, the other two for division 1.
    modelSettings[0].numCijkParts = 1;
    modelSettings[1].numCijkParts = 2;
    modelSettings[1].numBetaCats = 2;
    modelSettings[1].tiNeeded[0] = YES;
  }
};

TEST_F(StandardTiProbsTest, EachDivisionUsesTheFrequenciesOfItsOwnCharacters) {
  const auto equal = [](int, int) { return 1.0; };
  ExpectProbabilities(TiProbs_Std, {Rates({0.1, 0.1, 0.8}, equal)}, 0);
  ExpectProbabilities(TiProbs_Std,
                      {Rates({0.2, 0.8}, equal), Rates({0.6, 0.4}, equal),
                       Rates({0.1, 0.2, 0.3, 0.2, 0.2}, Neighbours), Rates({0.5, 0.2, 0.3}, equal)},
                      1);
}

TEST_F(TiProbsTest, LengthsStayBetweenTheirBounds) {
  node_.length = 0.0;
  EXPECT_EQ(BranchLengthFor(node_, modelSettings[0], State()), 9.99999993922529e-9);
  node_.length = 1000.0;
  EXPECT_EQ(BranchLengthFor(node_, modelSettings[0], State()), 100.0);
}

TEST_F(TiProbsTest, RelaxedClockGivesTheLength) {
  node_.index = 2;
  // The node's index picks the third value, and its own length of 0.4 no longer counts. Each
  // parameter added below takes precedence over those before it.
  AddParam(PARAM_IGRBRANCHLENS, {}, {0.1, 0.2, 0.3});
  EXPECT_EQ(BranchLengthFor(node_, modelSettings[0], State()), 0.3);
  AddParam(PARAM_TK02BRANCHRATES, {}, {0.4, 0.5, 0.6});
  EXPECT_EQ(BranchLengthFor(node_, modelSettings[0], State()), 0.6);
  AddParam(PARAM_CPPEVENTS, {}, {0.7, 0.8, 0.9});
  modelSettings[0].nucModelId = NUCMODEL_DOUBLET;
  // Effective lengths are converted too: 2 * 0.9 for a doublet.
  EXPECT_EQ(BranchLengthFor(node_, modelSettings[0], State()), 1.8);
}

}  // namespace
}  // namespace kestrel
