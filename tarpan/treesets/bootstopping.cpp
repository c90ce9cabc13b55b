/*
 * Decides whether a bootstrap has enough replicates by halving the set of trees at random, again
 * and again, and comparing the two halves. DrawHalvings gives the halves, CountHalves turns each
 * into counts per split, and the criterion compares these, either by correlation or by the
 * distance of two consensus trees. bootStop collects the trees and runs the chosen criterion at
 * fixed intervals; computeBootStopOnly feeds it from a file until it reports convergence. Halvings
 * are drawn before the threads start, and each item writes only its own result.
 */
#include "tarpan/treesets/bootstopping.hpp"

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <numeric>
#include <utility>
#include <vector>

#include "tarpan/base/console.hpp"
#include "tarpan/base/random.hpp"
#include "tarpan/trees/newick_reader.hpp"
#include "tarpan/trees/taxa_of_trees.hpp"
#include "tarpan/treesets/consensus.hpp"

namespace tarpan {
namespace {

constexpr int kEnoughBetter = 99;  // of them
constexpr int kTestInterval = 50;  // trees
constexpr double kPearsonThreshold = 0.99;

using Halving = std::vector<std::uint8_t>;  // for each tree: whether it's in the second half

// The same ones for every set of this size.
std::vector<Halving> DrawHalvings(int treeCount) {
  std::int64_t seed = 12345;
  std::vector<int> permutation(treeCount);
  std::iota(permutation.begin(), permutation.end(), 0);
  std::vector<Halving> halvings(kPermutations, Halving(treeCount));
  // Each shuffle goes on from the permutation that the last one left, so the halvings have to be
  // drawn in this order to come out the same.
  for (Halving& halving : halvings) {
    for (int k = 0; k < treeCount; ++k) {
      const int j = k + static_cast<int>((treeCount - k) * randum(seed));
      std::swap(permutation[k], permutation[j]);
    }
    // Half of the numbers from 0 to treeCount - 1 are odd, so the halves are equal: 25 and 25 of
    // 50 trees. With 5 trees the first half gets 3.
    std::ranges::transform(permutation, halving.begin(), [](int value) { return value % 2; });
  }
  return halvings;
}

// In how many trees of each half every split occurs.
template <class Number>
std::array<std::vector<Number>, 2> CountHalves(const TreeSet& trees, const Halving& halving) {
  std::array<std::vector<Number>, 2> counts;
  for (auto& half : counts) half.resize(trees.splits.entryCount());
  for (int i = 0; i < trees.Size(); ++i) {
    std::vector<Number>& half = counts[halving[i]];
    for (const int split : trees.trees[i]) ++half[split];
  }
  return counts;
}

struct ConsensusDistance {
  double distance = 0.0;
  double largest = 0.0;  // if no split were shared and all had the highest support
};

// The splits of a half's consensus keep their counts, the others count as absent. Returns the
// number of splits in it.
int KeepConsensus(const treeInstance& tr, const TreeSet& trees, std::vector<int>& counts) {
  // A half has half of the trees, so its majority is more than a quarter of all: of 50 trees, 50 /
  // 4 gives 12 and a split needs 13 of 25.
  const int quarter = trees.Size() / 4;
  if (tr.bootStopCriterion == MR_STOP) {
    for (int& count : counts) count = count > quarter ? count : 0;
    return static_cast<int>(counts.size() - std::ranges::count(counts, 0));
  }
  const std::vector<int> consensus =
      mre(trees.splits, counts, tr.mxtips, tr.bootStopCriterion == MRE_IGN_STOP);
  std::vector<int> kept(counts.size());
  for (const int split : consensus) kept[split] = counts[split];
  counts = std::move(kept);
  return static_cast<int>(consensus.size());
}

ConsensusDistance MeasureDistance(const treeInstance& tr, const TreeSet& trees,
                                  const Halving& halving) {
  std::array<std::vector<int>, 2> counts = CountHalves<int>(trees, halving);
  const int splits = KeepConsensus(tr, trees, counts[0]) + KeepConsensus(tr, trees, counts[1]);
  ConsensusDistance result;
  for (std::size_t i = 0; i < counts[0].size(); ++i) {
    // A split that both halves keep with 20 and 15 trees adds 5, one that only the first keeps
    // adds its full 20.
    result.distance += std::abs(counts[0][i] - counts[1][i]);
  }
  // For example, one split in each consensus of 50 trees gives 2 * 25 = 50.
  result.largest = splits * (trees.Size() * 0.5);
  return result;
}

BootstopTest TestReplicates(const treeInstance& tr, const TreeSet& trees) {
  assert(tr.bootStopCriterion >= FREQUENCY_STOP && tr.bootStopCriterion <= MRE_IGN_STOP);
  return tr.bootStopCriterion == FREQUENCY_STOP ? frequencyCriterion(tr.threads, trees)
                                                : wcCriterion(tr, trees);
}

}  // namespace

BootstopTest frequencyCriterion(JobRunner& threads, const TreeSet& trees) {
  const std::vector<Halving> halvings = DrawHalvings(trees.Size());
  std::vector<double> correlations(halvings.size());
  threads.RunItems(kPermutations, [&](int /*thread*/, int i) {
    const auto [first, second] = CountHalves<double>(trees, halvings[i]);
    correlations[i] = testFreq(first, second);
  });
  BootstopTest test;
  for (const double correlation : correlations) {
    test.average += correlation;
    test.countBetter += correlation >= kPearsonThreshold;
  }
  test.average /= kPermutations;
  // The average alone could hide halvings that disagree, and the count alone how far they do, so
  // both have to pass.
  test.hasConverged = test.countBetter >= kEnoughBetter && test.average >= kPearsonThreshold;
  return test;
}

BootstopTest wcCriterion(const treeInstance& tr, const TreeSet& trees) {
  const std::vector<Halving> halvings = DrawHalvings(trees.Size());
  std::vector<ConsensusDistance> distances(halvings.size());
  tr.threads.RunItems(kPermutations, [&](int /*thread*/, int i) {
    distances[i] = MeasureDistance(tr, trees, halvings[i]);
  });
  BootstopTest test;
  double distanceSum = 0.0;
  double thresholdSum = 0.0;
  for (const auto& [distance, largest] : distances) {
    const double threshold = largest * tr.bootStopThreshold;
    // With 50 trees, 2 splits and a threshold of 0.03, a distance up to 1.5 is close enough. Two
    // empty consensus trees give 0 >= 0 and count too.
    test.countBetter += threshold >= distance;
    // Without any split in both of them the trees are equal.
    if (largest > 0.0) test.average += distance / largest * 100.0;
    distanceSum += distance;
    thresholdSum += threshold;
  }
  test.average /= kPermutations;
  // This compares sums instead of the average of percentages, so a halving with more splits weighs
  // more.
  test.hasConverged = test.countBetter >= kEnoughBetter && thresholdSum >= distanceSum;
  return test;
}

std::optional<BootstopTest> bootStop(const treeInstance& tr, TreeSet& replicates) {
  // The tree has to be added first, so that the 50th call is the one that tests.
  replicates.Add(tr);
  if (replicates.Size() % kTestInterval != 0) return std::nullopt;
  return TestReplicates(tr, replicates);
}

double testFreq(std::span<const double> a, std::span<const double> b) {
  // This also takes care of empty input, where the means would divide by zero, and of equal
  // constants. Both spans need the same length, since the loop below goes by `a`.
  if (std::ranges::equal(a, b)) return 1.0;
  const auto count = static_cast<double>(a.size());
  const double meanA = std::accumulate(a.begin(), a.end(), 0.0) / count;
  const double meanB = std::accumulate(b.begin(), b.end(), 0.0) / count;
  double cross = 0.0;
  double squaresA = 0.0;
  double squaresB = 0.0;
  for (std::size_t i = 0; i < a.size(); ++i) {
    cross += (a[i] - meanA) * (b[i] - meanB);
    squaresA += (a[i] - meanA) * (a[i] - meanA);
    squaresB += (b[i] - meanB) * (b[i] - meanB);
  }
  if (squaresA == 0.0 || squaresB == 0.0) return 0.0;
  return cross / (std::sqrt(squaresA) * std::sqrt(squaresB));
}

void computeBootStopOnly(treeInstance& tr, const std::string& treeSetFileName,
                         const analysisDef& adef) {
  const File file = getNumberOfTrees(tr, treeSetFileName, adef);
  printBothOpen("\n\nFound %d trees in File %s\n\n", tr.treeCount, treeSetFileName.c_str());
  const bool isByFrequency = tr.bootStopCriterion == FREQUENCY_STOP;
  if (isByFrequency) {
    printBothOpen("# Trees \t Average Pearson Coefficient \t # Permutations: pearson >= %f\n",
                  kPearsonThreshold);
  } else {
    // The percent signs are arguments because a bare one in the text would start a conversion.
    printBothOpen("# Trees \t Avg WRF in %s \t # Perms: wrf <= %1.2f %s\n", "%",
                  100.0 * tr.bootStopThreshold, "%");
  }
  TreeSet trees;
  while (trees.Size() < tr.treeCount) {
    ReadTree(file.get(), tr, false, false);
    RequireAllTaxa(tr);
    const std::optional<BootstopTest> test = bootStop(tr, trees);
    if (!test) continue;
    printBothOpen(isByFrequency ? "%d \t\t\t %f \t\t\t\t %d\n" : "%d \t\t %1.2f \t\t\t %d\n",
                  trees.Size(), test->average, test->countBetter);
    if (test->hasConverged) {
      printBothOpen("Converged after %d replicates\n", trees.Size());
      return;
    }
  }
  // Files with fewer than 50 trees end up here without a single test.
  printBothOpen("Bootstopping test did not converge after %d trees\n", tr.treeCount);
}

}  // namespace tarpan
