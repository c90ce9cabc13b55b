/*
 * Computes the probability that a two-state character shows each state in as many taxa as its
 * coding demands. DemandOf turns the coding into two counts, and BinaryProcess carries a table of
 * counts from the tips to the basal node. ObservableShare averages the result over the rate
 * categories and pairs of frequencies. Counts stop at the demand, which keeps the tables at three
 * by three.
 */
#include "kestrel/likelihood/observable_share.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "kestrel/likelihood/rate_matrices.hpp"
#include "kestrel/likelihood/transition_probabilities.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {
namespace {

// How many taxa have to show each state.
using Demand = std::array<int, 2>;

// "Informative" asks for two taxa in each state. A coding not named here demands nothing, {0, 0},
// and its share comes out as 1.
Demand DemandOf(const std::string& coding) {
  if (coding == "Variable") return {1, 1};
  if (coding == "Informative") return {2, 2};
  return {coding == "Nopresencesites" ? 1 : 0, coding == "Noabsencesites" ? 1 : 0};
}

// How likely the tips below a node show state 0 and state 1 so many times, [zeros][ones], given the
// node's own state. What goes beyond the demand isn't counted.
using Counts = std::array<std::array<std::array<KesFlt, 2>, 3>, 3>;

class BinaryProcess {
 public:
  BinaryProcess(const Demand& demand, KesFlt pi0, KesFlt pi1) : demand_(demand), pi_({pi0, pi1}) {}

  // For branches of these lengths, by the index of the lower node.
  KesFlt Share(const BinaryTree& tree, const std::vector<KesFlt>& lengths) const {
    std::vector<Counts> above(tree.nodes.size());
    // Reads the tables of both children, so it relies on the down pass reaching children before
    // their parent.
    const auto below = [&](const TreeNode& node) {
      return node.left == nullptr ? Tip() : Join(above[node.left->index], above[node.right->index]);
    };
    const TreeNode& basal = *tree.root->left;
    for (const TreeNode* node : tree.allDownPass) {
      if (node == tree.root || node == &basal) continue;
      above[node->index] = Ascend(below(*node), lengths[node->index]);
    }
    Counts all = below(basal);
    // In an unrooted tree the root is itself a tip, joined to the basal node by the branch stored
    // with that node.
    if (!tree.isRooted) all = Join(all, Ascend(Tip(), lengths[basal.index]));
    // As counts are capped, this corner means "at least the demand", not exactly that many.
    const std::array<KesFlt, 2>& enough = all[demand_[0]][demand_[1]];
    return pi_[0] * enough[0] + pi_[1] * enough[1];
  }

 private:
  Counts Tip() const {
    Counts counts{};
    // With a demand of 2 the tip counts as one zero, index 1; with a demand of 0 nothing is
    // counted and the index stays 0.
    counts[std::min(demand_[0], 1)][0][0] = 1.0;
    counts[0][std::min(demand_[1], 1)][1] = 1.0;
    return counts;
  }

  Counts Ascend(const Counts& below, KesFlt length) const {
    // The factor makes a length the expected number of changes. For equal frequencies it is 0.5 /
    // 0.25 = 2, so length 0.1 gives 1 - exp(-0.2) = 0.181. Using expm1 keeps short branches
    // precise.
    const KesFlt mixed = -std::expm1(-0.5 / (pi_[0] * pi_[1]) * length);
    Counts counts{};
    for (int zeros = 0; zeros <= demand_[0]; ++zeros) {
      for (int ones = 0; ones <= demand_[1]; ++ones) {
        const std::array<KesFlt, 2>& from = below[zeros][ones];
        const KesFlt mean = pi_[0] * from[0] + pi_[1] * from[1];
        for (int i = 0; i < 2; ++i) {
          // With probability mixed the state is drawn anew from the frequencies, otherwise it
          // stays.
          counts[zeros][ones][i] = (1.0 - mixed) * from[i] + mixed * mean;
        }
      }
    }
    return counts;
  }

  Counts Join(const Counts& left, const Counts& right) const {
    const auto add = [&](Counts& to, int zeros, int ones) {
      for (int i = 0; i <= demand_[0]; ++i) {
        for (int j = 0; j <= demand_[1]; ++j) {
          // Sums beyond the demand fall into the last cell: with a demand of 2, two zeros and one
          // more still count as 2.
          std::array<KesFlt, 2>& sum =
              to[std::min(zeros + i, demand_[0])][std::min(ones + j, demand_[1])];
          // Given the node's state, the two sides are independent, so their probabilities
          // multiply.
          for (int k = 0; k < 2; ++k) sum[k] += left[zeros][ones][k] * right[i][j][k];
        }
      }
    };
    Counts counts{};
    for (int zeros = 0; zeros <= demand_[0]; ++zeros) {
      for (int ones = 0; ones <= demand_[1]; ++ones) add(counts, zeros, ones);
    }
    return counts;
  }

  Demand demand_;
  std::array<KesFlt, 2> pi_;
};

// One pair for each beta category.
std::vector<KesFlt> FrequencyPairs(const ModelInfo& info, const ChainState& state) {
  if (info.dataType == STANDARD && info.stateFreq->paramId == kSymDirEqual) return {0.5, 0.5};
  const std::span<const KesFlt> freqs =
      info.dataType == STANDARD ? state.StdStateFreqs(*info.stateFreq).first(2 * info.numBetaCats)
                                : state.SubValues(*info.stateFreq);
  return {freqs.begin(), freqs.end()};
}

}  // namespace

KesFlt ObservableShare(const ModelInfo& info, const ChainState& state) {
  const Demand demand = DemandOf(modelParams[info.division].coding);
  const BinaryTree& tree = state.Tree(*info.brlensParam);
  const std::vector<KesFlt> freqs = FrequencyPairs(info, state);
  const std::span<const KesFlt> rates = CategoryRates(info, state);
  KesFlt sum = 0.0;
  for (const KesFlt rate : rates) {
    std::vector<KesFlt> lengths(tree.nodes.size());
    for (const TreeNode* node : tree.allDownPass) {
      lengths[node->index] = BranchLengthFor(*node, info, state) * GetRate(info, state) * rate;
    }
    for (std::size_t i = 0; i < freqs.size(); i += 2) {
      sum += BinaryProcess(demand, freqs[i], freqs[i + 1]).Share(tree, lengths);
    }
  }
  // freqs holds two numbers for each pair, hence the 2: 4 rates and 5 pairs give 20 terms, and 2 /
  // (4 * 10) is 1 / 20.
  return 2.0 * sum / static_cast<KesFlt>(rates.size() * freqs.size());
}

}  // namespace kestrel
