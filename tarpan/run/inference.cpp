/*
 * Runs one search per requested run, keeps the resulting trees in a list and then ranks them again
 * under a gamma model fitted once. doInference drives this: RunSearches fills the list and names
 * the best search, FinalScores fits the model to that tree and scores the others with it, and
 * ImproveTree goes on from the winner. If stayUnderCat is set, no tree is stored and the run ends
 * after the searches. The steps share one tree object, so a topology has to be restored into it
 * before anything is computed for it.
 */
#include "tarpan/run/inference.hpp"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "tarpan/base/console.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/gap_choice.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/reports/closing_summary.hpp"
#include "tarpan/reports/model_report.hpp"
#include "tarpan/reports/result_files.hpp"
#include "tarpan/run/best_tree.hpp"
#include "tarpan/run/rate_models.hpp"
#include "tarpan/search/constraint_escape.hpp"
#include "tarpan/search/saved_trees.hpp"
#include "tarpan/search/spr_search.hpp"
#include "tarpan/search/thorough_search.hpp"
#include "tarpan/start/model_fit.hpp"
#include "tarpan/start/starting_tree.hpp"
#include "tarpan/trees/taxa_hash.hpp"

namespace tarpan {
namespace {

// Fills `trees` unless the run ends under CAT. Returns the number of the best search.
int RunSearches(treeInstance& tr, const analysisDef& adef, topologyList& trees) {
  int best = 0;
  double highest = unlikely;
  for (int run = 0; run < adef.numberOfRuns; ++run) {
    const double start = gettime();
    tr.currentRun = run;
    tr.checkpointNumber = 0;
    initModel(tr, adef);
    if (run == 0) printBaseFrequencies(tr);
    getStartingTree(tr, adef);
    if (run == 0) testGapped(tr);
    const int rearrangement = computeBIGRAPID(tr, adef);
    // On a tie the earlier run stays the best. If no likelihood exceeds `unlikely`, the answer is
    // run 0.
    if (tr.likelihood > highest) {
      highest = tr.likelihood;
      best = run;
    }
    if (!tr.stayUnderCat) saveTL(trees, tr, run);
    writeInfoFile(adef, tr, gettime() - start, rearrangement);
  }
  return best;
}

// Scores the results of all searches under the same gamma model.
class FinalScores {
 public:
  // wasCat_ is read here because Compare changes rateHetModel, after which the tree no longer
  // tells what the searches used.
  FinalScores(treeInstance& tr, const analysisDef& adef, topologyList& trees)
      : tr_(tr), adef_(adef), trees_(trees), wasCat_(tr.rateHetModel == CAT) {}

  // The model is fitted to the tree of this search. Returns the number of the best tree.
  int Compare(int first) {
    if (wasCat_) {
      catToGamma(tr_, adef_);
      initModel(tr_, adef_);
    }
    // With three runs and first = 2, the model is fitted to tree 2; trees 0 and 1 then only get
    // new branch lengths, so that one set of parameters scores all three.
    Restore(first);
    FitModel(tr_, adef_, wasCat_, wasCat_, adef_.likelihoodEpsilon);
    fittedTopology_ = HashOfTopology(tr_);
    Keep(first);
    int best = first;
    for (int run = 0; run < adef_.numberOfRuns; ++run) {
      if (run == first) continue;
      Restore(run);
      treeEvaluate(tr_, wasCat_ ? 2.0 : 1.0);
      Keep(run);
      // Keep must come before this, since it fills runLikelihoods[run]. On a tie the tree that the
      // model was fitted to wins.
      if (tr_.runLikelihoods[run] > tr_.runLikelihoods[best]) best = run;
    }
    return best;
  }

  // Of the tree that the model was fitted to.
  std::uint64_t FittedTopology() const { return fittedTopology_; }

 private:
  // Branch lengths under CAT have another scale.
  void Restore(int run) {
    // The vectors depend on the branch lengths, so they are computed after the reset.
    restoreTL(trees_, tr_, run);
    if (wasCat_) resetBranches(tr_);
    onlyInitrav(tr_, tr_.start);
  }

  // Replaces the stored tree by the one with lengths for the gamma model. ImproveTree can
  // therefore restore it without a reset.
  void Keep(int run) {
    SaveTopology(tr_, trees_[run]);
    tr_.runLikelihoods[run] = tr_.likelihood;
    tr_.currentRun = run;
    printResult(tr_, adef_, true);
    printBothOpen("Inference[%d] final GAMMA-based Likelihood: %f tree written to file %s", run,
                  tr_.likelihood, runFiles.resultFileName.c_str());
    if (adef_.numberOfRuns > 1) printBothOpen(".RUN.%d", run);
    printBothOpen("\n");
  }

  treeInstance& tr_;
  const analysisDef& adef_;
  topologyList& trees_;
  bool wasCat_;
  std::uint64_t fittedTopology_ = 0;
};

// Goes on from the best of the trees, which needn't be the one that the model was fitted to.
void ImproveTree(treeInstance& tr, const analysisDef& adef, const topologyList& trees, int run,
                 std::uint64_t fittedTopology) {
  restoreTL(trees, tr, run);
  onlyInitrav(tr, tr.start);
  printBothOpen(
      "\n\nStarting final GAMMA-based thorough Optimization on tree %d likelihood %f .... \n\n",
      run, tr.likelihood);
  if (isCat(adef)) EscapeConstraint(tr, adef);  // the search has tried that under another model
  sprState state;
  state.Thorough = true;
  treeOptimizeThorough(tr, state, 1, adef.finalRearrangement);
  evaluateGenericInitrav(tr, tr.start);
  // The fitted parameters belong to one topology. They are fitted again if another run has won, or
  // if the rearrangements above have changed the winner.
  if (HashOfTopology(tr) != fittedTopology) {
    FitModel(tr, adef, false, false, adef.likelihoodEpsilon);
  }
  printBothOpen("Final GAMMA-based Score of best tree %f\n\n", tr.likelihood);
}

// Counts from masterTime, not from the start of the inference: 5400 seconds are shown as 1.5 hours
// and 0.0625 days.
void ReportTime(const treeInstance& tr) {
  const double seconds = gettime() - tr.masterTime;
  printBothOpen("Overall execution time: %f secs or %f hours or %f days\n\n", seconds,
                seconds / 3600.0, seconds / 86400.0);
}

}  // namespace

void doInference(treeInstance& tr, const analysisDef& adef) {
  // Both the scores and the list are indexed by run number, so they need one entry per run before
  // the searches begin.
  tr.runLikelihoods.assign(adef.numberOfRuns, unlikely);
  topologyList trees(adef.numberOfRuns);
  const int best = RunSearches(tr, adef, trees);
  if (tr.stayUnderCat) {
    printBothOpen(
        "\n\nNOT conducting any final model optimizations on all %d trees under CAT-based model "
        "....\n",
        adef.numberOfRuns);
    printBothOpen("\nREMEMBER that CAT-based likelihood scores are meaningless!\n\n");
  } else {
    printBothOpen(
        "\n\nConducting final model optimizations on all %d trees under GAMMA-based models "
        "....\n\n",
        adef.numberOfRuns);
    FinalScores scores(tr, adef, trees);
    const int highest = scores.Compare(best);
    ImproveTree(tr, adef, trees, highest, scores.FittedTopology());
    WriteBestTree(tr, adef);
  }
  printBothOpen("Program execution info written to %s\n", infoFile.infoFileName.c_str());
  if (!tr.stayUnderCat) ReportBestTree(tr, adef);
  ReportTime(tr);
}

}  // namespace tarpan
