/*
 * Compares how often the runs of an analysis have sampled each split of their trees. A tree line
 * is parsed into a working tree, handed to the samples of its run and counted in a split table
 * that all runs of a topology share. Burn-in goes the opposite way: old trees are brought back
 * into the working tree and their splits are uncounted. Comparing stores the deviations, and the
 * queries and the printed tables then read that stored result, so Deviations() has to come first.
 */
#include "kestrel/mcmc/topology_diagnostics.hpp"

#include <algorithm>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/mcmc/sampled_topologies.hpp"
#include "kestrel/mcmc/split_deviations.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/samples/split_table.hpp"
#include "kestrel/samples/tree_lines.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

// Calls function(split, node) for every split of the tree that not all trees have. The root of an
// unrooted tree doesn't matter.
template <class Function>
Status ForEachSplit(const BinaryTree& tree, Function function) {
  const TreeSplits splits(tree);
  // An unrooted split can be named by either of its sides. Taking the one without tip 0 gives the
  // same key in every tree, however it was drawn; a rooted tree has no such choice.
  const int outerTip = tree.isRooted ? -1 : 0;
  // Leaves out the last interior node of the down pass, whose split says nothing about the tree.
  // An unrooted tree of five taxa has three interior nodes and so yields two splits.
  for (int i = 0; i + 1 < tree.nIntNodes; ++i) {
    const TreeNode& node = *tree.intDownPass[i];
    if (function(splits.SideWithout(outerTip, node), node) != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

// The file that holds the trees of a topology: its own, or that of its first branch lengths.
int FileOf(const Param& topology, const std::vector<const Param*>& printedTrees) {
  auto found = std::ranges::find(printedTrees, &topology);
  if (topology.paramType == PARAM_TOPOLOGY) {
    for (const Param* param : topology.subParams) {
      if (found == printedTrees.end()) found = std::ranges::find(printedTrees, param);
    }
  }
  return static_cast<int>(found - printedTrees.begin());
}

// The samples of one topology, over all runs.
class TopologySamples {
 public:
  // Sets up one store of samples for each run, tied to the tree file of that run. The split table
  // and the working tree are shared by the runs.
  explicit TopologySamples(const Param& topology)
      : table_(chainParams.numRuns), tree_(AllocateTree(localTaxa.numLocalTaxa)) {
    const std::vector<const Param*> printedTrees = PrintedTrees();
    const int file = FileOf(topology, printedTrees);
    const int numTrees = static_cast<int>(printedTrees.size());
    printedTree_ = printedTrees[file];
    for (int run = 0; run < chainParams.numRuns; ++run) {
      runs_.emplace_back(
          TreeFileName(chainParams.chainFileName, file, numTrees, run, chainParams.numRuns));
    }
  }

  const Param* PrintedTree() const { return printedTree_; }
  // Asks the last run, so a sample counts once that run has its tree. This relies on the runs
  // being added in order.
  int NumSamples() const { return runs_.back().NumSamples(); }
  const SplitDeviations& Deviations() const { return deviations_; }

  // The order matters: both the store and the counters read tree_, which the line has to fill
  // first.
  Status Add(int run, const std::string& line) {
    if (ReadTreeLine(line, *tree_) != NO_ERROR) return ERROR;
    runs_[run].Add(*tree_);
    return AddTreeToPartitionCounters(run);
  }

  Status AddEarlier() {
    for (int run = 0; run < chainParams.numRuns; ++run) {
      // Takes no argument because it counts whatever tree_ holds. It works only if called after
      // each tree has been read into tree_, before the next one overwrites it.
      const auto count = [&] { return AddTreeToPartitionCounters(run); };
      if (runs_[run].AddEarlier(*tree_, count) != NO_ERROR) return ERROR;
    }
    return NO_ERROR;
  }

  Status RemoveOldest(int count) {
    for (int run = 0; run < chainParams.numRuns; ++run) {
      const auto uncount = [&] { return RemoveTreeFromPartitionCounters(run); };
      if (runs_[run].TakeOldest(count, *tree_, uncount) != NO_ERROR) return ERROR;
    }
    // Waits until all runs have given up their trees, as a split that one run has lost may still
    // be counted in another.
    table_.DropEmpty();
    return NO_ERROR;
  }

  // Divides the counts by numSamples, which must therefore be the number of samples left per run.
  // The result is kept for later queries, and is empty if no split is frequent enough.
  std::optional<KesFlt> Compare(int numSamples) {
    deviations_ = SplitDeviations(table_, numSamples);
    return deviations_.OfAll().Deviation();
  }

 private:
  Status AddTreeToPartitionCounters(int run) {
    return ForEachSplit(*tree_, [&](const BitSet& split, const TreeNode& /*node*/) {
      table_.Add(split, run);
      return NO_ERROR;
    });
  }

  Status RemoveTreeFromPartitionCounters(int run) {
    return ForEachSplit(*tree_, [&](const BitSet& split, const TreeNode& node) {
      // Each split removed must have been counted for this run before. A failure means that the
      // tree brought back differs from the one that was added, so it is reported and ends the
      // removal.
      if (table_.Remove(split, run) == NO_ERROR) return NO_ERROR;
      PrintMessage("Could not remove partition %d in RemoveTreeFromPartitionCounters\n",
                   node.index);
      ShowParts(nullptr, split, NumTips(*tree_));
      KestrelPrint("\n");
      return ERROR;
    });
  }

  const Param* printedTree_;
  SplitTable table_;
  TreePtr tree_;  // the one that is being counted
  std::vector<SampledTopologies> runs_;
  SplitDeviations deviations_;
};

class TopologyDiagnostics : public SampledSplits {
 public:
  // Without several runs there is nothing to compare.
  TopologyDiagnostics() {
    // Otherwise the list of topologies stays empty. The methods that loop over it then do nothing
    // and succeed, and NumSamples() gives 0.
    if (!IsRoot() || !chainParams.mcmcDiagn || chainParams.numRuns < 2) return;
    for (const Param* topology : TopologyParams()) topologies_.emplace_back(*topology);
  }

  Status AddTree(int run, const Param& param, const std::string& line) override {
    for (TopologySamples& topology : topologies_) {
      if (topology.PrintedTree() == &param && topology.Add(run, line) != NO_ERROR) return ERROR;
    }
    return NO_ERROR;
  }

  Status AddEarlierSamples() override {
    const auto add = [](TopologySamples& topology) { return topology.AddEarlier() == NO_ERROR; };
    return std::ranges::all_of(topologies_, add) ? NO_ERROR : ERROR;
  }

  // The first topology speaks for all, since each gets one tree per run and sample.
  int NumSamples() const override { return topologies_.empty() ? 0 : topologies_[0].NumSamples(); }

  Status RemoveSamples(int from, int to) override {
    for (TopologySamples& topology : topologies_) {
      // Both ends are included: 3 to 5 removes 3 samples. Only the count is passed on, so from
      // must be the oldest sample still counted.
      if (topology.RemoveOldest(to - from + 1) != NO_ERROR) return ERROR;
    }
    return NO_ERROR;
  }

  std::vector<std::optional<KesFlt>> Deviations(int numSamples) override {
    std::vector<std::optional<KesFlt>> deviations;
    for (TopologySamples& topology : topologies_) {
      deviations.push_back(topology.Compare(numSamples));
    }
    return deviations;
  }

  std::optional<KesFlt> Deviation(int topology, int run, int otherRun) const override {
    return topologies_[topology].Deviations().OfPair(run, otherRun).Deviation();
  }

  std::optional<KesFlt> LargestAverage() const override {
    std::optional<KesFlt> largest;
    for (const TopologySamples& topology : topologies_) {
      // An empty optional compares less than any value, so topologies without an average can't
      // win. The result is empty only if none has one.
      largest = std::max(largest, topology.Deviations().OfAll().Average());
    }
    return largest;
  }

  void PrintComparisons() override {
    for (std::size_t i = 0; i < topologies_.size(); ++i) {
      topologies_[i].Deviations().Print(
          topologies_.size() > 1 ? common::Format(" in topology %zu", i + 1).c_str() : "");
    }
  }

 private:
  std::vector<TopologySamples> topologies_;
};

}  // namespace

std::unique_ptr<SampledSplits> MakeSampledSplits() {
  return std::make_unique<TopologyDiagnostics>();
}

}  // namespace kestrel
