/*
 * Builds a consensus tree from the split frequencies, draws it and writes it to a file. It starts
 * with a star in which all tips hang from the root, then takes the splits from the most frequent
 * down and inserts a node for each one that fits those already placed. For clock trees a first
 * attempt also demands that node times are in order. If that attempt has to stop, its tree is kept
 * for the phylogram and the file, and a second one without the demand gives the tree for the
 * credibility values.
 */
#include "kestrel/summary/consensus_trees.hpp"

#include <limits>

#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/summary/consensus_files.hpp"
#include "kestrel/trees/consensus_drawings.hpp"
#include "kestrel/trees/polytomous_edits.hpp"
#include "kestrel/trees/polytomous_tree.hpp"

namespace kestrel {
namespace {

constexpr int kScreenWidth = 80;

// Each builder makes one tree: Build moves it out, so it may be called only once.
class ConsensusBuilder {
 public:
  // With isDated it ends at the first split whose node would be older than its ancestor.
  ConsensusBuilder(const TreeSummary& summary, bool isDated)
      : summary_(summary), trees_(summary.trees), isDated_(isDated && trees_.isClock) {
    StartWithStar();
  }

  PolyTreePtr Build(const std::vector<int>& order) {
    for (const int split : order) {
      const KesFlt frequency = summary_.Frequency(split);
      // Stopping here relies on falling frequencies in the order. A split at exactly 0.5 is still
      // tried; two of these can conflict, and then TakeClade drops the later one.
      if (frequency < 0.5 && sumtParams.sumtConType == "Halfcompat") break;
      Take(split);
      if (failedFrequency > 0.0) break;
    }
    // The node lists have to be renewed once all clades are in place.
    GetPolyDownPass(*tree_);
    if (sumtParams.orderTaxa) OrderTips(*tree_);
    // A member is not moved on return by itself, so the move has to be written out.
    return std::move(tree_);
  }

  KesFlt failedFrequency = 0.0;  // of the split at which it ended

 private:
  const BitSet& Partition(int split) const { return summary_.Splits()[split].partition; }
  // Inner nodes are compared through their split, so they have to be described before this is
  // asked of them.
  bool IsInside(const PolyNode& node, const BitSet& split) const {
    if (node.left == nullptr) return IsBitSet(node.index, split);
    return IsPartNested(Partition(node.splitCounter), split);
  }

  // Tips take nodes 0 to numTaxa - 1, the root takes node numTaxa and later clades follow it. In
  // each node x is the number of tips below it, which TakeClade uses to find its way up.
  void StartWithStar() {
    const int numTaxa = trees_.numTaxa();
    tree_ = AllocatePolyTree(numTaxa);
    PolyTree& tree = *tree_;
    tree.isRooted = trees_.isRooted;
    tree.isClock = trees_.isClock;
    tree.isRelaxed = trees_.isRelaxed;
    tree.clockRateGiven = trees_.isCalibrated;
    tree.hasBrlens = trees_.brlensDef;
    tree.nNodes = numTaxa + 1;
    tree.nIntNodes = 1;
    tree.root = &tree.nodes[numTaxa];
    tree.root->index = tree.root->x = numTaxa;
    // The root counts as older than anything until a split with all taxa gives it times of its
    // own.
    tree.root->depth = tree.root->age = std::numeric_limits<KesFlt>::max();
    // Points to the place where the next child is to be hooked in, so the first child needs no
    // special case.
    PolyNode** link = &tree.root->left;
    const auto append = [&](int tip) {
      PolyNode& node = tree.nodes[tip];
      node.label = trees_.taxaNames[tip];
      node.index = tip;
      node.x = 1;
      node.age = 0.0;
      node.anc = tree.root;
      *link = &node;
      link = &node.sib;
    };
    // The outgroup becomes the first child, and the loop then skips it.
    append(trees_.localOutGroup);
    for (int tip = 0; tip < numTaxa; ++tip) {
      if (tip != trees_.localOutGroup) append(tip);
    }
  }

  void Take(int split) {
    const BitSet& partition = Partition(split);
    const int size = NumBits(partition);
    // A split with all taxa or with one taxon matches a node that the star already has, so it only
    // fills in values.
    if (size == trees_.numTaxa()) {
      Describe(*tree_->root, split);
    } else if (size == 1) {
      Describe(tree_->nodes[FirstTaxonInPartition(partition)], split);
    } else {
      TakeClade(split, size);
    }
  }

  void Describe(PolyNode& node, int split) const {
    const auto median = [&](NodeValue value) {
      return summary_.splits.Summary(split, {value}).median;
    };
    node.splitCounter = split;
    node.support = summary_.Frequency(split);
    if (trees_.brlensDef) node.length = median(NodeValue::kLength);
    if (trees_.isClock) node.depth = median(NodeValue::kHeight);
    if (trees_.isCalibrated) node.age = median(NodeValue::kAge);
  }

  void TakeClade(int split, int size) {
    const BitSet& partition = Partition(split);
    // Climbs from one tip of the split to the first node with more tips than the split. The root
    // holds all taxa and so always ends the climb. With {b,c} in place, {b,c,d} passes tip b and
    // the clade of 2 and stops above them.
    PolyNode* above = &tree_->nodes[FirstTaxonInPartition(partition)];
    while (above->x <= size) above = above->anc;
    // A larger clade that holds only part of the split conflicts with it. The root is exempt, as
    // it holds everything and may have no split of its own.
    if (above != tree_->root && !IsPartNested(partition, Partition(above->splitCounter))) return;
    for (const PolyNode* child = above->left; child != nullptr; child = child->sib) {
      // A single tip is either inside or outside, so only clades can conflict. With {b,c} in
      // place, {b,d} is dropped here.
      if (child->left == nullptr) continue;
      if (!IsPartCompatible(Partition(child->splitCounter), partition)) return;
    }
    // The node is counted in nNodes only after all tests, so a clade that fails leaves the tree
    // unchanged and its node free.
    PolyNode& clade = tree_->nodes[tree_->nNodes];
    Describe(clade, split);
    // The times have to be filled in first. A split found in all trees is taken without this test,
    // so it cannot end the attempt.
    if (isDated_ && clade.support < 1.0 && !IsBetween(clade, *above, partition)) {
      failedFrequency = clade.support;
      return;
    }
    clade.index = tree_->nNodes++;
    ++tree_->nIntNodes;
    clade.x = size;
    Insert(clade, *above, partition);
  }

  // Whether the clade is younger than the node above it and older than what it will hold.
  bool IsBetween(const PolyNode& clade, const PolyNode& above, const BitSet& partition) const {
    const auto time = [&](const PolyNode& node) {
      return trees_.isCalibrated ? node.age : node.depth;
    };
    // Equal times fail too, here and for the children.
    if (time(clade) >= time(above)) return false;
    for (const PolyNode* child = above.left; child != nullptr; child = child->sib) {
      // Children that stay outside become siblings of the clade, so their times do not matter.
      if (IsInside(*child, partition) && time(*child) >= time(clade)) return false;
    }
    return true;
  }

  // Children inside the split move to the clade, which becomes the last child itself.
  void Insert(PolyNode& clade, PolyNode& above, const BitSet& partition) const {
    // Two lists are threaded in one pass, and both keep their order. In a star of a to e the split
    // {b,c} leaves a, d, e and then the clade with b and c.
    PolyNode** inside = &clade.left;
    PolyNode** outside = &above.left;
    for (PolyNode* child = above.left; child != nullptr; child = child->sib) {
      const bool moves = IsInside(*child, partition);
      if (moves) child->anc = &clade;
      // A reference to the chosen end of list, so that the step below moves that end on and not a
      // copy.
      PolyNode**& link = moves ? inside : outside;
      *link = child;
      link = &child->sib;
    }
    *inside = nullptr;
    *outside = &clade;
    clade.anc = &above;
  }

  const TreeSummary& summary_;
  const SampledTrees& trees_;
  // Has to stay below trees_, because members are set in the order of declaration and its
  // initializer reads trees_.
  bool isDated_;
  PolyTreePtr tree_;
};

void PrintPhylogramHeading(const ConsensusTree& consensus) {
  KestrelPrint("\n");
  PrintMessage("Phylogram (based on %s):\n",
               consensus.tree->isClock ? "median node depths" : "average branch lengths");
  // A separate dated tree exists only if the dated attempt stopped early. A failed frequency of
  // 0.4 is printed as 40.00%.
  if (consensus.datedTree != nullptr) {
    PrintMessage("Warning. Phylogram containing all nodes with credibility values exceeding\n");
    PrintMessage("the level set by Contype could not be constructed.\n");
    PrintMessage("Only nodes with credibility values exceeding %.2f%% (percentage of trees\n",
                 100.0 * consensus.failedFrequency);
    PrintMessage("where the node is present) were included in the phylogram.\n");
  }
  KestrelPrint("\n");
}

}  // namespace

ConsensusTree BuildConsensus(const TreeSummary& summary) {
  const std::vector<int> order = SortPartCtr(summary.Splits());
  ConsensusTree consensus;
  ConsensusBuilder dated(summary, YES);
  consensus.tree = dated.Build(order);
  if (dated.failedFrequency > 0.0) {
    // Moved away before the second attempt overwrites it. Trees without a clock never get here, as
    // the builder then skips the test of times.
    consensus.datedTree = std::move(consensus.tree);
    consensus.failedFrequency = dated.failedFrequency;
    consensus.tree = ConsensusBuilder(summary, NO).Build(order);
  }
  return consensus;
}

Status ConTree(const TreeSummary& summary, std::FILE* fpCon) {
  if (summary.trees.numTaxa() <= 2) {
    return Refuse("Too few taxa included to show consensus trees\n");
  }
  const ConsensusTree consensus = BuildConsensus(summary);
  KestrelPrint("\n");
  PrintMessage("Clade credibility values:\n\n");
  // The credibility drawing shows the full consensus, while the phylogram and the file use the
  // dated tree, where branch lengths come from differences of times.
  ShowConTree(nullptr, *consensus.tree, kScreenWidth, YES);
  if (summary.trees.brlensDef) {
    PrintPhylogramHeading(consensus);
    ShowConPhylogram(nullptr, consensus.Dated(), kScreenWidth);
  }
  // The text goes through "%s" because node comments contain percent signs, as in "length_95%HPD".
  KestrelPrintf(fpCon, "%s", ConsensusBlocks(summary, consensus.Dated()).c_str());
  return NO_ERROR;
}

}  // namespace kestrel
