#pragma once

#include <vector>

#include "common/aligned_vector.hpp"
#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/division_kernels.hpp"
#include "kestrel/likelihood/flip_pool.hpp"
#include "kestrel/likelihood/node_values.hpp"
#include "kestrel/likelihood/pattern_groups.hpp"
#include "kestrel/likelihood/tip_states.hpp"
#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// The conditional likelihoods of a division at the nodes of the tree in every slot, and what they
// follow from.
class DivisionLikelihoods {
 public:
  DivisionLikelihoods(const ModelInfo& info, const DivisionKernels& kernels);

  // Computes what the flags of the division and of its tree ask for. ERROR when a rate matrix has
  // no eigen system: nothing is changed then.
  Status Update(const ChainState& state);
  void Accept();
  void Undo();

  // Of the interior node next to the root, for each group of patterns: all its neighbours are in
  // them.
  std::vector<CondLikes> BasalValues(const ChainState& state) const;

  // Between tries: takes the whole tree into the values of every interior node. With them instead
  // of the basal ones, the likelihood is the same at every node. They last until the next Update.
  void UpdateFinalValues(const ChainState& state);
  std::vector<CondLikes> FinalValues(const TreeNode& node, const ChainState& state);

 private:
  struct NodeBuffer {
    common::AlignedVector<CondLikeFlt> values;
    common::AlignedVector<CondLikeFlt> scalers;
  };
  using Probabilities = common::AlignedVector<CondLikeFlt>;
  // A group of patterns, and the places of its values in the buffers.
  struct Group {
    PatternGroup patterns;
    std::vector<TipCodes> tips;
    int tableWidth = kBlockSites;  // of the tips' tables: as many codes as some tip has
    std::size_t tableAt = 0;
    std::size_t blocks = 0;
    std::size_t valuesAt = 0;
    std::size_t scalersAt = 0;
  };

  void AddGroup(const PatternGroup& patterns, NodeBuffer& node);
  void AddTip(int localTaxon, Group& group) const;
  Status UpdateEigenSystems(const ChainState& state, bool all);
  void UpdateBranch(const TreeNode& node, const ChainState& state);
  void FillTables(int tip, const Probabilities& matrices, Probabilities& tables) const;
  void UpdateNodes(const std::vector<const TreeNode*>& nodes, const ChainState& state,
                   const Group& group);

  const BinaryTree& TreeOf(const ChainState& state) const { return state.Tree(*info_.brlensParam); }
  bool IsCherry(const TreeNode& node) const;
  const CondLikeFlt* Matrices(const TreeNode& node, const ChainState& state,
                              const Group& group) const;
  TipView LookAtTip(const TreeNode& tip, const ChainState& state, const Group& group) const;
  Neighbour Look(const TreeNode& child, const ChainState& state, const Group& group) const;
  NodeUpdate Prepare(const TreeNode& node, const ChainState& state, const Group& group);

  const ModelInfo& info_;
  DivisionKernels kernels_;
  std::vector<Group> groups_;
  FlipPool<NodeBuffer> nodes_;       // interior ones
  FlipPool<Probabilities> tiProbs_;  // of the branch above each node: tables for a tip
  Probabilities matrices_;           // of a tip's branch, while its tables are made
  Probabilities rootTables_;         // of the root tip, while nodes are computed
  FlipPool<std::vector<KesFlt>> cijk_;
  std::vector<bool> isComplete_;  // [slot] all of its buffers were computed
  int updated_ = -1;              // the slot whose try it is
};

}  // namespace kestrel
