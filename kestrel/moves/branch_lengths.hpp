#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Branch lengths, and the depths of a clock tree as a whole.
void Move_BrLen(Try& attempt);
void Move_TreeLen(Try& attempt);
void Move_NodeSlider(Try& attempt);
void Move_TreeStretch(Try& attempt);

// The lengths that the prior of an unrooted tree's branches allows.
struct BranchRange {
  KesFlt min = kMinBranchLength;
  KesFlt max = kMaxBranchLength;

  bool Holds(KesFlt length) const { return length >= min && length <= max; }
};
BranchRange AllowedLengths(const Param& brlens);

// Multiplies the length of one branch, and adds to the proposal ratio.
void MultiplyLength(KesFlt& length, KesFlt lambda, const BranchRange& range, Try& attempt);

}  // namespace kestrel
