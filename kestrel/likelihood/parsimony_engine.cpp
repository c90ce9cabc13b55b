/*
 * Scores a division by parsimony in the form of a log likelihood: each site costs ln n, and ln n
 * more for each change on the tree. Evaluate walks the interior nodes from the tips to the root,
 * recomputes those whose children or children's states differ, and stores state sets and costs per
 * node. WithWeights then sums the stored costs for one row of site weights. Recomputed nodes are
 * flipped to a second copy, which Accept keeps and Undo gives up.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "kestrel/likelihood/fitch_characters.hpp"
#include "kestrel/likelihood/flip_pool.hpp"
#include "kestrel/likelihood/parsimony.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

int NumStates(const ModelInfo& info, int pattern) {
  if (info.dataType != STANDARD) return info.numStates;
  const int character = compressedData.origChar[info.firstCompCol + pattern];
  // At least two states, since ln 1 is 0 and would make changes free.
  return std::max(characters.charInfo[character].numStates, 2);
}

// Every site costs ln n for its n states, and again for each change.
class ParsimonyEngine : public DivisionEngine {
 public:
  explicit ParsimonyEngine(const ModelInfo& info)
      : DivisionEngine({info.division}), info_(info), fitch_(info) {
    for (int row = 0; row < fitch_.NumWeightRows(); ++row) AddCosts(row);
    nodes_ = FlipPool<Node>(chainStates.numLocalChains, NumTips() - 1,
                            [this](int /*slot*/, int /*node*/) {
                              return Node{fitch_.NoStates(), std::vector<KesFlt>(costs_.size())};
                            });
  }

  KesFlt Evaluate(const ChainState& state, int weightRow) override {
    const int slot = state.Slot();
    std::vector<bool> hasChanged(2 * NumTips());
    for (const TreeNode* p : TreeOf(state).intDownPass) {
      const std::array<int, 2> children = {p->left->index, p->right->index};
      // The children start as -1, which matches no node, so the first evaluation computes
      // everything. Tips are never marked as changed.
      const bool isUpToDate = NodeAt(slot, *p).children == children && !hasChanged[children[0]] &&
                              !hasChanged[children[1]];
      if (isUpToDate && !info_.allTouched) continue;
      // The flip must come before the write, so that the values from before the move survive for
      // Undo and for the comparison below.
      nodes_.Flip(slot, p->index - NumTips());
      Node& node = NodeAt(slot, *p);
      node.children = children;
      const StateSets& left = States(slot, *p->left);
      const StateSets& right = States(slot, *p->right);
      fitch_.Join(left, right, node.states);
      for (std::size_t row = 0; row < costs_.size(); ++row) {
        node.costs[row] = fitch_.Changes(left, right, costs_[row]);
      }
      // If the states come out the same, the nodes above need no new sets or costs, and
      // recomputing stops here even though this node's own costs may differ.
      hasChanged[p->index] = node.states != nodes_.Previous(slot, p->index - NumTips()).states;
    }
    return WithWeights(state, weightRow);
  }

  // Reads what Evaluate stored for this tree, so it must follow it, but it can be called again for
  // other rows without recomputing nodes.
  KesFlt WithWeights(const ChainState& state, int weightRow) override {
    const BinaryTree& tree = TreeOf(state);
    const int slot = state.Slot();
    // With a single row of weights, all positions in the run use row 0.
    const std::size_t row = weightRow % costs_.size();
    KesFlt cost = costsWithoutChange_[row];
    for (const TreeNode* p : tree.intDownPass) cost += NodeAt(slot, *p).costs[row];
    // The root of an unrooted tree is a tip, and its branch belongs to no pair of children.
    if (!tree.isRooted) {
      cost +=
          fitch_.Changes(fitch_.Tip(tree.root->index), States(slot, *tree.root->left), costs_[row]);
    }
    return -cost;
  }

  void Accept() override { nodes_.Accept(); }
  void Undo() override { nodes_.Undo(); }

 private:
  // An interior node, with what it was computed from.
  struct Node {
    StateSets states;
    std::vector<KesFlt> costs;  // of the changes between its children, by row of weights
    std::array<int, 2> children = {-1, -1};
  };

  static int NumTips() { return localTaxa.numLocalTaxa; }
  const BinaryTree& TreeOf(const ChainState& state) const { return state.Tree(*info_.brlensParam); }
  Node& NodeAt(int slot, const TreeNode& node) {
    return nodes_.Current(slot, node.index - NumTips());
  }
  const StateSets& States(int slot, const TreeNode& node) {
    return node.left == nullptr ? fitch_.Tip(node.index) : NodeAt(slot, node).states;
  }

  void AddCosts(int row) {
    const std::size_t first = static_cast<std::size_t>(row) * compressedData.numCompressedChars;
    KesFlt sum = 0.0;
    // The cost without changes runs over all patterns of the division, the costs of a change over
    // those in fitch_.Patterns(). A nucleotide site of weight 3 with two changes costs 3 ln 4 here
    // and 6 ln 4 through the nodes, about 12.48 in all.
    for (int i = 0; i < info_.numCompChars; ++i) {
      sum += compressedData.numSitesOfPat[first + info_.firstCompChar + i] *
             std::log(NumStates(info_, i));
    }
    costsWithoutChange_.push_back(sum);
    std::vector<KesFlt>& costs = costs_.emplace_back(fitch_.Weights(row));
    for (std::size_t i = 0; i < fitch_.Patterns().size(); ++i) {
      costs[i] *= std::log(NumStates(info_, fitch_.Patterns()[i]));
    }
  }

  // Held by reference, so the record must outlive the engine, and allTouched is read as it stands
  // at each evaluation.
  const ModelInfo& info_;
  FitchCharacters fitch_;
  std::vector<std::vector<KesFlt>> costs_;  // [row][character] of a change
  std::vector<KesFlt> costsWithoutChange_;  // [row]
  FlipPool<Node> nodes_;
};

}  // namespace

std::unique_ptr<DivisionEngine> MakeParsimonyEngine(const ModelInfo& info) {
  return std::make_unique<ParsimonyEngine>(info);
}

}  // namespace kestrel
