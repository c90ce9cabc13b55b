/*
 * Reports how a run went: a line after a search or replicate, and a summary of time, likelihood
 * and output files at the end. writeInfoFile is handed its time, while the two closing reports
 * measure theirs from tr.masterTime. finalizeInfoFile picks the summary by adef.mode, and for
 * searches SummariseTrees then picks between one run and several. The tree is only read here; the
 * file names come from the shared records runFiles and infoFile, which have to be filled in
 * before.
 */
#include "tarpan/reports/closing_summary.hpp"

#include <algorithm>
#include <cassert>
#include <numeric>
#include <string>

#include "common/format.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/records/fitted_rates.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/reports/model_report.hpp"

namespace tarpan {
namespace {

using common::Format;

// Either setting is enough: a nonzero rapid bootstrap seed counts even when boot is 0.
bool IsBootstrap(const analysisDef& adef) { return adef.boot != 0 || adef.rapidBootstrapSeed != 0; }

// Whatever is neither CAT nor GAMMA gets the last name, so a further kind of rate heterogeneity
// would need a case of its own.
const char* NameOfRates(int rateHetModel) {
  if (rateHetModel == CAT) return "CAT";
  return rateHetModel == GAMMA ? "GAMMA" : "GAMMA+P-Invar";
}

// alpha, invariant sites and DNA rates of all partitions, in one line.
std::string ListParameters(const treeInstance& tr, const analysisDef& adef) {
  std::string text;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const partitionInfo& partition = tr.partitionData[model];
    text += Format("alpha[%d]: %f ", model, partition.alpha);
    if (adef.estimateInvariant) {
      text += Format("invar[%d]: %f ", model, partition.invariantProportion);
    }
    // Partitions of other types add only their alpha and, if estimated, their invariant sites; the
    // label below names the six pairs of DNA bases.
    if (partition.dataType != DNA_DATA) continue;
    text += Format("rates[%d] ac ag at cg ct gt: ", model);
    // The values have to come in the order of the label, which is that of the pairs A, C, G, T row
    // by row.
    for (const double rate : RelativeRates(tr, partition)) text += Format("%f ", rate);
  }
  return text + "\n";
}

// How many parameters a model of DNA has, with and without the branch lengths.
std::string CountParameters(const treeInstance& tr, const analysisDef& adef) {
  const int invariant = adef.estimateInvariant ? 1 : 0;
  const int models = tr.NumberOfModels();
  // An unrooted binary tree of n tips has 2n - 3 branches, so 10 taxa give 17.
  const int branches = 2 * tr.mxtips - 3;
  // With joint lengths each partition has a speed of its own, relative to the first.
  const int speeds = tr.multiBranch ? 0 : models - 1;
  const int ofModels = models * (9 + invariant) + speeds;
  // Two partitions without invariant sites and 10 taxa: joint lengths give 2 * 9 + 1 = 19
  // parameters of the models and 19 + 17 = 36 with branches; separate lengths give 18 and 18 + 34
  // = 52.
  const int ofBranches = tr.multiBranch ? models * branches : branches;
  return Format(
      "Number of free parameters for AIC-TEST(BR-LEN): %d\n"
      "Number of free parameters for AIC-TEST(NO-BR-LEN): %d\n",
      ofModels + ofBranches, ofModels);
}

void SummariseEvaluation(const treeInstance& tr, const analysisDef& adef, double seconds) {
  std::string text = Format("\n\nOverall Time for Tree Evaluation %f\n", seconds);
  text += Format("Final GAMMA  likelihood: %f\n", tr.likelihood);
  // The counts hold for DNA models alone, so a single partition of another type leaves them out of
  // the report.
  const bool isAllDna = std::ranges::all_of(tr.partitionData, [](const partitionInfo& partition) {
    return partition.dataType == DNA_DATA;
  });
  if (isAllDna) text += CountParameters(tr, adef);
  printBothOpen("%s\n\n", text.c_str());
  printModelParams(tr, adef);
  printBothOpen("Final tree written to:                 %s\n", runFiles.resultFileName.c_str());
  printBothOpen("Execution Log File written to:         %s\n", runFiles.logFileName.c_str());
}

void SummariseSearch(const treeInstance& tr, const analysisDef& adef, double seconds) {
  printBothOpen("\n\nOverall Time for 1 Inference %f\n", seconds);
  printBothOpen("Likelihood   : %f\n\n\n", tr.likelihood);
  if (adef.writeIntermediateTrees) {
    printBothOpen("Checkpoints written to:                %s.*\n",
                  runFiles.checkpointFileName.c_str());
  }
  // Both branches ask for restart: a restarted run names no file with a starting tree.
  if (!adef.restart && adef.randomStartingTree) {
    printBothOpen("Random starting tree written to:       %s\n", runFiles.randomFileName.c_str());
  } else if (!adef.restart) {
    printBothOpen("Parsimony starting tree written to:    %s\n", runFiles.permFileName.c_str());
  }
  printBothOpen("Final tree written to:                 %s\n", runFiles.resultFileName.c_str());
  printBothOpen("Execution Log File written to:         %s\n", runFiles.logFileName.c_str());
  printBothOpen("Execution information file written to: %s\n", infoFile.infoFileName.c_str());
}

// Summarises several searches from the scores in tr.runLikelihoods, which must hold exactly one
// score for each run. The position of a score is the number of its run, counted from 0, and that
// is also the number in the file names.
void SummariseSearches(const treeInstance& tr, const analysisDef& adef, double seconds) {
  const std::vector<double>& scores = tr.runLikelihoods;
  const int runs = adef.numberOfRuns;
  assert(static_cast<int>(scores.size()) == runs);
  printBothOpen("\n\nOverall Time for %d Inferences %f\n", runs, seconds);
  printBothOpen("Average Time per Inference %f\n", seconds / runs);
  // The start value 0.0 makes the sum a double; an integer 0 would cut off the fraction at each
  // addition.
  printBothOpen("Average Likelihood   : %f\n\n",
                std::accumulate(scores.begin(), scores.end(), 0.0) / runs);
  // Scores are log likelihoods, so the largest is the best; among equal ones the earliest run
  // wins. There is a score to point to, as SummariseTrees comes here only with more than one run.
  const auto best = std::ranges::max_element(scores);
  printBothOpen("Best Likelihood in run number %d: likelihood %f\n\n",
                static_cast<int>(best - scores.begin()), *best);
  if (adef.writeIntermediateTrees) {
    printBothOpen("Checkpoints written to:                 %s.RUN.%d.* to %d.*\n",
                  runFiles.checkpointFileName.c_str(), 0, runs - 1);
  }
  // Names the first and last file of a series: 10 runs give RUN.0 to 9.
  const auto list = [&](const char* label, const std::string& path) {
    printBothOpen("%s%s.RUN.%d to %d\n", label, path.c_str(), 0, runs - 1);
  };
  if (!adef.restart && adef.randomStartingTree) {
    list("Random starting trees written to:       ", runFiles.randomFileName);
  } else if (!adef.restart) {
    list("Parsimony starting trees written to:    ", runFiles.permFileName);
  }
  list("Final trees written to:                 ", runFiles.resultFileName);
  list("Execution Log Files written to:         ", runFiles.logFileName);
  printBothOpen("Execution information file written to:  %s\n", infoFile.infoFileName.c_str());
}

void SummariseTrees(const treeInstance& tr, const analysisDef& adef, double seconds) {
  // The two summaries differ in file names too: a single run has plain ones, several runs have the
  // suffix .RUN. and a number.
  if (adef.numberOfRuns > 1) {
    SummariseSearches(tr, adef, seconds);
  } else {
    SummariseSearch(tr, adef, seconds);
  }
}

}  // namespace

void writeInfoFile(const analysisDef& adef, const treeInstance& tr, double seconds,
                   int rearrangement) {
  // These two modes get no line for each search; past this point only ML_SEARCH is expected.
  if (adef.mode == MODEL_OPTIMIZATION || adef.mode == MESH_SEARCH) return;
  assert(adef.mode == ML_SEARCH);
  // The setting is mentioned only if the user didn't give one; otherwise the text stays empty and
  // the line ends after the likelihood.
  const std::string setting = adef.initialRearrangementGiven
                                  ? ""
                                  : Format(", best rearrangement setting %d", rearrangement);
  if (IsBootstrap(adef)) {
    printBothOpen("Bootstrap[%d]: Time %f seconds, bootstrap likelihood %f%s\n", tr.currentRun,
                  seconds, tr.likelihood, setting.c_str());
    // Replicates stop here, so the model parameters are listed only after an inference.
    return;
  }
  printBothOpen("Inference[%d]: Time %f %s-based likelihood %f%s\n", tr.currentRun, seconds,
                NameOfRates(tr.rateHetModel), tr.likelihood, setting.c_str());
  WriteInfo(ListParameters(tr, adef));
}

// The time runs from tr.masterTime, so it includes whatever the run did before the first
// replicate. Dividing a double by `count` keeps the fraction: 90 seconds for 100 replicates are
// 0.9 each.
void SummariseBootstraps(const treeInstance& tr, int count) {
  const double seconds = gettime() - tr.masterTime;
  printBothOpen("\n\nOverall Time for %d Bootstraps %f\n", count, seconds);
  printBothOpen("\n\nAverage Time per Bootstrap %f\n", seconds / count);
  printBothOpen("All %d bootstrapped trees written to: %s\n", count,
                runFiles.bootstrapFileName.c_str());
}

// Prints the one closing report that fits the mode. The time is that of the whole run since
// tr.masterTime, even where the text speaks of a single step such as the stepwise addition.
void finalizeInfoFile(const treeInstance& tr, const analysisDef& adef) {
  const double seconds = gettime() - tr.masterTime;
  const char* const info = infoFile.infoFileName.c_str();
  switch (adef.mode) {
    case MODEL_OPTIMIZATION:
      SummariseEvaluation(tr, adef, seconds);
      break;
    case ML_SEARCH:
      SummariseTrees(tr, adef, seconds);
      break;
    case DRAW_SUPPORT:
      printBothOpen("\n\nTime for Computation of Bipartitions %f\n", seconds);
      printBothOpen("Tree with bipartitions written to file:  %s\n",
                    runFiles.bipartitionsFileName.c_str());
      printBothOpen("Tree with bipartitions as branch labels written to file:  %s\n",
                    runFiles.bipartitionsFileNameBranchLabels.c_str());
      printBothOpen("Execution information file written to :  %s\n", info);
      break;
    case SITE_LIKELIHOODS:
      printBothOpen("\n\nTime for Optimization of per-site log likelihoods %f\n", seconds);
      printBothOpen("Per-site Log Likelihoods written to File %s in Tree-Puzzle format\n",
                    runFiles.perSiteLLsFileName.c_str());
      printBothOpen("Execution information file written to :  %s\n", info);
      break;
    case PARSIMONY_ADDITION:
      printBothOpen("\n\nTime for MP stepwise addition %f\n", seconds);
      printBothOpen("Execution information file written to :  %s\n", info);
      printBothOpen("Complete parsimony tree written to:      %s\n", runFiles.permFileName.c_str());
      break;
    // Nothing to add for this mode, but it needs its case, or it would run into the assertion
    // below.
    case MESH_SEARCH:
      break;
    case ANCESTRAL_STATES:
      printBothOpen("\n\nTime for marginal ancestral state computation: %f\n\n", seconds);
      break;
    default:
      assert(false);  // the other analyses have reports of their own
  }
}

}  // namespace tarpan
