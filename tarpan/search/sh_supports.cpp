/*
 * Improves a tree by interchanges of neighbours and gives each inner branch a support from
 * resampled alignments. The resampled pattern counts are drawn once and serve all branches and
 * rounds. Rounds of improvement and comparison alternate until no alternative around a branch is
 * clearly better, and the supports of that last comparison are kept. They are hung on the nodes
 * just for the time of writing.
 */
#include "tarpan/search/sh_supports.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <string>
#include <vector>

#include "tarpan/alignment/column_draws.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/search/nni.hpp"
#include "tarpan/start/model_fit.hpp"
#include "tarpan/start/starting_tree.hpp"
#include "tarpan/trees/newick_writer.hpp"

namespace tarpan {
namespace {

constexpr double kClearLead = 0.1;  // a smaller one may come from the fit of the branches

// By how much the best of three values beats the next one.
double LeadOf(const std::array<double, 3>& values) {
  // Sorted upwards, so {-3, -1, -7} becomes {-7, -3, -1} and the lead is 2.
  std::array<double, 3> sorted = values;
  std::ranges::sort(sorted);
  return sorted[2] - sorted[1];
}

// How often each pattern occurs in resampled alignments.
template <class Count>
class ResampledAlignments {
 public:
  explicit ResampledAlignments(const treeInstance& tr) : counts_(kReplicates) {
    // A constant seed, so that a run can be repeated with the same resampled alignments.
    std::int64_t seed = 12345;
    for (std::vector<Count>& replicate : counts_) {
      const std::vector<int> draws =
          DrawColumns(tr.cdta.patternWeight, tr.cdta.patternPartition, seed);
      replicate.assign(draws.begin(), draws.end());
    }
  }

  // In percent.
  int SHSupport(const treeInstance& tr, const BranchAlternatives& alternatives) const {
    const std::array<double, 3>& scores = alternatives.likelihoods;
    const double lead = scores[0] - std::max(scores[1], scores[2]);
    if (lead < kClearLead) return 0;
    // Bytes rather than `vector<bool>`, whose elements share words: threads write neighbouring
    // ones at the same time.
    std::vector<std::uint8_t> isLess(kReplicates);
    tr.threads.RunItems(kReplicates, [&](int /*thread*/, int i) {
      std::array<double, 3> centred{};
      for (std::size_t way = 0; way < 3; ++way) {
        centred[way] = Sum(counts_[i], alternatives.siteLikelihoods[way]) - scores[way];
      }
      isLess[i] = lead > LeadOf(centred);
    });
    const auto count = static_cast<double>(std::ranges::count(isLess, 1));
    // Rounded to whole percent: 947 of 1000 gives 95.
    return static_cast<int>(std::lround(count / kReplicates * 100.0));
  }

 private:
  static constexpr int kReplicates = 1000;

  static double Sum(const std::vector<Count>& counts, const std::vector<double>& logs) {
    double sum = 0.0;
    for (std::size_t i = 0; i < counts.size(); ++i) sum += counts[i] * logs[i];
    return sum;
  }
  std::vector<std::vector<Count>> counts_;
};

void ImproveTree(treeInstance& tr) {
  constexpr double kSmallestChange = 0.01;
  double before = 0.0;
  do {
    // Needs an up-to-date likelihood on entry, as the first round is measured against it.
    before = tr.likelihood;
    const int interchanges = encapsulateNNIs(tr);
    // The interchanges leave `likelihood` out of date, and both the message and the loop condition
    // read it.
    evaluateGeneric(tr, tr.start);
    printBothOpen("NNI interchanges %d Likelihood %f\n", interchanges, tr.likelihood);
  } while (std::abs(before - tr.likelihood) > kSmallestChange);
}

// Branches without length let the tree pass between equal topologies until one of them can be
// improved again. So the tree is only final when no alternative beats it.
template <class Count>
std::vector<branchInfo> ImproveAndSupport(treeInstance& tr) {
  const ResampledAlignments<Count> resampled(tr);
  std::vector<branchInfo> branches;
  bool isBest = false;
  while (!isBest) {
    ImproveTree(tr);
    isBest = true;
    // What an earlier round collected belongs to a tree that has changed since.
    branches.clear();
    CompareNNIs(tr, [&](nodeptr p, const BranchAlternatives& alternatives) {
      const std::array<double, 3>& scores = alternatives.likelihoods;
      // Once false, it stays false for the rest of this comparison, and the remaining branches are
      // passed over. With the present way at -1000, an alternative at -999.95 is tolerated and the
      // branch gets support 0, while one at -999.8 starts another round.
      isBest = isBest && std::max(scores[1], scores[2]) < scores[0] + kClearLead;
      if (!isBest) return;
      branches.push_back({nullptr, resampled.SHSupport(tr, alternatives), p, p->back});
    });
    evaluateGeneric(tr, tr.start);
  }
  return branches;
}

void WriteTrees(const treeInstance& tr) {
  const nodeptr p = tr.start->back;
  const std::string path = ResultPath("fastTree");
  WriteWhole(path, Tree2String(tr, p));
  printBothOpen("Tarpan NNI-optimized tree written to file: %s\n", path.c_str());
  const std::string supported = ResultPath("fastTreeSH_Support");
  WriteWhole(supported,
             Tree2String(
                 tr, p, {.withLengths = true, .perGene = ALL_BRANCH_SETS, .printSHSupport = true}));
  printBothOpen("Same tree with SH-like supports written to file: %s\n", supported.c_str());
}

}  // namespace

void shSupports(treeInstance& tr, const analysisDef& adef) {
  initModel(tr, adef);
  getStartingTree(tr, adef);
  FitModel(tr, adef, false, true, 10.0);
  printBothOpen("Time after model optimization: %f\n", gettime() - tr.masterTime);
  printBothOpen("Initial Likelihood %f\n\n", tr.likelihood);

  // Counts that need more than 16 bits are only possible with patterns of as many columns.
  const bool areSmall = std::ranges::max(tr.cdta.patternWeight) < 32'768;
  // Resampling can draw a pattern more often than it occurs, so the limit is only half of what 16
  // unsigned bits hold.
  std::vector<branchInfo> branches =
      areSmall ? ImproveAndSupport<std::uint16_t>(tr) : ImproveAndSupport<std::int32_t>(tr);
  printBothOpen("\nFinal Likelihood of NNI-optimized tree: %f\n\n", tr.likelihood);
  // The nodes point into the vector, which must not grow or move until these pointers are cleared
  // again below.
  for (branchInfo& branch : branches) branch.oP->bInf = branch.oQ->bInf = &branch;
  WriteTrees(tr);
  for (const branchInfo& branch : branches) branch.oP->bInf = branch.oQ->bInf = nullptr;
  printBothOpen("Total execution time: %f\n", gettime() - tr.masterTime);
}

}  // namespace tarpan
