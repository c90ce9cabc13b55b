#pragma once

#include <array>
#include <cstddef>
#include <string>
#include <vector>

#include "common/aligned_vector.hpp"
#include "tarpan/records/data_types.hpp"

namespace tarpan {

// Protein models: indices into protModels.
inline constexpr int DAYHOFF = 0, DCMUT = 1, JTT = 2, MTREV = 3, WAG = 4, RTREV = 5, CPREV = 6,
                     VT = 7, BLOSUM62 = 8, MTMAM = 9, LG = 10, MTART = 11, MTZOA = 12, PMB = 13,
                     HIVB = 14, HIVW = 15, JTTDCMUT = 16, FLU = 17, PROT_FILE = 18,
                     GTR_UNLINKED = 19, GTR = 20, NUM_PROT_MODELS = 21;
inline constexpr std::array<const char*, NUM_PROT_MODELS> protModels = {
    "DAYHOFF", "DCMUT",    "JTT",      "MTREV", "WAG",       "RTREV",        "CPREV",
    "VT",      "BLOSUM62", "MTMAM",    "LG",    "MTART",     "MTZOA",        "PMB",
    "HIVB",    "HIVW",     "JTTDCMUT", "FLU",   "PROT_FILE", "GTR_UNLINKED", "GTR"};
inline constexpr int kFixedProteinModels = PROT_FILE;  // those with a published table

inline constexpr int kGammaCategories = 4;

// A reversible model of one partition or one protein table, ready for the kernels.
struct EigenModel {
  std::vector<double> substitutionRates;  // of the pairs (i, j), i < j, row by row
  std::vector<double> frequencies;
  // The order in which the eigenvectors and all sums take the states. It doesn't depend on their
  // names, so likelihoods don't either, to the last digit. Until something sets it, they come as
  // they are numbered.
  std::vector<std::size_t> stateOrder;
  std::vector<double> eigenValues;             // states - 1, positive; the zero isn't stored
  common::AlignedVector<double> eigenVectors;  // states x states
  std::vector<double> inverseEigenVectors;     // states x (states - 1)
  common::AlignedVector<double> tipVectors;    // a row of `states` values for each code
};

// A partition and its model. All threads read it; its sites lie in the threads' SiteShare.
struct partitionInfo : EigenModel {
  std::string partitionName = "No Name Provided";
  int dataType = DNA_DATA;
  int states = -1;           // -1 until the data are compressed
  int maxTipStates = -1;     // the undetermined code + 1
  int lower = 0, upper = 0;  // its patterns: [lower, upper)
  int Width() const { return upper - lower; }
  int taxaWithData = 0;

  int protModels = JTT;
  bool usePredefinedProtFreqs = true;  // the protein model's own frequencies
  std::string proteinMatrixFile;
  std::vector<double> userProteinMatrix;  // 400 rates, 20 frequencies

  std::vector<int> symmetryClasses;  // for each rate; equal classes are one parameter, -1 is rate 0
  std::vector<int> frequencyClasses;  // for each state
  bool nonGtrModel = false;           // the two above are in force
  // The places of the exchangeabilities that can be fitted, of tied ones only one, in an order that
  // follows from that of the states.
  std::vector<std::size_t> freeRates;

  double alpha = 1.0;  // shape of the gamma distribution
  std::array<double, kGammaCategories> gammaRates{};
  double invariantProportion = 0.0;
  int numberOfCategories = 1;        // of CAT
  std::vector<double> perSiteRates;  // of each CAT category
};

}  // namespace tarpan
