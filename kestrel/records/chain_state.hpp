/*
 * Pairs a slot with one of its copies and passes both numbers to the lookups of a parameter's
 * values, events or tree. The object holds just these numbers; the spans and references it hands
 * out don't own what they show.
 */
#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// One copy of what a slot holds, to be read.
class ChainState {
 public:
  constexpr ChainState(int slot, int copy) : slot_(slot), copy_(copy) {}

  constexpr int Slot() const { return slot_; }
  constexpr int Copy() const { return copy_; }

  std::span<const KesFlt> Values(const Param& param) const {
    return GetParamVals(param, slot_, copy_);
  }
  std::span<const KesFlt> SubValues(const Param& param) const {
    return GetParamSubVals(param, slot_, copy_);
  }
  std::span<const int> IntValues(const Param& param) const {
    return GetParamIntVals(param, slot_, copy_);
  }
  std::span<const KesFlt> StdStateFreqs(const Param& param) const {
    return GetParamStdStateFreqs(param, slot_, copy_);
  }
  std::span<const BranchEvents> Events(const Param& param) const {
    return GetParamEvents(param, slot_, copy_);
  }
  // The first value, or `otherwise` when a division has no such parameter.
  KesFlt Value(const Param* param, KesFlt otherwise) const {
    // A parameter that exists must have at least one value, as the first is read without a test.
    return param == nullptr ? otherwise : Values(*param)[0];
  }
  const BinaryTree& Tree(const Param& param) const { return GetTree(param, slot_, copy_); }

 private:
  int slot_;
  int copy_;
};

// The copy is looked up once, here; the result doesn't follow a later change of chainStates.
inline ChainState CurrentState(int slot) { return {slot, chainStates.state[slot]}; }

}  // namespace kestrel
