/*
 * Fixture for tests that run an engine under many models. Each model function writes its settings
 * and parameters into the global records of the division and returns the same model as plain rate
 * matrices, shares and frequencies. A test calls such a function first, then SetUp for tree, data
 * and engines, and can compare the engine's result with the textbook one. The two descriptions
 * have to be changed together.
 */
#pragma once

#include <algorithm>
#include <numeric>
#include <random>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "kestrel/likelihood/run_preparation.hpp"
#include "kestrel/likelihood/testing/likelihood_test.hpp"
#include "kestrel/model/amino_acid_matrices.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/model/genetic_codes.hpp"
#include "kestrel/records/amino_acid_models.hpp"

namespace kestrel {

inline const Frequencies kPi = {0.1, 0.2, 0.3, 0.4};
// Their mean is 1, so the categories don't change the mean rate.
inline const std::vector<KesFlt> kCategoryRates = {0.1, 0.4, 1.0, 2.5};

// Gives the division a model, and its textbook form.
struct ModelCase {
  std::string name;
  TextbookModel (*setUp)();
};

class EngineTest : public LikelihoodTest {
 public:
  static std::vector<ModelCase> AllModels() {
    return {{"F81", F81},
            {"HkyWithInvariableSites", HkyWithInvariableSites},
            {"GtrWithGamma", GtrWithGamma},
            {"CovarionNucleotides", CovarionNucleotides},
            {"Doublets", Doublets},
            {"Codons", Codons},
            {"CodonsWithThreeOmegas", CodonsWithThreeOmegas},
            {"AminoAcidsWithGamma", AminoAcidsWithGamma},
            {"RestrictionSites", RestrictionSites}};
  }

  static ModelInfo& Info() { return modelSettings[0]; }

  // `observable` counts the states that data can show, `all` those of the process, which are more
  // under the covarion model. It ends with one system of rates, so a model with several must call
  // UseSystems afterwards.
  static void UseStates(int dataType, int observable, int all) {
    Info().dataType = dataType;
    Info().numStates = observable;
    Info().numModelStates = all;
    modelParams[0].nStates = observable;
    UseSystems(1);
  }
  static void UseSystems(int count) {
    Info().numCijkParts = count;
    // Depends on numModelStates, which has to be set before.
    Info().cijkSpaceSize = count * CijkSize(Info().numModelStates);
  }
  static void UseGamma() {
    Info().numGammaCats = 4;
    AddParam(PARAM_SHAPE, {0.5}, kCategoryRates);
  }
  static TextbookModel WithGamma(const DoubleMatrix& rates, const Frequencies& pi) {
    TextbookModel model = {{}, Frequencies(4, 0.25), pi};
    for (const KesFlt rate : kCategoryRates) model.rates.push_back(Times(rates, rate));
    return model;
  }

  static TextbookModel F81() {
    UseStates(DNA, 4, 4);
    AddParam(PARAM_STATEFREQ, {}, kPi);
    return {{Rates(kPi, [](int, int) { return 1.0; })}, {1.0}, kPi};
  }

  static TextbookModel HkyWithInvariableSites() {
    UseStates(RNA, 4, 4);
    Info().nst = 2;
    AddParam(PARAM_STATEFREQ, {}, kPi);
    AddParam(PARAM_TRATIO, {3.5});
    AddParam(PARAM_PINVAR, {0.2});
    return Hky(0.2);
  }
  static TextbookModel Hky(KesFlt invariable) {
    const DoubleMatrix hky = Rates(kPi, [](int i, int j) { return TransitionOr(3.5, i, j); });
    // Only the variable sites evolve, so their rates grow to keep the mean over all sites: 1 / (1
    // - 0.2) = 1.25.
    return {{Times(hky, 1.0 / (1.0 - invariable))}, {1.0}, kPi, invariable};
  }

  static TextbookModel GtrWithGamma() {
    UseStates(DNA, 4, 4);
    Info().nst = 6;
    AddParam(PARAM_STATEFREQ, {}, kPi);
    AddParam(PARAM_REVMAT, kRevMat);
    UseGamma();
    return WithGamma(Rates(kPi, RevMat), kPi);
  }

  static TextbookModel CovarionNucleotides() {
    // Each of the four nucleotides exists in a state that is on and one that is off.
    UseStates(DNA, 4, 8);
    Info().nst = 6;
    AddParam(PARAM_STATEFREQ, {}, kPi);
    AddParam(PARAM_REVMAT, kRevMat);
    AddParam(PARAM_SWITCHRATES, {0.5, 1.5});  // on for a quarter of the time
    UseGamma();
    // One system for each gamma category, since each rate makes a covarion matrix of its own here
    // instead of a multiple of a common one.
    UseSystems(4);
    TextbookModel model = {{}, Frequencies(4, 0.25), {}};
    for (const KesFlt rate : kCategoryRates) {
      model.rates.push_back(Covarion(Rates(kPi, RevMat), rate, 0.5, 1.5));
    }
    // On states come first with 0.5 / (0.5 + 1.5) = 0.25 of the frequencies, then the resting ones
    // with 0.75, the same order as in ModelFrequencies.
    for (const KesFlt share : {0.25, 0.75}) {
      for (const KesFlt freq : kPi) model.pi.push_back(share * freq);
    }
    return model;
  }

  static TextbookModel Doublets() {
    UseStates(DNA, 16, 16);
    Info().nucModelId = NUCMODEL_DOUBLET;
    Info().colsPerChar = 2;
    Info().nst = 6;
    const Frequencies pi = Ascending(16);
    AddParam(PARAM_STATEFREQ, {}, pi);
    AddParam(PARAM_REVMAT, kRevMat);
    return {{Times(DoubletRates(pi), 2.0)}, {1.0}, pi};
  }

  // Frequencies proportional to 1, 2, ...
  static Frequencies Ascending(int states) {
    Frequencies pi(states);
    std::iota(pi.begin(), pi.end(), 1.0);
    // 1 + 2 + ... + n is n(n + 1) / 2, so for 16 states each number is divided by 136 and the sum
    // is 1.
    for (KesFlt& freq : pi) freq *= 2.0 / (states * (states + 1.0));
    return pi;
  }

  static Frequencies UseCodons() {
    modelParams[0].geneticCode = "Universal";
    // Reads the genetic code named just before, so the two lines can't change places.
    SetCode(0);
    // The universal code has 64 codons, three of them stops.
    UseStates(DNA, 61, 61);
    Info().nucModelId = NUCMODEL_CODON;
    Info().colsPerChar = 3;
    Info().nst = 2;
    AddParam(PARAM_TRATIO, {3.5});
    Frequencies pi = Ascending(61);
    AddParam(PARAM_STATEFREQ, {}, pi);
    return pi;
  }

  static TextbookModel Codons() {
    const Frequencies pi = UseCodons();
    AddParam(PARAM_OMEGA, {0.3});
    const DoubleMatrix rates = CodonRates(pi, 0.3);
    // Scales the mean rate to 3 per codon, which is 1 per nucleotide site.
    return {{Times(rates, 3.0 / MeanRate(rates, pi))}, {1.0}, pi};
  }

  static TextbookModel CodonsWithThreeOmegas() {
    const Frequencies pi = UseCodons();
    const std::vector<KesFlt> omegas = {0.1, 1.0, 4.0};
    AddParam(PARAM_OMEGA, omegas, {0.5, 0.3, 0.2, 1.0, 1.0, 1.0});
    Info().numOmegaCats = 3;
    // Replaces the single system that UseCodons has set up through UseStates.
    UseSystems(3);
    TextbookModel model = {{}, {0.5, 0.3, 0.2}, pi};
    KesFlt mean = 0.0;
    for (int i = 0; i < 3; ++i) {
      model.rates.push_back(CodonRates(pi, omegas[i]));
      // The mean over the classes, weighted by their shares.
      mean += model.shares[i] * MeanRate(model.rates[i], pi);
    }
    // One factor for all classes: scaling each by its own mean would wipe out the difference in
    // speed between small and large omegas.
    for (DoubleMatrix& rates : model.rates) rates = Times(rates, 3.0 / mean);
    return model;
  }

  static TextbookModel AminoAcidsWithGamma() {
    UseStates(PROTEIN, 20, 20);
    Info().aaModelId = AAMODEL_WAG;
    const AaRates& wag = GetAaRates(AAMODEL_WAG);
    const Frequencies pi(wag.pi.begin(), wag.pi.end());
    AddParam(PARAM_STATEFREQ, {}, pi);
    UseGamma();
    DoubleMatrix rates(20);
    // All 400 rates in one go, so both sides must store them in the same order.
    std::ranges::copy(wag.rates, rates.Elements().begin());
    return WithGamma(rates, pi);
  }

  static TextbookModel RestrictionSites() {
    UseStates(RESTRICTION, 2, 2);
    AddParam(PARAM_STATEFREQ, {}, {0.3, 0.7});
    UseGamma();
    return WithGamma(Rates({0.3, 0.7}, [](int, int) { return 1.0; }), {0.3, 0.7});
  }

 protected:
  // A division with random data on a random tree, ready for the first evaluation.
  std::vector<SitePattern> SetUp(int tips, int sites, bool isRooted = NO) {
    // The order matters: the tree sets the number of taxa, which RandomSites and UseSites read,
    // and the engines are built only when model, tree and data are in place. The model itself has
    // to be chosen before this call.
    UseTree(RandomTree(tips, isRooted, random_));
    std::vector<SitePattern> patterns = RandomSites(sites, random_);
    UseSites(patterns);
    divisionEngines.clear();
    EXPECT_EQ(SetUpLikelihoods(), NO_ERROR);
    TouchAllPartitions();
    return patterns;
  }

  // A fixed seed makes each test see the same trees and data in every run.
  std::mt19937 random_{1};
};

}  // namespace kestrel
