#pragma once

#include <vector>

#include "common/aligned_vector.hpp"
#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/division_kernels.hpp"
#include "kestrel/likelihood/flip_pool.hpp"
#include "kestrel/likelihood/node_values.hpp"
#include "kestrel/likelihood/tip_states.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// The conditional likelihoods of a division at the nodes of every chain's tree, and what they
// follow from.
class DivisionLikelihoods {
 public:
  DivisionLikelihoods(int division, const DivisionKernels& kernels);

  // Computes what the flags of the division and of its tree ask for. ERROR when a rate matrix has
  // no eigen system: nothing is changed then.
  Status Update(int chain);
  void Accept();
  void Undo();

  // Of the interior node next to the root: all its neighbours are in them.
  NodeValues BasalValues(int chain) const;

  // Between tries: takes the whole tree into the values of every interior node. With them instead
  // of the basal ones, the likelihood is the same at every node. They last until the next Update.
  void UpdateFinalValues(int chain);
  NodeValues FinalValues(const TreeNode& node, int chain);

 private:
  struct NodeBuffer {
    common::AlignedVector<CondLikeFlt> values;
    common::AlignedVector<CondLikeFlt> scalers;
  };
  using Probabilities = common::AlignedVector<CondLikeFlt>;

  void AddTip(int localTaxon);
  void FillTable(const TipCodes& tip, const Probabilities& matrices, Probabilities& table) const;
  Status UpdateEigenSystems(int chain, bool all);
  void UpdateBranch(const TreeNode& node, int chain);

  bool IsCherry(const TreeNode& node) const;
  TipView LookAtTip(const TreeNode& tip, int chain) const;
  Neighbour Look(const TreeNode& child, int chain) const;
  NodeUpdate Prepare(const TreeNode& node, const BinaryTree& tree, int chain);

  int division_;
  DivisionKernels kernels_;
  Shape shape_;
  std::size_t blocks_;
  std::vector<TipCodes> tips_;
  int tableWidth_ = kBlockSites;     // of the tips' tables: as many codes as some tip has
  FlipPool<NodeBuffer> nodes_;       // interior ones
  FlipPool<Probabilities> tiProbs_;  // of the branch above each node: a table for a tip
  Probabilities matrices_;           // of a tip's branch, while its table is made
  Probabilities rootTable_;          // of the root tip, while nodes are computed
  FlipPool<std::vector<KesFlt>> cijk_;
  std::vector<bool> isComplete_;  // [chain] all of its buffers were computed
  int updated_ = -1;              // the chain whose try it is
};

}  // namespace kestrel
