/*
 * Builds the text of a tree file: a header with the translate table, then a line for each sampled
 * tree. A line joins the generation, the names of the values on the branches, the rooting and the
 * Newick text. The tips appear as numbers in the trees, so the header must number the names in the
 * order of the tips' indices. Printing may reorder the chain's own tree for a moment, and the
 * order is undone before PrintTree returns.
 */
#include "kestrel/samples/tree_lines.hpp"

#include <algorithm>
#include <optional>
#include <utility>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/model/parameter_table.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/trees/newick_writer.hpp"

namespace kestrel {
namespace {

// Puts the outgroup first at every node, then the tips with the lowest numbers, for as long as it
// lives: the chain needs its tree as it was.
class OrderedTree {
 public:
  // Relies on allDownPass giving children before their parents, as a node's x is the smallest x of
  // its two children. Tips indexed 3 and 1 give their parent 1 and are swapped; the outgroup's -1
  // is below any index, so it moves to the left at each node on its path. The root is left alone,
  // and x is overwritten for the other nodes.
  OrderedTree(BinaryTree& tree, int outgroup) {
    for (TreeNode* node : tree.allDownPass) {
      if (node == tree.root) continue;
      node->x = node->index == outgroup ? -1 : node->index;
      if (node->left == nullptr) continue;
      node->x = std::min(node->left->x, node->right->x);
      if (node->left->x > node->right->x) Swap(node);
    }
  }
  // A node is swapped at most once, so swapping again restores it, in whatever order the nodes
  // come.
  ~OrderedTree() {
    for (TreeNode* node : swapped_) std::swap(node->left, node->right);
  }
  // A copy would undo the same swaps a second time.
  OrderedTree(const OrderedTree&) = delete;
  OrderedTree& operator=(const OrderedTree&) = delete;

 private:
  void Swap(TreeNode* node) {
    std::swap(node->left, node->right);
    swapped_.push_back(node);
  }

  std::vector<TreeNode*> swapped_;
};

bool IsSpeciesTree(const Param& param) { return param.paramType == PARAM_SPECIESTREE; }

int Outgroup(const Param& param) {
  // The tips of a species tree are species, so the outgroup taxon is turned into the species it
  // belongs to.
  return IsSpeciesTree(param) ? taxa.SpeciesOf(taxa.outGroupNum) : localTaxa.localOutGroup;
}

std::vector<std::string_view> TipNames(const Param& param) {
  if (!IsSpeciesTree(param)) return localTaxa.localTaxonNames;
  const std::vector<std::string>& names = taxa.speciesNameSets[taxa.speciespartitionNum].names;
  // The views point into the names held by `taxa` and are valid as long as those stay unchanged.
  return {names.begin(), names.end()};
}

std::string Rootedness(const Param& param, const BinaryTree& tree, const ChainState& state) {
  if (!tree.isRooted) return " = [&U] ";
  const Param* clockRate = ModelOf(param).clockRateParam;
  // The rate is written for calibrated trees that have a clock rate parameter; other rooted trees
  // get the plain mark.
  if (!tree.isCalibrated || clockRate == nullptr) return " = [&R] ";
  const KesFlt rate = state.Values(*clockRate)[0];
  return " = [&R] [&clockrate=" + KsPrintNum(rate) + "] ";
}

}  // namespace

std::vector<const Param*> TopologyParams() {
  std::vector<const Param*> topologies;
  for (const Param& param : params) {
    if (param.paramType == PARAM_TOPOLOGY || IsSpeciesTree(param)) topologies.push_back(&param);
  }
  return topologies;
}

const Param* BranchPopSizes(const Param& param) {
  if (!IsSpeciesTree(param)) return nullptr;
  const Param* popSize = ModelOf(param).popSize;
  return popSize != nullptr && popSize->nValues > 1 ? popSize : nullptr;
}

std::string TranslateLines(const std::vector<std::string_view>& names) {
  std::string text;
  int number = 0;
  for (const std::string_view name : names) {
    // The comma goes in front of each entry but the first, so the last one can end with the
    // semicolon.
    text += common::Format("%s      %2d ", number > 0 ? ",\n" : "", number + 1) + NexusName(name);
    ++number;
  }
  return text + ";\n";
}

std::string TreeFileHeader(const Param& param) {
  const std::vector<int>& divisions = GetTree(param, 0, 0).divisions;
  return "#NEXUS\n[ID: " + stamp + "]\n[Param: tree" + FillRelPartsString(divisions) +
         "]\nbegin trees;\n   translate\n" + TranslateLines(TipNames(param));
}

std::string BranchValueNames(const Param& param, const char* separator) {
  std::string text;
  const auto add = [&](const char* kind, const Param& values) {
    text += separator + common::Format("[&%s %s]", kind, values.name.c_str());
  };
  if (param.paramType == PARAM_BRLENS) {
    for (const Param* clock : param.subParams) {
      // A parameter of this type is named twice, under E for its events and under B like the other
      // clocks.
      if (clock->paramType == PARAM_CPPEVENTS) add("E", *clock);
      add("B", *clock);
    }
  }
  if (const Param* popSizes = BranchPopSizes(param)) add("N", *popSizes);
  return text;
}

std::string PrintTree(const Param& param, const ChainState& state, int generation) {
  BinaryTree& tree = GetTree(param, state.Slot(), state.Copy());
  // Lives until the function returns, after the text has been built: TreeText sees the new order,
  // and the destructor then puts the children back.
  std::optional<OrderedTree> order;
  if (chainParams.orderTaxa) order.emplace(tree, Outgroup(param));
  return common::Format("   tree gen.%d", generation) + BranchValueNames(param, "") +
         Rootedness(param, tree, state) +
         TreeText(param, state, tree.root->left, param.paramType != PARAM_TOPOLOGY, tree.isRooted) +
         ";\n";
}

}  // namespace kestrel
