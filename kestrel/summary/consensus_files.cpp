/*
 * Writes a consensus tree as NEXUS taxa and trees blocks. One recursive function walks the nodes
 * and asks a callback for the text after each node, so the plain trees, the trees with node
 * comments and the bare topology share the same walk. Tips are written as numbers that the
 * translate table turns into names, and both count taxa from 1 in the same order. The node
 * comments take their values from the tree summary, looked up by the split number that each node
 * carries.
 */
#include "kestrel/summary/consensus_files.hpp"

#include <algorithm>
#include <cmath>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;

// Rounds to the nearest whole percent, halves away from zero: 0.125 gives 13.
int Percent(KesFlt share) { return static_cast<int>(std::lround(100.0 * share)); }

const char* Opening() {
  // Any type other than Halfcompat gets the second name.
  return sumtParams.sumtConType == "Halfcompat" ? "   tree con_50_majrule = "
                                                : "   tree con_all_compat = ";
}

// The node needs an ancestor in a clock tree, where the length is the difference of two times:
// depths 0.5 and 0.2 give 0.3. With a known clock rate the ages are used instead of the depths.
KesFlt BranchLength(const PolyTree& tree, const PolyNode& node) {
  if (tree.isClock && tree.clockRateGiven) return node.anc->age - node.age;
  return tree.isClock ? node.anc->depth - node.depth : node.length;
}

// Tips by number, clades in parentheses; `describe` adds what follows a node.
template <class Describe>
std::string Newick(const PolyNode& node, const Describe& describe) {
  // The index counts from 0, and the added 1 makes it match the translate table.
  if (node.left == nullptr) return std::to_string(node.index + 1) + describe(node);
  std::string text;
  for (const PolyNode* child = node.left; child != nullptr; child = child->sib) {
    // The first child opens the parenthesis and the later ones are set off by commas, so a node
    // with more than two children needs no special case.
    text += (child == node.left ? '(' : ',') + Newick(*child, describe);
  }
  return text + ')' + describe(node);
}

std::string SimpleTree(const PolyTree& tree, bool showSupport) {
  const auto describe = [&](const PolyNode& node) {
    std::string text;
    // The root has no branch above it, so it gets neither support nor length, and its missing
    // ancestor is not read below.
    if (node.anc == nullptr) return text;
    // Tips get no support value, only a length.
    if (showSupport && node.left != nullptr) text = Format("%1.3lf", node.support);
    if (!tree.hasBrlens) return text;
    // Without a clock rate, and with one, lengths are in expected changes.
    const KesFlt length = tree.isClock ? node.anc->depth - node.depth : node.length;
    return text + ':' + KsPrintNum(length);
  };
  return Opening() + Newick(*tree.root, describe) + ";\n";
}

std::string SimpleFormat(const PolyTree& tree) {
  std::string text =
      "   [Note: This tree contains information on the topology, \n"
      "          branch lengths (if present), and the probability\n"
      "          of the partition indicated by the branch.]\n" +
      SimpleTree(tree, YES);
  // Without lengths the second tree would show nothing but the topology that the first already
  // has.
  if (!tree.hasBrlens) return text;
  return text +
         "\n   [Note: This tree contains information only on the topology\n"
         "          and branch lengths (median of the posterior probability density).]\n" +
         SimpleTree(tree, NO);
}

// Comments that tree viewers show at the nodes.
class NodeComments {
 public:
  explicit NodeComments(const TreeSummary& summary) : summary_(summary) {}

  // The order matters to readers of the format: the first bracket describes the node, then come
  // the colon and the length, and the second bracket describes the branch.
  std::string Of(const PolyTree& tree, const PolyNode& node) const {
    const SampledTrees& trees = summary_.trees;
    const int split = node.splitCounter;
    std::string text = "[&" + Probability(split);
    if (trees.isClock) text += ',' + Values(split, "height", {NodeValue::kHeight}, 15);
    if (trees.isCalibrated) text += ',' + Values(split, "age", {NodeValue::kAge}, 15);
    text += ']';
    // The value -1 stands for no length. It keeps the root from being given one and shares the
    // test below with nodes whose median time is above that of their ancestor, which would give a
    // negative length.
    const KesFlt length = node.anc == nullptr ? -1.0 : BranchLength(tree, node);
    if (length >= 0.0) text += ':' + KsPrintNum(length);
    if (!trees.brlensDef) return text;
    text += "[&" + Values(split, "length", {NodeValue::kLength}, 15);
    if (trees.isClock) text += ClockValues(split);
    return text + ']';
  }

 private:
  std::string Probability(int split) const {
    const int numRuns = summary_.numRuns;
    std::vector<KesFlt> shares;
    // Each run gives one share and has the same weight in the mean, however many trees it holds.
    for (int run = 0; run < numRuns; ++run) shares.push_back(summary_.Frequency(split, run));
    // One run has no spread between runs, so only its probability is written. For two runs with
    // 0.5 and 0.7 the mean is 0.6 and the range runs from 0.5 to 0.7.
    if (numRuns == 1) {
      return Format("prob=%.15le,prob(percent)=\"%d\"", shares[0], Percent(shares[0]));
    }
    KesFlt mean = 0.0;
    KesFlt variance = 0.0;
    MeanVariance(shares, mean, variance);
    const KesFlt stdDev = std::sqrt(variance);
    const auto [least, most] = std::ranges::minmax(shares);
    return Format(
        "prob=%.15le,prob_stddev=%.15le,prob_range={%.15le,%.15le},prob(percent)=\"%d\","
        "prob+-sd=\"%d+-%d\"",
        mean, stdDev, least, most, Percent(mean), Percent(mean), Percent(stdDev));
  }

  // With this many digits, or six decimals for 0.
  std::string Values(int split, const std::string& name, const NodeValues& kind, int digits) const {
    const SummaryStats stats = summary_.splits.Summary(split, kind);
    const auto number = [&](KesFlt value) {
      return digits == 0 ? Format("%lf", value) : Format("%.*le", digits, value);
    };
    // The label of the interval follows the HPD setting, and its bounds are taken from the same
    // summary as the mean and median.
    return name + "_mean=" + number(stats.mean) + ',' + name + "_median=" + number(stats.median) +
           ',' + name + (sumtParams.HPD ? "_95%HPD={" : "_95%CredInt={") + number(stats.lower) +
           ',' + number(stats.upper) + '}';
  }

  std::string ClockValues(int split) const {
    const SampledTrees& trees = summary_.trees;
    std::string text;
    // The position of a set in the list of names is also its number in the lookup, so names and
    // values stay in step.
    for (int set = 0; set < std::ssize(trees.bSetName); ++set) {
      const std::string& name = trees.bSetName[set];
      text += ',' + Values(split, "effectivebrlen" + name, {NodeValue::kEffectiveLength, set}, 0);
      text += ',' + Values(split, "rate" + name, {NodeValue::kRate, set}, 0);
    }
    for (int set = 0; set < std::ssize(trees.eSetName); ++set) {
      text += ',' + Values(split, "nEvents" + trees.eSetName[set], {NodeValue::kEvents, set}, 0);
    }
    return text;
  }

  // Only a reference, so the summary has to outlive this object.
  const TreeSummary& summary_;
};

}  // namespace

std::string ConsensusBlocks(const TreeSummary& summary, const PolyTree& tree) {
  const int numTaxa = summary.trees.numTaxa();
  std::string text = Format("begin taxa;\n\tdimensions ntax=%d;\n\ttaxlabels\n", numTaxa);
  std::string entries;
  for (int i = 0; i < numTaxa; ++i) {
    const std::string name = NexusName(summary.trees.taxaNames[i]);
    text += "\t\t" + name + '\n';
    // The last entry has no comma, because the semicolon that ends the table follows it.
    entries += Format("\t\t%d\t", i + 1) + name + (i + 1 < numTaxa ? ",\n" : "\n");
  }
  text += "\t\t;\nend;\nbegin trees;\n\ttranslate\n" + entries + "\t\t;\n";
  if (sumtParams.figtreeFormat) {
    const NodeComments comments(summary);
    const auto describe = [&](const PolyNode& node) { return comments.Of(tree, node); };
    // Tells the reader of the file whether the root has a meaning or is only where the drawing
    // starts.
    text += Opening() + std::string(tree.isRooted ? "[&R] " : "[&U] ") +
            Newick(*tree.root, describe) + ";\n";
  } else {
    text += SimpleFormat(tree);
  }
  return text + "end;\n";
}

std::string TopologyText(const PolyTree& tree) {
  return Newick(*tree.root, [](const PolyNode& /*node*/) { return std::string(); });
}

}  // namespace kestrel
