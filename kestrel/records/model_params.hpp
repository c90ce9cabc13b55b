#pragma once

#include <array>
#include <cstddef>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/amino_acid_models.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {

template <std::size_t N>
constexpr std::array<KesFlt, N> Filled(KesFlt value) {
  std::array<KesFlt, N> values{};
  values.fill(value);
  return values;
}

// The user's settings for one division. Texts hold the full keyword of an option as its value list
// spells it.
struct ModelParams {
  // The likelihood model (lset).
  int dataType = DNA;             // a DataTypeCode, that of the division's first character
  int nStates = 4;                // states of the division's model
  std::string nucModel = "4by4";  // "4by4", "Doublet", "Codon" or "Protein"
  std::string nst = "1";          // "1", "2", "6" or "Mixed"
  std::string parsModel = "No";
  // "Universal", "Vertmt", "Mycoplasma", "Yeast", "Ciliates" or "Metmt".
  std::string geneticCode = "Universal";
  // Amino acid 1 to 20 of each codon AAA, AAC, ... TTT; 21 for a stop.
  std::array<int, 64> codon{};
  std::array<std::array<int, 3>, 64> codonNucs{};  // nucleotides 0 to 3 of each sense codon
  std::array<int, 64> codonAAs{};                  // amino acid of each sense codon
  // "All", "Variable", "Noabsencesites", "Nopresencesites" or "Informative".
  std::string coding = "All";
  std::string ploidy = "Diploid";    // "Haploid", "Diploid" or "Zlinked"
  std::string omegaVar = "Equal";    // "Equal", "Ny98", "M3" or "M10"
  std::string ratesModel = "Equal";  // "Equal", "Gamma", "Propinv", "Invgamma" or "Adgamma"
  int numGammaCats = 4;              // 2 to 20
  std::string useGibbs = "No";
  int gibbsFreq = 100;  // generations
  int numBetaCats = 5;
  int numM10GammaCats = 4;
  int numM10BetaCats = 4;
  std::string covarionModel = "No";
  std::string augmentData = "No";

  // Priors (prset). Every form of a prior keeps its numbers: Fix the value of Fixed, Uni the bounds
  // of Uniform, Exp the rate of Exponential, Dir the parameters of Dirichlet.
  std::string tratioPr = "Beta";
  KesFlt tratioFix = 1.0;
  std::array<KesFlt, 2> tratioBeta = {1.0, 1.0};
  std::string revMatPr = "Dirichlet";
  std::array<KesFlt, 6> revMatFix = Filled<6>(1.0);  // A-C, A-G, A-T, C-G, C-T, G-T
  std::array<KesFlt, 6> revMatDir = Filled<6>(1.0);
  KesFlt revMatSymDir = 1.0;  // of Nst Mixed
  std::string aaModelPr = "Fixed";
  std::string aaModel = "Poisson";
  // Of Aamodelpr Mixed: logarithms, in the order of AaModel.
  std::array<KesFlt, kAaMatrices> aaModelPrProbs = {};
  std::string aaRevMatPr = "Dirichlet";
  std::array<KesFlt, 190> aaRevMatFix = Filled<190>(1.0);  // pairs i < j, i in the outer loop
  std::array<KesFlt, 190> aaRevMatDir = Filled<190>(1.0);
  std::string omegaPr = "Dirichlet";
  KesFlt omegaFix = 1.0;
  std::array<KesFlt, 2> omegaDir = {1.0, 1.0};  // prior of omega / (1 + omega)
  std::string ny98omega1Pr = "Beta";
  KesFlt ny98omega1Fix = 0.1;
  std::array<KesFlt, 2> ny98omega1Beta = {1.0, 1.0};
  std::string ny98omega3Pr = "Exponential";
  KesFlt ny98omega3Fix = 2.0;
  std::array<KesFlt, 2> ny98omega3Uni = {1.0, 50.0};
  KesFlt ny98omega3Exp = 1.0;
  std::string m3omegaPr = "Exponential";
  std::array<KesFlt, 3> m3omegaFix = {0.1, 1.0, 2.0};  // in increasing order
  std::string m10betaPr = "Uniform";
  std::string m10gammaPr = "Uniform";
  KesFlt m10betaExp = 1.0;
  std::array<KesFlt, 2> m10betaUni = {0.0, 20.0};
  std::array<KesFlt, 2> m10betaFix = {1.0, 1.0};
  KesFlt m10gammaExp = 1.0;
  std::array<KesFlt, 2> m10gammaUni = {0.0, 20.0};
  std::array<KesFlt, 2> m10gammaFix = {1.0, 1.0};
  std::string codonCatFreqPr = "Dirichlet";
  std::array<KesFlt, 3> codonCatFreqFix = Filled<3>(1.0 / 3.0);
  std::array<KesFlt, 3> codonCatDir = Filled<3>(1.0);
  std::string stateFreqPr = "Dirichlet";
  // Of kind "User"; a division uses the first nStates.
  std::array<KesFlt, 200> stateFreqsFix = {};
  std::array<KesFlt, 200> stateFreqsDir = Filled<200>(1.0);
  std::string stateFreqsFixType = "Equal";  // "Equal", "Empirical" or "User"
  int numDirParams = 0;         // how many Dirichlet parameters Statefreqpr was given, 0 for none
  KesFlt sumOfDirParams = 0.0;  // when it was given their sum only, to share out equally
  std::string shapePr = "Uniform";
  KesFlt shapeFix = 0.5;
  std::array<KesFlt, 2> shapeUni = {0.0001F, 200.0};
  KesFlt shapeExp = 2.0;
  std::string pInvarPr = "Uniform";
  KesFlt pInvarFix = 0.1;
  std::array<KesFlt, 2> pInvarUni = {0.0, 1.0};
  std::string rateCorrPr = "Uniform";
  KesFlt rateCorrFix = 0.0;
  std::array<KesFlt, 2> rateCorrUni = {-1.0, 1.0};
  std::string covSwitchPr = "Uniform";
  std::array<KesFlt, 2> covSwitchFix = {1.0, 1.0};  // off to on, on to off
  std::array<KesFlt, 2> covSwitchUni = {0.0, 100.0};
  KesFlt covSwitchExp = 1.0;
  std::string symPiPr = "Fixed";
  KesFlt symBetaFix = -1.0;  // -1 stands for infinity: equal frequencies
  std::array<KesFlt, 2> symBetaUni = {0.0, 20.0};
  KesFlt symBetaExp = 2.0;
  std::string ratePr = "Fixed";
  KesFlt ratePrDir = 1.0;  // Dirichlet parameter of this division
  std::string brownCorrPr = "Fixed";
  KesFlt brownCorrFix = 0.0;
  std::array<KesFlt, 2> brownCorrUni = {-1.0, 1.0};
  std::string brownScalePr = "Gammamean";
  KesFlt brownScaleFix = 10.0;
  std::array<KesFlt, 2> brownScaleUni = {0.0, 100.0};
  std::array<KesFlt, 2> brownScaleGamma = {1.0, 10.0};  // mean and variance
  KesFlt brownScaleGammaMean = 10.0;  // variance; the mean is the character average
  std::string topologyPr = "Uniform";
  int topologyFix = -1;                // index of a user tree, -1 for none
  std::vector<int> activeConstraints;  // YES for each constraint that the topology must satisfy
  int numActiveConstraints = 0;
  std::string brlensPr = "Unconstrained";
  int brlensFix = -1;  // index of a user tree, -1 for none
  std::array<KesFlt, 2> brlensUni = {1e-8F, 10.0};
  KesFlt brlensExp = 10.0;
  std::string unconstrainedPr = "Exponential";  // or "Uniform"
  // "Uniform", "Birthdeath", "Coalescence", "Speciestreecoalescence" or "Fixed".
  std::string clockPrior = "Uniform";
  std::string clockVarPr = "Strict";  // "Strict", "Cpp", "TK02" or "Igr"
  std::string nodeAgePr = "Unconstrained";
  std::string speciationPr = "Exponential";
  KesFlt speciationFix = 1.0;
  std::array<KesFlt, 2> speciationUni = {0.0, 10.0};
  KesFlt speciationExp = 1.0;
  std::string extinctionPr = "Beta";
  KesFlt extinctionFix = 1.0;
  // Prior of the extinction rate relative to the speciation rate.
  std::array<KesFlt, 2> extinctionBeta = {1.0, 1.0};
  std::string sampleStrat = "Random";  // "Random", "Diversity" or "Cluster"
  KesFlt sampleProb = 1.0;
  std::string treeAgePr = "Exponential";
  std::array<KesFlt, 2> treeAgeGamma = {1.0, 1.0};  // shape and rate
  KesFlt treeAgeExp = 1.0;
  KesFlt treeAgeFix = 1.0;
  std::string clockRatePr = "Fixed";
  std::array<KesFlt, 2> clockRateNormal = {1.0, 1.0};  // mean and standard deviation
  // Mean and standard deviation of the logarithm.
  std::array<KesFlt, 2> clockRateLognormal = {0.0, 0.7};
  std::array<KesFlt, 2> clockRateGamma = {1.0, 1.0};  // shape and rate
  KesFlt clockRateExp = 1.0;
  KesFlt clockRateFix = 1.0;
  std::string popSizePr = "Lognormal";
  KesFlt popSizeFix = 10.0;
  std::array<KesFlt, 2> popSizeUni = {1.0, 1000.0};
  // Mean and standard deviation of the logarithm.
  std::array<KesFlt, 2> popSizeLognormal = {4.6, 2.3};
  std::array<KesFlt, 2> popSizeGamma = {100.0, 1000.0};  // shape and rate
  // Mean and standard deviation, truncated at 0.
  std::array<KesFlt, 2> popSizeNormal = {100.0, 30.0};
  std::string popVarPr = "Equal";  // "Variable": each branch of a species tree has its own size
  std::string growthPr = "Fixed";
  KesFlt growthFix = 0.0;
  std::array<KesFlt, 2> growthUni = {0.0, 100.0};
  KesFlt growthExp = 1.0;
  std::array<KesFlt, 2> growthNorm = {0.0, 1.0};  // mean and standard deviation
  std::string cppRatePr = "Exponential";
  KesFlt cppRateFix = 1.0;
  KesFlt cppRateExp = 0.1;
  std::string cppMultDevPr = "Fixed";
  KesFlt cppMultDevFix = 0.4;  // standard deviation of the logarithm of the rate multipliers
  std::string tk02varPr = "Exponential";
  KesFlt tk02varFix = 0.1;
  std::array<KesFlt, 2> tk02varUni = {0.0, 0.5};
  KesFlt tk02varExp = 10.0;
  std::string igrvarPr = "Exponential";
  KesFlt igrvarFix = 0.1;
  std::array<KesFlt, 2> igrvarUni = {0.0, 0.5};
  KesFlt igrvarExp = 10.0;

  // What is written to the sample files (report).
  std::string tratioFormat = "Ratio";      // "Ratio" or "Dirichlet"
  std::string revmatFormat = "Dirichlet";  // "Ratio" or "Dirichlet"
  // "Scaled": mean rate 1 over all sites; "Ratio": relative to the first; "Dirichlet".
  std::string ratemultFormat = "Scaled";
  std::string treeFormat = "Brlens";  // "Topology" leaves the branch lengths out
  std::string reportAncStates = "No";
  std::string reportSiteOmegas = "No";
  std::string reportSiteRates = "No";
  std::string reportPosSel = "No";
};

inline const ModelParams defaultModel;

// One record for each division of the current partition.
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline std::vector<ModelParams> modelParams;

}  // namespace kestrel
