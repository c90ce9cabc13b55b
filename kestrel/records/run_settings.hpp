#pragma once

#include <array>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

inline constexpr int kMostRuns = 120;
inline constexpr int kMostChains = 256;

enum DiagnStat { AVGSTDDEV = 0, MAXSTDDEV = 1 };

// The mcmc and ss commands. Frequencies are in generations. The burn-in serves the summaries too.
struct ChainParams {
  int numGen = 1'000'000;
  int sampleFreq = 500;
  int printFreq = 500;
  int swapFreq = 1;
  int numRuns = 2;
  int numChains = 4;           // in each run, the first one cold
  bool isSS = NO;              // a stepping-stone run is under way
  bool startFromPriorSS = NO;  // its first step samples the prior
  int numStepsSS = 50;
  int burninSS = -1;                // in samples; a negative value counts steps
  bool stepRelativeBurninSS = YES;  // relBurnin as set: it counts for the start of each step
  KesFlt alphaSS = 0.4;             // the powers are quantiles of Beta(alphaSS, 1)
  KesFlt chainTemp = 0.1;
  bool userDefinedTemps = NO;
  std::vector<KesFlt> userTemps;           // by position in the run
  std::string chainFileName = "temp.out";  // what the names of all output files start with
  int burnin = 0;                          // samples, when relBurnin is NO
  int numStartPerts = 0;                   // random changes to each start tree
  std::string startTree = "Current";       // "Current", "Random", "Parsimony" or "NJ"
  std::string startParams = "Current";     // "Current" or "Reset"
  bool saveBrlens = YES;                   // always
  // Percentage of characters whose weight goes down, percentage whose weight goes up, the step.
  std::array<KesFlt, 3> weightScheme = {0.0, 0.0, 1.0};
  bool swapAdjacentOnly = NO;  // accepted, without effect
  bool redirect = NO;          // accepted, without effect
  bool allChains = NO;         // statistics for heated chains too
  int numSwaps = 1;            // tries for each run
  bool mcmcDiagn = YES;
  int diagnFreq = 5000;
  int diagnStat = AVGSTDDEV;
  bool relBurnin = YES;
  KesFlt burninFrac = 0.25;
  bool allComps = NO;  // diagnostics for every pair of runs
  KesFlt minPartFreq = 0.1;
  KesFlt stopVal = 0.05;
  bool stopRule = NO;
  bool saveTrees = NO;  // keep sampled trees in memory for the diagnostics
  int printMax = 8;     // chains shown on the screen
  bool printAll = YES;
  bool checkPoint = YES;
  int checkFreq = 100'000;
  bool runWithData = YES;  // else the prior is sampled
  bool orderTaxa = NO;
  bool append = NO;
  // While the commands of a checkpoint are carried out: those for chains that the run no longer has
  // do nothing.
  bool isResuming = NO;
  bool autotune = YES;
  int tuneFreq = 100;         // tries of a proposal by a chain
  bool fileNameChanged = NO;  // the output names of the summaries have to follow

  bool operator==(const ChainParams&) const = default;
};
inline ChainParams chainParams;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

struct SumpParams {
  std::string fileName = "temp.p";
  std::string outputName;
  int numRuns = 2;
  bool allRuns = NO;
  bool hpd = YES;
  KesFlt minProb = 0.05;
};
inline SumpParams sumpParams;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// Its files are those of sump.
struct SumssParams {
  int numRuns = 2;
  bool allRuns = YES;
  int stepToPlot = 0;  // 0 is the burn-in
  bool askMore = YES;
  int smoothing = 0;         // half-width of the moving average
  KesFlt discardFrac = 0.8;  // of a step, left out of its plot
};
inline SumssParams sumssParams;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

struct PlotParams {
  std::string fileName = "temp.p";
  std::string parameter = "lnL";
  std::string match = "Perfect";  // or "Consistentwith" or "All"
};
inline PlotParams plotParams;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

struct SumtParams {
  std::string sumtFileName = "temp.t";
  std::string sumtOutfile = "temp.t.stat";
  std::string sumtConType = "Halfcompat";  // or "Allcompat"
  bool calcTreeprobs = YES;
  bool showSumtTrees = NO;
  bool printBrLens = NO;
  KesFlt brlensFreqDisplay = 0.5;
  int numRuns = 2;
  int numTrees = 1;  // tree parameters, one file for each
  bool orderTaxa = YES;
  KesFlt minPartFreq = 0.1;
  bool table = YES;
  bool summary = YES;
  bool showConsensus = YES;
  bool figtreeFormat = YES;  // Conformat: else Simple
  bool HPD = YES;
};
inline SumtParams sumtParams;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

struct ComptreeParams {
  std::string filename1 = "temp.t";
  std::string filename2 = "temp.t";
  std::string outputName = "temp.comp";
  KesFlt minPartFreq = 0.0;
};
inline ComptreeParams comptreeParams;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// The set command's wishes for the BEAGLE library.
enum BeagleFlag : long {
  kBeagleSingle = 1L << 0,
  kBeagleDouble = 1L << 1,
  kBeagleSse = 1L << 11,
  kBeagleOpenMp = 1L << 13,
  kBeagleCpu = 1L << 15,
  kBeagleGpu = 1L << 16,
};
enum BeagleScaling { BEAGLE_SCALE_ALWAYS = 0, BEAGLE_SCALE_DYNAMIC = 1 };
struct BeagleSettings {
  bool tryToUseBEAGLE = NO;
  long beagleFlags = kBeagleCpu;
  std::vector<int> beagleResource;  // numbers of the resources to use; empty for the processor
  int beagleScalingScheme = BEAGLE_SCALE_ALWAYS;
  int beagleScalingFrequency = 1000;  // evaluations
  int beagleInstanceCount = 0;        // instances made so far
};
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline BeagleSettings beagleSettings;

}  // namespace kestrel
