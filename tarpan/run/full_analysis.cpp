/*
 * Runs rapid bootstraps and, if asked to, a search for the best tree that starts from their trees.
 * The search narrows a list of saved topologies in stages: fast searches on all of them, slow ones
 * on the ten best, a comparison under gamma and a thorough search from the winner. The main tree
 * instance is used as working space throughout and holds the best tree at the end. That tree is
 * written to a file, from which the support values are then drawn, so the order of the steps in
 * doAllInOne matters.
 */
#include "tarpan/run/full_analysis.hpp"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "tarpan/base/console.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/reports/model_report.hpp"
#include "tarpan/run/best_tree.hpp"
#include "tarpan/run/independent_searches.hpp"
#include "tarpan/run/rapid_bootstrap.hpp"
#include "tarpan/run/rate_models.hpp"
#include "tarpan/search/bootstrap_search.hpp"
#include "tarpan/search/constraint_escape.hpp"
#include "tarpan/search/thorough_search.hpp"
#include "tarpan/trees/taxa_hash.hpp"
#include "tarpan/treesets/supports.hpp"

namespace tarpan {
namespace {

void ReportConstraint(const analysisDef& adef) {
  // Without a constraint nothing is said. If both are set, the grouping constraint is the one
  // named.
  if (!adef.groupingConstraint && !adef.binaryConstraint) return;
  printBothOpen(
      "\n\nThe topologies of all Bootstrap and ML trees will adhere to the %s specified in %s\n",
      adef.groupingConstraint ? "constraint tree" : "bifurcating backbone constraint tree",
      runFiles.tree_file.c_str());
}

// The search for the best tree: many short searches, longer ones from the best of their trees, and
// the last improvements of the very best.
class SearchAfterBootstraps {
 public:
  // `trees` are the first ones.
  SearchAfterBootstraps(treeInstance& tr, const analysisDef& adef, topologyList trees)
      : tr_(tr), adef_(adef), trees_(std::move(trees)) {}

  void Run() {
    FastSearches();
    const double start = gettime();
    SlowSearches();
    // Needs the slow searches' trees, and gives the likelihoods by which ThoroughSearch picks its
    // start.
    CompareTrees();
    printBothOpen("Slow ML optimization finished\n\n");
    printBothOpen("Slow ML search Time: %f seconds\n", gettime() - start);
    ThoroughSearch();
  }

 private:
  // Brings the best tree so far back, without its lengths.
  void RestoreBest() {
    // The list must not be empty, as the result of max_element is dereferenced. Among equal
    // likelihoods the first tree wins.
    RecallTopology(*std::ranges::max_element(trees_, {}, &savedTopology::likelihood), tr_);
    resetBranches(tr_);
    // The likelihood saved with the tree belonged to its old lengths, so it is computed anew.
    evaluateGenericInitrav(tr_, tr_.start);
  }
  void FitModel(bool testGaps) { modOpt(tr_, adef_, true, testGaps, adef_.likelihoodEpsilon); }

  std::vector<int> FindEqualTrees();
  void SearchFromAll(double smoothing, bool resetsBranches,
                     void (*search)(treeInstance& tr, const analysisDef& adef));
  void FastSearches();
  void SlowSearches();
  void CompareTrees();
  void ThoroughSearch();

  treeInstance& tr_;
  const analysisDef& adef_;
  topologyList trees_;
};

// For each tree the first one with the same topology.
std::vector<int> SearchAfterBootstraps::FindEqualTrees() {
  // Goes from the hash of a topology to the index of the first tree that has it.
  std::unordered_map<std::uint64_t, int> first;
  std::vector<int> equal;
  for (const savedTopology& tree : trees_) {
    RecallTopology(tree, tr_);
    // emplace keeps an entry that is already there, so a repeated topology yields the earlier
    // index. Topologies A, B, A, C give 0, 1, 0, 3. The tree held by tr_ is overwritten on the
    // way.
    equal.push_back(
        first.emplace(HashOfTopology(tr_), static_cast<int>(equal.size())).first->second);
  }
  return equal;
}

// Replaces every tree by what the search makes of it. Equal trees, which good data often give, need
// one search only.
void SearchAfterBootstraps::SearchFromAll(double smoothing, bool resetsBranches,
                                          void (*search)(treeInstance& tr,
                                                         const analysisDef& adef)) {
  const std::vector<int> equal = FindEqualTrees();
  // Sorting and removing repeats leaves the indices of the first trees: 0, 1, 0, 3 becomes 0, 1,
  // 3, and three searches are run.
  std::vector<int> distinct = equal;
  std::ranges::sort(distinct);
  distinct.erase(std::unique(distinct.begin(), distinct.end()), distinct.end());
  RunIndependentSearches(tr_, static_cast<int>(distinct.size()), true,
                         [&](treeInstance& tr, int i) {
                           // Each search has an index of its own, so no two of them write to the
                           // same element of trees_.
                           savedTopology& saved = trees_[distinct[i]];
                           // The search may work on another instance than tr_, to which saved
                           // topologies refer. So the tree is translated on the way in and back on
                           // the way out.
                           savedTopology tree = TranslateTopology(saved, tr_, tr);
                           RecallTopology(tree, tr);
                           if (resetsBranches) resetBranches(tr);
                           evaluateGenericInitrav(tr, tr.start);
                           treeEvaluate(tr, smoothing);
                           // Without a search only the branch lengths are improved and the
                           // topology stays.
                           if (search != nullptr) search(tr, adef_);
                           SaveTopology(tr, tree);
                           saved = TranslateTopology(std::move(tree), tr, tr_);
                         });
  // Copies each result to the trees that equal it. equal[i] is never greater than i and always
  // names a tree that was searched, so nothing stale is copied. With 0, 1, 0, 3 only tree 2
  // changes.
  for (std::size_t i = 0; i < trees_.size(); ++i) trees_[i] = trees_[equal[i]];
}

void SearchAfterBootstraps::FastSearches() {
  const double start = gettime();
  // The model has to be fitted on some tree before the searches, and the first will do. The list
  // must not be empty.
  RecallTopology(trees_.front(), tr_);
  FitModel(false);
  SearchFromAll(1.0, true, optimizeRAPID);
  printBothOpen("Fast ML optimization finished\n\n");
  printBothOpen("Fast ML search Time: %f seconds\n\n", gettime() - start);
}

void SearchAfterBootstraps::SlowSearches() {
  constexpr std::size_t kMostSearches = 10;
  // The fast searches have found better trees, so the model is fitted again on the best one before
  // the slow searches use it.
  RestoreBest();
  FitModel(false);
  // Best first, so that the resize below drops the worst. Of 20 trees 10 remain, while 7 all stay.
  // Equal trees still count separately here.
  std::ranges::stable_sort(trees_, std::greater(), &savedTopology::likelihood);
  trees_.resize(std::min(trees_.size(), kMostSearches));
  // Keeps the lengths from the fast searches, unlike the other two stages.
  SearchFromAll(1.0, false, thoroughOptimization);
}

// Under a gamma model.
void SearchAfterBootstraps::CompareTrees() {
  // Likelihoods under CAT can't be compared between trees. The instance stays under gamma from
  // here on, so the thorough search uses it as well.
  if (tr_.rateHetModel == CAT) {
    RestoreBest();
    catToGamma(tr_, adef_);
    FitModel(true);
  }
  // Runs under either model, so that all lengths are fitted afresh with the same parameters and
  // the likelihoods can be compared.
  SearchFromAll(2.0, true, nullptr);
  for (std::size_t i = 0; i < trees_.size(); ++i) {
    printBothOpen("Slow ML Search %d Likelihood: %f\n", static_cast<int>(i), trees_[i].likelihood);
  }
}

void SearchAfterBootstraps::ThoroughSearch() {
  const double start = gettime();
  RestoreBest();
  // RestoreBest has reset the lengths, so they are smoothed before the search starts from them.
  treeEvaluate(tr_, 2.0);
  EscapeConstraint(tr_, adef_);
  sprState state;
  state.Thorough = true;
  treeOptimizeThorough(tr_, state, 1, adef_.finalRearrangement);
  // Brings the likelihood up to date after the rearrangements and before the last fit of the
  // model.
  evaluateGenericInitrav(tr_, tr_.start);
  FitModel(false);
  printBothOpen("Thorough ML search Time: %f seconds\n", gettime() - start);
  printBothOpen("\nFinal ML Optimization Likelihood: %f\n", tr_.likelihood);
  printBothOpen("\nModel Information:\n\n");
  printModelParams(tr_, adef_);
}

void FindBestTree(treeInstance& tr, const analysisDef& adef, topologyList trees) {
  const double start = gettime();
  printBothOpen("\nStarting ML Search ...\n\n");
  SearchAfterBootstraps(tr, adef, std::move(trees)).Run();
  // Run leaves the best tree with its fitted lengths in tr, and that is what is written here.
  WriteBestTree(tr, adef);
  const double seconds = gettime() - start;
  // Counted from the start of the program, so it includes reading the data as well as the
  // bootstraps.
  const double all = gettime() - tr.masterTime;
  printBothOpen("\nML search took %f secs or %f hours\n", seconds, seconds / 3600.0);
  printBothOpen("\nCombined Bootstrap and ML search took %f secs or %f hours\n", all, all / 3600.0);
}

void DrawSupports(treeInstance& tr, const analysisDef& adef) {
  printBothOpen("\nDrawing Bootstrap Support Values on best-scoring ML tree ...\n\n");
  // Reads the best tree back from its file, so WriteBestTree must have run before.
  calcBipartitions(tr, adef, ResultPath("bestTree"), runFiles.bootstrapFileName);
}

void ReportFiles(const treeInstance& tr, const analysisDef& adef, int replicates) {
  printBothOpen("Program execution info written to %s\n", infoFile.infoFileName.c_str());
  printBothOpen("All %d bootstrapped trees written to: %s\n\n", replicates,
                runFiles.bootstrapFileName.c_str());
  ReportBestTree(tr, adef);
  printBothOpen("Best-scoring ML tree with support values written to: %s\n\n",
                runFiles.bipartitionsFileName.c_str());
  printBothOpen("Best-scoring ML tree with support values as branch labels written to: %s\n\n",
                runFiles.bipartitionsFileNameBranchLabels.c_str());
  const double seconds = gettime() - tr.masterTime;
  printBothOpen("Overall execution time for full ML analysis: %f secs or %f hours or %f days\n\n",
                seconds, seconds / 3600.0, seconds / 86400.0);
}

}  // namespace

void doAllInOne(treeInstance& tr, const analysisDef& adef) {
  initModel(tr, adef);
  ReportConstraint(adef);
  RapidBootstrapTrees bootstraps = RunRapidBootstraps(tr, adef);
  const double seconds = gettime() - tr.masterTime;
  printBothOpen("Overall Time for %d Rapid Bootstraps %f seconds\n", bootstraps.replicates,
                seconds);
  // The time since the program started is divided, so start-up is shared out too: 120 seconds for
  // 100 replicates give 1.2.
  printBothOpen("Average Time per Rapid Bootstrap %f seconds\n", seconds / bootstraps.replicates);
  if (!adef.searchAfterRapidBootstrap) {
    printBothOpen("All %d bootstrapped trees written to: %s\n", bootstraps.replicates,
                  runFiles.bootstrapFileName.c_str());
    return;
  }
  // The trees are moved away here. Only the replicate count of `bootstraps` is used afterwards.
  FindBestTree(tr, adef, std::move(bootstraps.trees));
  DrawSupports(tr, adef);
  ReportFiles(tr, adef, bootstraps.replicates);
}

}  // namespace tarpan
