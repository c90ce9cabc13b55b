/*
 * Ranks the sampled topologies and writes them to a file as a NEXUS trees block, drawing each on
 * the screen if asked to. TreeProb drives the work: it writes the header, walks the topologies in
 * sorted order, feeds the cumulative probabilities to CredibleSets and wraps each topology in a
 * Topology, which hides whether it is packed or kept as a PolyTree. Packed topologies are unpacked
 * into one shared tree, so a Topology must be drawn and written before the next one is built. The
 * sizes of the credible sets are printed once the loop has seen every topology.
 */
#include "kestrel/summary/tree_probabilities.hpp"

#include <array>
#include <span>
#include <string_view>
#include <vector>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/summary/consensus_files.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/consensus_drawings.hpp"
#include "kestrel/trees/newick_writer.hpp"
#include "kestrel/trees/packed_trees.hpp"
#include "kestrel/trees/tree_conversions.hpp"
#include "kestrel/trees/tree_drawing.hpp"

namespace kestrel {
namespace {

std::string TreesHeader(const std::vector<std::string>& names) {
  std::string text =
      "[This file contains the trees that were found during the MCMC\n"
      "search, sorted by posterior probability. \"p\" indicates the\n"
      "posterior probability of the tree whereas \"P\" indicates the\n"
      "cumulative posterior probability.]\n\n"
      "begin trees;\n   translate\n";
  // Taxa are numbered from 1. A comma follows each entry but the last, whose semicolon ends the
  // translate command.
  for (std::size_t i = 0; i < names.size(); ++i) {
    text += common::Format("   %2d ", static_cast<int>(i) + 1) + NexusName(names[i]) +
            (i + 1 < names.size() ? ",\n" : ";\n");
  }
  return text;
}

// The rooting flag of the receiving tree picks the decoder, so it has to be set before the call.
Status Unpack(const BitSet& packed, BinaryTree& tree) {
  const std::vector<int> order(packed.begin(), packed.end());
  return tree.isRooted ? RetrieveRTopology(tree, order) : RetrieveUTopology(tree, order);
}

// A sampled topology, packed or with polytomies.
class Topology {
 public:
  // Resolved ones are unpacked into `tree`.
  Topology(const TreeSummary& summary, int number, BinaryTree& tree) : tree_(tree) {
    // A topology found in this map is not unpacked: the shared tree keeps its former content and
    // the status stays NO_ERROR.
    const auto unresolved = summary.unresolved.find(number);
    if (unresolved != summary.unresolved.end()) {
      unresolved_ = unresolved->second.get();
    } else {
      status_ = Unpack(summary.topologies.Splits()[number].partition, tree);
    }
  }
  Status State() const { return status_; }

  Status Show(std::span<const std::string_view> names) const {
    constexpr int kScreenWidth = 80;
    if (unresolved_ != nullptr) {
      ShowConTree(nullptr, *unresolved_, kScreenWidth, NO);
      return NO_ERROR;
    }
    if (LabelTree(tree_, names) != NO_ERROR) return ERROR;
    ShowTree(tree_);
    return NO_ERROR;
  }

  void Write(std::FILE* file) const {
    if (unresolved_ != nullptr) {
      KestrelPrintf(file, "%s", TopologyText(*unresolved_).c_str());
    } else {
      WriteTopologyToFile(file, tree_.root->left, tree_.isRooted);
    }
  }

 private:
  BinaryTree& tree_;
  // Borrowed from the summary, which must outlive this object. Null means that the topology is in
  // tree_.
  const PolyTree* unresolved_ = nullptr;
  Status status_ = NO_ERROR;
};

// How many topologies it takes to reach each of these probabilities.
class CredibleSets {
 public:
  void Add(KesFlt cumulative) {
    // Cumulative values 0.4, 0.7, 0.9 and 1.0 leave the sizes at 2, 3, 4 and 4: the 50 % set needs
    // the second topology to get past 0.5.
    for (std::size_t i = 0; i < kLevels.size(); ++i) {
      if (cumulative < kLevels[i]) ++sizes_[i];
    }
  }

  void Print(int numTrees) const {
    PrintMessage("Credible sets of trees (%d tree%s sampled):\n", numTrees,
                 numTrees < 2 ? "" : "s");
    for (std::size_t i = 0; i + 1 < kLevels.size(); ++i) {
      // Sets of a single tree go unmentioned, except for the 99 % set, which is reported below at
      // any size.
      if (sizes_[i] < 2) continue;
      PrintMessage("   %.0f %% credible set contains %d trees\n", 100.0 * kLevels[i], sizes_[i]);
    }
    PrintMessage("   99 %% credible set contains %d tree%s\n\n", sizes_.back(),
                 sizes_.back() < 2 ? "" : "s");
  }

 private:
  static constexpr std::array kLevels = {0.5, 0.9, 0.95, 0.99};
  // Starts at 1 for the topology that reaches the level, as Add counts just those that stay below
  // it.
  std::array<int, kLevels.size()> sizes_ = {1, 1, 1, 1};
};

}  // namespace

Status TreeProb(const TreeSummary& summary, std::FILE* fpTrees) {
  if (!sumtParams.calcTreeprobs) return NO_ERROR;
  PrintMessage("Calculating tree probabilities...\n\n");
  const std::vector<SplitCount>& topologies = summary.topologies.Splits();
  const SampledTrees& trees = summary.trees;
  const std::vector<std::string_view> names(trees.taxaNames.begin(), trees.taxaNames.end());
  const TreePtr tree = AllocateFixedTree(trees.numTaxa(), trees.isRooted);
  KestrelPrintf(fpTrees, "%s", TreesHeader(trees.taxaNames).c_str());
  CredibleSets sets;
  int number = 0;
  int numCounted = 0;
  for (const int topology : SortPartCtr(topologies)) {
    const int count = topologies[topology].totCount;
    // Summing whole counts and dividing afterwards keeps rounding errors from piling up in the
    // cumulative probability.
    numCounted += count;
    const KesFlt probability = static_cast<KesFlt>(count) / summary.numTreesSampled();
    const KesFlt cumulative = static_cast<KesFlt>(numCounted) / summary.numTreesSampled();
    sets.Add(cumulative);
    // The rank in the output, unlike `topology`, which is the index into the table and the key of
    // the unresolved ones.
    ++number;
    const Topology shown(summary, topology, *tree);
    if (shown.State() != NO_ERROR) return Refuse("Could not unpack tree %d\n", number);
    if (sumtParams.showSumtTrees) {
      KestrelPrint("\n");
      PrintMessage("Tree %d (p = %1.3lf, P = %1.3lf):\n\n", number, probability, cumulative);
      if (shown.Show(names) != NO_ERROR) return ERROR;
    }
    KestrelPrintf(fpTrees, "   tree tree_%d [p = %1.3lf, P = %1.3lf] = [&W %1.6lf] ", number,
                  probability, cumulative, probability);
    shown.Write(fpTrees);
    KestrelPrintf(fpTrees, ";\n");
  }
  KestrelPrintf(fpTrees, "end;\n");
  sets.Print(number);
  return NO_ERROR;
}

}  // namespace kestrel
