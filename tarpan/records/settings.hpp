#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "tarpan/records/data_types.hpp"

namespace tarpan {

// What a run does (-f, -I and -J).
enum analysisMode {
  MODEL_OPTIMIZATION = 0,
  ML_SEARCH = 1,
  DRAW_SUPPORT = 3,
  SPLIT_PARTITIONS = 4,
  VERIFY_ALIGNMENT = 5,
  SITE_LIKELIHOODS = 6,
  PARSIMONY_ADDITION = 7,
  CLASSIFY_ML = 9,
  PAIRWISE_DISTANCES = 11,
  BOOTSTRAP_ALIGNMENTS = 12,
  ELW_TEST = 13,
  BOOTSTOP_ONLY = 14,
  TREE_SET_LIKELIHOODS = 17,
  COMPARE_BIPARTITIONS = 18,
  RF_DISTANCES = 20,
  MORPH_CALIBRATOR = 21,
  CONSENSUS_TREE = 22,
  MESH_SEARCH = 23,
  FAST_SEARCH = 24,
  PLACEMENT_BIAS = 27,
  SH_SUPPORTS = 28,
  CLASSIFY_MP = 29,
  ANCESTRAL_STATES = 30,
};

// What the command line asked for, and what the alignment adds to it. Constant from then on. The
// initialisers are the defaults.
struct analysisDef {
  int rateCategoryCount = 25;  // CAT categories (-c)
  int modelCode = 1;           // -m: a row of kModelKinds, counted from 1

  // How many nodes away from its place a search moves a subtree.
  int bestRearrangement = 10;      // out of a dead end; else each search finds out its own
  int firstRearrangement = 5;      // what it tries for that: this, and so much more each time
  int farthestRearrangement = 25;  // up to here
  int maxRearrangement = 21;       // in thorough sweeps
  int rearrangementStep = 5;       // and how much farther each of them goes
  int finalRearrangement = 10;     // in the last sweep, with the final model
  int initialRearrangement = 10;   // -i
  bool initialRearrangementGiven = false;
  analysisMode mode = ML_SEARCH;
  std::int64_t boot = 0;                   // seed of standard bootstraps (-b)
  std::int64_t rapidBootstrapSeed = 0;     // -x
  std::int64_t parsimonySeed = 0;          // -p
  bool bootstrapBranchLengths = false;     // -k
  bool restart = false;                    // a tree file was given (-t, -r, -g)
  bool useColumnWeights = false;           // -a
  bool useMultipleModel = false;           // -q, or pairs of columns (-S)
  bool binaryConstraint = false;           // -r
  bool groupingConstraint = false;         // -g
  bool randomStartingTree = false;         // -d
  bool estimateInvariant = false;          // the model name has an I
  bool empiricalProteinFreqs = false;      // the protein model name ends in F
  int proteinModel = 2;                    // index into protModels: JTT
  bool writeIntermediateTrees = false;     // -j
  bool parsimonyTreeOnly = false;          // -y
  int numberOfRuns = 1;                    // -#, -N
  bool perGeneBranchLengths = false;       // -M
  bool likelihoodTest = false;             // -f h
  bool outgroupGiven = false;              // -o; no run reads it
  bool fixedStartTreeRuns = false;         // -f t
  bool searchAfterRapidBootstrap = false;  // -f a
  bool writeBootstrapAlignments = false;   // -f j
  bool bootStopping = false;
  bool excludeColumns = false;         // -E
  bool userProteinFile = false;        // -P
  bool elwTest = false;                // -f w
  bool pairwiseDistances = false;      // -f x
  bool compressPatterns = true;        // merge equal columns
  bool useSecondaryStructure = false;  // -S
  double likelihoodEpsilon = 0.1;      // -e, in log units
  double undeterminedFraction = 0.0;   // share of undetermined characters in the alignment
  bool treeTaxaOnly = false;           // the taxa come from a tree file, there is no alignment
  bool thoroughLazySpr = false;        // -f I, not -f i
  bool veryFastSearch = false;         // -f E, not -f F
  bool useBinaryModelFile = false;     // -R
  bool leaveDropMode = false;          // -J MR_DROP, STRICT_DROP
  int slidingWindowSize = 100;         // -W, in columns
  int NumberOfThreads = 0;             // -T
};

// Multi-state models (-K).
inline constexpr int ORDERED_MULTI_STATE = 0, MK_MULTI_STATE = 1, GTR_MULTI_STATE = 2;

// What the command line says about the computation itself.
struct treeOptions {
  bool useFastScaling = true;  // count scaling events for a node, not for each of its sites
  bool useGappedImplementation = false;
  bool multiGene = false;                 // -C
  bool saveMemory = false;                // -U
  bool estimatePerSiteAA = false;         // -X
  int multiStateModel = GTR_MULTI_STATE;  // -K
  int secondaryModel = 11;                // -A: index into secondaryModelList, S16
  int bootStopCriterion = -1;
  double bootStopThreshold = 0.03;
  int consensusType = 0;
  bool useSearchCutoff = true;
  bool searchConvergenceCriterion = false;  // -D
  bool stayUnderCat = false;                // -F
  bool useEpaHeuristics = false;            // -G
  double epaHeuristicThreshold = -1.0;
  std::vector<std::string> outgroupNames;
};

struct ModelKind {
  std::string_view name;  // what the names of its models (-m) begin with
  int dataType;
  bool isCat;  // one rate for each site instead of gamma distributed ones
};
inline constexpr auto kModelKinds = std::to_array<ModelKind>({
    {"GTRCAT", DNA_DATA, true},
    {"GTRGAMMA", DNA_DATA, false},
    {"BINCAT", BINARY_DATA, true},
    {"BINGAMMA", BINARY_DATA, false},
    {"PROTCAT", AA_DATA, true},
    {"PROTGAMMA", AA_DATA, false},
    {"MULTICAT", GENERIC_32, true},
    {"MULTIGAMMA", GENERIC_32, false},
    {"CODONCAT", GENERIC_64, true},
    {"CODONGAMMA", GENERIC_64, false},
});
const ModelKind& KindOfModel(const analysisDef& adef);
bool isCat(const analysisDef& adef);
bool isGamma(const analysisDef& adef);

// Ends the run with a message when it has no seed for trees that are built at random (-p).
void checkSeed(const analysisDef& adef);

}  // namespace tarpan
