/*
 * Compares the trees of a file in two ways. computeELW scores each tree on the same replicates and
 * turns these scores into weights, while computeLHTest compares each tree, column by column, with
 * the one that is in `tr` at the start. In both, the model is fitted once, to the first tree or to
 * the one in `tr`, and then stays fixed. The trees take turns in `tr`, so the scores of one are
 * copied out before the next is read.
 */
#include "tarpan/analyses/tree_tests.hpp"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <functional>
#include <numeric>
#include <vector>

#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/replicates.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/optimise/other_starts.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/start/tree_reader.hpp"
#include "tarpan/trees/taxa_of_trees.hpp"

namespace tarpan {
namespace {

// Replaces the tree in `tr` with the next one of the file. Only lengths are fitted, so the model
// must have been fitted before the first call.
void ReadAndFit(std::FILE* file, treeInstance& tr, const analysisDef& adef) {
  treeReadLen(file, tr, adef, true);
  FitLengthsOnly(tr);
}

// The log likelihoods of the present tree for the replicates, which are the same for every tree.
std::vector<double> ScoreReplicates(treeInstance& tr, const analysisDef& adef) {
  // Replicates take the place of the data in `tr`, so the full alignment is kept aside, both to
  // draw from and to put back.
  const compressedAlignment full = tr.cdta;
  // A local copy that starts from the same value for each tree: this is what gives all trees the
  // same replicates, without which their scores couldn't be compared.
  std::int64_t seed = adef.boot;
  // Those of all columns lead to the same peak from wherever the tree is written.
  const std::vector<double> lengths = tr.storage.z;
  std::vector<double> scores;
  for (int replicate = 0; replicate < adef.numberOfRuns; ++replicate) {
    computeNextReplicate(tr, full, seed, true);
    tr.storage.z = lengths;
    // Evaluated anew before the smoothing, since both the columns and the lengths have just
    // changed.
    evaluateGenericInitrav(tr, tr.start);
    treeEvaluate(tr, 2.0);
    scores.push_back(tr.likelihood);
  }
  // The next tree is fitted to the full alignment again, so it has to be back by then.
  reductionCleanup(tr, full);
  return scores;
}

// How much each tree counts: on average over the replicates, its share in their likelihood.
std::vector<double> ExpectedWeights(const std::vector<std::vector<double>>& scoresOfTrees) {
  std::vector<double> expected(scoresOfTrees.size());
  // Needs at least one tree, which computeELW makes sure of. Without replicates all weights stay
  // 0.
  const std::size_t replicates = scoresOfTrees.front().size();
  for (std::size_t replicate = 0; replicate < replicates; ++replicate) {
    double best = unlikely;
    for (const auto& scores : scoresOfTrees) best = std::max(best, scores[replicate]);
    std::vector<double> weights;
    // Log likelihoods are often so low that exp would give 0 for every tree. Measured from the
    // best they stay in range: -1000 and -1001 become 1 and 0.368, which are shares of 0.731 and
    // 0.269.
    for (const auto& scores : scoresOfTrees) weights.push_back(std::exp(scores[replicate] - best));
    const double sum = std::accumulate(weights.begin(), weights.end(), 0.0);
    for (std::size_t tree = 0; tree < weights.size(); ++tree) {
      expected[tree] += weights[tree] / sum / static_cast<double>(replicates);
    }
  }
  return expected;
}

void ReportWeights(const std::vector<double>& weights) {
  // Tree numbers are sorted in place of the weights, so that each keeps its number. Weights 0.2,
  // 0.5, 0.3 list trees 1, 2, 0 with running sums 0.5, 0.8, 1.0.
  std::vector<int> trees(weights.size());
  std::iota(trees.begin(), trees.end(), 0);
  std::ranges::stable_sort(trees, std::greater<>(), [&](int tree) { return weights[tree]; });
  printBothOpen("Tree\t Posterior Probability \t Cumulative posterior probability\n");
  double sum = 0.0;
  for (const int tree : trees) {
    sum += weights[tree];
    printBothOpen("%d\t\t %f \t\t %f\n", tree, weights[tree], sum);
  }
}

// By how much one tree is better than another, with the standard deviation from site to site.
struct Difference {
  double sum = 0.0, deviation = 0.0;
};
// Both vectors have one value per pattern, and the weight says how many columns share it. The
// variance of the sum is the number of columns times their sample variance: differences 1 and 3
// give sum 4, squares 10 and variance (10 - 16 / 2) * 2 / 1 = 4, so a deviation of 2. One column
// alone would divide by zero, which is why computeLHTest refuses it.
Difference CompareSites(const std::vector<int>& weights, const std::vector<double>& better,
                        const std::vector<double>& worse) {
  double sum = 0.0, squares = 0.0, count = 0.0;
  for (std::size_t i = 0; i < weights.size(); ++i) {
    const double difference = better[i] - worse[i];
    sum += weights[i] * difference;
    squares += weights[i] * difference * difference;
    count += weights[i];
  }
  // For equal trees, rounding can make it negative.
  const double variance = std::max(0.0, squares - sum * sum / count) * count / (count - 1.0);
  return {sum, std::sqrt(variance)};
}

}  // namespace

void computeELW(treeInstance& tr, const analysisDef& adef, const std::string& treeSetFileName) {
  const File file = getNumberOfTrees(tr, treeSetFileName, adef);
  // A single tree would get the whole weight in every replicate, whatever the data.
  if (tr.treeCount < 2) {
    printBothOpen(
        "Error, there is only one tree in file %s which you want to use to conduct an ELW test\n",
        treeSetFileName.c_str());
    errorExit(-1);
  }
  treeReadLen(file.get(), tr, adef, true);
  modOpt(tr, adef, true, true, adef.likelihoodEpsilon);
  printBothOpen("Model optimization, first Tree: %f\n", tr.likelihood);

  // The first tree was read only to fit the model. It is read again as tree 0, so that all trees
  // go through the same steps.
  std::rewind(file.get());
  std::vector<double> likelihoods;
  std::vector<std::vector<double>> scoresOfTrees;
  for (int i = 0; i < tr.treeCount; ++i) {
    ReadAndFit(file.get(), tr, adef);
    printBothOpen("Original tree %d likelihood %f\n", i, tr.likelihood);
    likelihoods.push_back(tr.likelihood);
    scoresOfTrees.push_back(ScoreReplicates(tr, adef));
  }
  const auto best = std::ranges::max_element(likelihoods);
  printBothOpen("Best-Scoring tree is tree %d with score %f\n",
                static_cast<int>(best - likelihoods.begin()), *best);
  ReportWeights(ExpectedWeights(scoresOfTrees));
  printBothOpen("\nTotal execution time: %f\n\n", gettime() - tr.masterTime);
}

void computeLHTest(treeInstance& tr, const analysisDef& adef, const std::string& treeSetFileName) {
  if (tr.fullSites < 2) Refuse("Error, this test compares columns and needs at least two\n");
  const File file = getNumberOfTrees(tr, treeSetFileName, adef);
  // Fits the tree that is already in `tr`, so this has to come before the loop replaces it.
  modOpt(tr, adef, true, true, adef.likelihoodEpsilon);
  printBothOpen("Model optimization, best Tree: %f\n", tr.likelihood);
  const double best = tr.likelihood;
  evaluateGenericVector(tr, tr.start);
  // A copy, because the evaluation of each tree overwrites `tr.perSiteLL`.
  const std::vector<double> bestSites = tr.perSiteLL;

  for (int i = 0; i < tr.treeCount; ++i) {
    ReadAndFit(file.get(), tr, adef);
    tr.start = tr.nodep[1];
    const double likelihood = tr.likelihood;
    if (likelihood > best) printBothOpen("Better tree found %d at %f\n", i, likelihood);
    evaluateGenericVector(tr, tr.start);
    const Difference difference = CompareSites(tr.cdta.patternWeight, bestSites, tr.perSiteLL);
    // One-sided: a tree that is better or equal has a sum of at most 0 and gets No. With sum 5 and
    // deviation 2.3 the limits are 4.51, 5.35 and 5.92, so it is worse at 5% only.
    const auto worse = [&](double quantile) {
      return difference.sum > quantile * difference.deviation ? "Yes" : " No";
    };
    printBothOpen(
        "Tree: %d Likelihood: %f D(LH): %f SD: %f Significantly Worse: %s (5%%), %s (2%%), %s "
        "(1%%)\n",
        i, likelihood, likelihood - best, difference.deviation, worse(1.95996), worse(2.326),
        worse(2.57583));
  }
}

}  // namespace tarpan
