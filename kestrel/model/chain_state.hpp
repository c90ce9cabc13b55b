#pragma once

#include <array>
#include <span>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// What a proposal took for change: numbers of parameters and of trees, each once.
struct ChangeNotes {
  std::vector<int> params;
  std::vector<int> trees;
};

// A parameter's values in one copy of a chain's state.
struct ParamRow {
  std::span<KesFlt> values;
  std::span<KesFlt> subValues;
  std::span<int> intValues;
  std::span<KesFlt> stdStateFreqs;
  std::span<BranchEvents> events;  // by node index
};

// One copy of a chain's state. Whatever is to be changed comes from Change or Edit, which note it:
// the notes tell what to copy, which likelihoods to compute and which terms of the prior to renew.
class ChainState {
 public:
  ChainState(int chain, int copy, ChangeNotes& notes)
      : chain_(chain), copy_(copy), notes_(&notes) {}

  int Chain() const { return chain_; }
  int Copy() const { return copy_; }

  std::span<const KesFlt> Values(const Param& param) const;
  std::span<const KesFlt> SubValues(const Param& param) const;
  std::span<const int> IntValues(const Param& param) const;
  std::span<const KesFlt> StdStateFreqs(const Param& param) const;
  std::span<const BranchEvents> Events(const Param& param) const;
  // The first value, or `otherwise` when a division has no such parameter.
  KesFlt Value(const Param* param, KesFlt otherwise) const;
  const BinaryTree& Tree(const Param& param) const;

  ParamRow Change(const Param& param);
  BinaryTree& Edit(const Param& param);  // the tree that belongs to the parameter

 private:
  int chain_;
  int copy_;
  ChangeNotes* notes_;
};

// Both copies of a chain's state. Between tries, chainStates.state names the current one.
class ChainCopies {
 public:
  explicit ChainCopies(int chain);
  ChainCopies(const ChainCopies&) = delete;  // the copies of the state write into its notes
  ChainCopies& operator=(const ChainCopies&) = delete;

  // Makes the other copy equal and current: the try changes it.
  void Begin();
  ChainState& Now() { return copies_[Current()]; }
  const ChainState& Now() const { return copies_[Current()]; }
  const ChainState& Before() const { return copies_[1 - Current()]; }
  const ChangeNotes& Notes() const { return notes_; }

  // Renews what follows from the changed values, and the relaxed clocks of changed trees.
  void RefreshDerived();

  // Sets the flags of divisions and nodes that the likelihood has to recompute for the changes.
  void FlagChanges();

  // A rejection makes the former copy current again.
  void Accept();
  void Reject();

 private:
  int Current() const;
  void ClearFlags();

  int chain_;
  ChangeNotes notes_;
  std::array<ChainState, 2> copies_;
};

// Makes the next evaluation of any chain compute everything.
void TouchAllPartitions();

}  // namespace kestrel
