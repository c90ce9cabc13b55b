#pragma once

#include <array>
#include <span>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/chain_state.hpp"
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

// A state that may be changed. Whatever is to be changed comes from Change or Edit, which note it:
// the notes say what to copy, which likelihoods to compute and which terms of the prior to renew.
// Start values need no notes.
class EditableState : public ChainState {
 public:
  EditableState(int slot, int copy, ChangeNotes* notes = nullptr)
      : ChainState(slot, copy), notes_(notes) {}

  ParamRow Change(const Param& param);
  BinaryTree& Edit(const Param& param);  // the tree that belongs to the parameter

 private:
  ChangeNotes* notes_;
};

// Both copies of the state in a slot. Between tries, chainStates.state names the current one.
class ChainCopies {
 public:
  explicit ChainCopies(int slot);
  ChainCopies(const ChainCopies&) = delete;  // the copies of the state write into its notes
  ChainCopies& operator=(const ChainCopies&) = delete;

  // Makes the other copy equal and current: the try changes it.
  void Begin();
  EditableState& Now() { return copies_[Current()]; }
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

  int slot_;
  ChangeNotes notes_;
  std::array<EditableState, 2> copies_;
};

// Makes the next evaluation of any state compute everything.
void TouchAllPartitions();

}  // namespace kestrel
