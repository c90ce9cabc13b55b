#include <algorithm>
#include <array>
#include <cmath>

#include "kestrel/likelihood/fitch_characters.hpp"
#include "kestrel/likelihood/flip_pool.hpp"
#include "kestrel/likelihood/parsimony.hpp"
#include "kestrel/likelihood/site_weights.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

int NumStates(const ModelInfo& info, int pattern) {
  if (info.dataType != STANDARD) return info.numStates;
  const int character = compressedData.origChar[info.firstCompCol + pattern];
  return std::max(characters.charInfo[character].numStates, 2);
}

// Every site costs ln n for its n states, and again for each change.
class ParsimonyEngine : public DivisionEngine {
 public:
  explicit ParsimonyEngine(int division)
      : DivisionEngine({division}), info_(modelSettings[division]), fitch_(division) {
    for (int row = 0; row < fitch_.NumWeightRows(); ++row) AddCosts(row);
    nodes_ = FlipPool<Node>(chainStates.numLocalChains, NumTips() - 1,
                            [this](int /*slot*/, int /*node*/) {
                              return Node{fitch_.NoStates(), std::vector<KesFlt>(costs_.size())};
                            });
  }

  KesFlt Evaluate(int chain) override {
    std::vector<bool> hasChanged(2 * NumTips());
    for (const TreeNode* p : Tree(chain).intDownPass) {
      const std::array<int, 2> children = {p->left->index, p->right->index};
      const bool isUpToDate = NodeAt(chain, *p).children == children && !hasChanged[children[0]] &&
                              !hasChanged[children[1]];
      if (isUpToDate && !info_.allTouched) continue;
      nodes_.Flip(chain, p->index - NumTips());
      Node& node = NodeAt(chain, *p);
      node.children = children;
      const StateSets& left = States(chain, *p->left);
      const StateSets& right = States(chain, *p->right);
      fitch_.Join(left, right, node.states);
      for (std::size_t row = 0; row < costs_.size(); ++row) {
        node.costs[row] = fitch_.Changes(left, right, costs_[row]);
      }
      hasChanged[p->index] = node.states != nodes_.Previous(chain, p->index - NumTips()).states;
    }
    return WithWeights(chain, WeightRow(chain));
  }

  KesFlt WithWeights(int chain, int weightRow) override {
    const BinaryTree& tree = Tree(chain);
    const std::size_t row = weightRow % costs_.size();
    KesFlt cost = costsWithoutChange_[row];
    for (const TreeNode* p : tree.intDownPass) cost += NodeAt(chain, *p).costs[row];
    if (!tree.isRooted) {
      cost += fitch_.Changes(fitch_.Tip(tree.root->index), States(chain, *tree.root->left),
                             costs_[row]);
    }
    return -cost;
  }

  void Accept(int /*chain*/) override { nodes_.Accept(); }
  void Undo(int /*chain*/) override { nodes_.Undo(); }

 private:
  // An interior node, with what it was computed from.
  struct Node {
    StateSets states;
    std::vector<KesFlt> costs;  // of the changes between its children, by row of weights
    std::array<int, 2> children = {-1, -1};
  };

  static int NumTips() { return localTaxa.numLocalTaxa; }
  const BinaryTree& Tree(int chain) const {
    return GetTree(*info_.brlensParam, chain, chainStates.state[chain]);
  }
  Node& NodeAt(int chain, const TreeNode& node) {
    return nodes_.Current(chain, node.index - NumTips());
  }
  const StateSets& States(int chain, const TreeNode& node) {
    return node.left == nullptr ? fitch_.Tip(node.index) : NodeAt(chain, node).states;
  }

  void AddCosts(int row) {
    const std::size_t first = static_cast<std::size_t>(row) * compressedData.numCompressedChars;
    KesFlt sum = 0.0;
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

  const ModelInfo& info_;
  FitchCharacters fitch_;
  std::vector<std::vector<KesFlt>> costs_;  // [row][character] of a change
  std::vector<KesFlt> costsWithoutChange_;  // [row]
  FlipPool<Node> nodes_;
};

}  // namespace

std::unique_ptr<DivisionEngine> MakeParsimonyEngine(int division) {
  return std::make_unique<ParsimonyEngine>(division);
}

}  // namespace kestrel
