#pragma once

#include <array>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

enum NucModel { NUCMODEL_4BY4 = 0, NUCMODEL_DOUBLET = 1, NUCMODEL_CODON = 2, NUCMODEL_AA = 3 };
inline constexpr int kNstMixed = -1;

// A character of a standard division, as its kernels see it.
struct StdCharacter {
  int ordering = 0;   // an Ordering
  int stateSize = 0;  // number of states, 2 to 10
  int tiIndex = 0;    // offset of its matrices in a block of transition probabilities
  int bsIndex = 0;    // offset of its frequencies in the parameter's row of standard frequencies
};

// Values that keep the eigen system of n states: the eigenvalues, the vectors and their inverse.
constexpr int CijkSize(int n) { return n * (2 * n + 1); }

// What the program derives from the settings and the data of one division. The analysis set-up
// makes all of it anew.
struct ModelInfo {
  int division = 0;  // its place among modelSettings

  // The model.
  int dataType = 0;  // a DataTypeCode; PROTEIN for nucleotides that are translated
  int nucModelId = NUCMODEL_4BY4;
  int nst = 1;            // 1, 2, 6 or kNstMixed
  int aaModelId = -1;     // an AaModel, -1 when the model is sampled
  bool parsModelId = NO;  // scored by parsimony
  int numGammaCats = 1;
  int numBetaCats = 1;     // frequencies of binary standard characters
  int numOmegaCats = 1;    // codon models
  int numTiCats = 1;       // transition matrices for each branch
  int numStates = 0;       // observable
  int numModelStates = 0;  // of the process; the covarion model doubles them
  bool useGibbs = NO;      // always: lset refuses it
  int gibbsFreq = 0;

  // The data. Dummy patterns of the coding come first among the patterns.
  // Included characters: the weight in rate multipliers. Twice as many for doublets, three times
  // for codons.
  int numDivChars = 0;
  int numCompChars = 0;  // site patterns, dummies included
  int numDummyChars = 0;
  int colsPerChar = 1;
  int firstCompCol = 0;
  int endCompCol = 0;
  int firstCompChar = 0;
  int endCompChar = 0;

  // Standard characters: one entry for each pattern.
  std::vector<StdCharacter> stdCharacters;
  // Kinds of matrices in use: unordered of 2 to 10 states, ordered of 3 to 6, irreversible of 2
  // to 6.
  std::array<bool, 18> tiNeeded{};

  int numCijkParts = 0;   // eigen systems
  int cijkSpaceSize = 0;  // values of all of them: CijkSize(n) for each

  // The parameters that the division uses, null for those that it doesn't have.
  Param* tRatio = nullptr;
  Param* revMat = nullptr;
  Param* omega = nullptr;
  Param* stateFreq = nullptr;
  Param* shape = nullptr;
  Param* pInvar = nullptr;
  Param* correlation = nullptr;
  Param* switchRates = nullptr;
  Param* rateMult = nullptr;
  Param* geneTreeRateParam = nullptr;
  Param* speciationRates = nullptr;
  Param* extinctionRates = nullptr;
  Param* popSize = nullptr;
  Param* growthRateParam = nullptr;
  Param* topology = nullptr;
  Param* brlensParam = nullptr;  // the topology itself under parsimony
  Param* speciesTreeParam = nullptr;
  Param* aaModelParam = nullptr;
  Param* cppMultDevParam = nullptr;
  Param* cppRateParam = nullptr;
  Param* cppEventsParam = nullptr;
  Param* tk02VarParam = nullptr;
  Param* tk02BranchRatesParam = nullptr;
  Param* igrVarParam = nullptr;
  Param* igrBranchRatesParam = nullptr;
  Param* clockRateParam = nullptr;

  // What is sampled beside the parameters.
  bool printAncStates = NO;
  bool printSiteRates = NO;
  bool printPosSel = NO;
  bool printSiteOmegas = NO;

  bool parsMoveInUse = NO;  // a proposal in use needs the division's parsimony sets

  // What the next evaluation recomputes, beside the flags of the tree's nodes.
  bool touched = YES;      // the division at all
  bool allTouched = YES;   // every node and branch
  bool cijkTouched = YES;  // the eigen systems
};
// One record for each division of the current partition.
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline std::vector<ModelInfo> modelSettings;

// The parameter of a type in a division's record: a place to read or to set.
Param*& ParamOfType(ModelInfo& info, int paramType);

// The analysis as a whole.
struct Analysis {
  // The set-up went through and fits the data. Otherwise nothing derived may be read: commands that
  // read it call EnsureAnalysis first.
  bool setUpAnalysisSuccess = NO;
  int numTopologies = 0;      // species trees included
  bool chainHasAdgamma = NO;  // some division has autocorrelated gamma rates
  bool inferAncStates = NO;   // some division samples them
  bool inferSiteRates = NO;
  bool inferSiteOmegas = NO;
  bool inferPosSel = NO;

  // What commands have put into it, which a new set-up throws away.
  bool hasStartValues = NO;       // startvals
  bool hasProposalSettings = NO;  // propset
  bool hasRun = NO;               // the chains are where the last run left them

  bool isOlderThanSeed = NO;  // the start state was drawn before the user set the present seed
};
inline Analysis analysis;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// Which parameter each division uses, one row for each ParamType.
template <class T>
using ByParamType = std::array<std::vector<T>, kParamTypes>;

struct Links {
  int linkNum = 0;             // last link number handed out
  ByParamType<int> linkTable;  // [type][division]: equal numbers may share a parameter
  // [type][division] number of the parameter, from 1 over all types; -1 where the type doesn't
  // apply.
  ByParamType<int> activeParams;
};
inline Links links;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

}  // namespace kestrel
