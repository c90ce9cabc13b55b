#pragma once

#include <span>
#include <vector>

#include "marram/calling/calling_state.hpp"

namespace marram {

// A place where the summed trace turns, or stays level for a while.
struct SlopeChange {
  bool isMaximum = false;
  int position = 0;
};

// Where the values turn from rising to falling or back. Level stretches are entered at their
// middle; the end of the values closes the list.
std::vector<SlopeChange> FindSlopeChanges(std::span<const float> values);

// Makes the summed trace and calls the base of each of its peaks, with probabilities and a first
// quality. Peaks that stand close together are looked at a second time with a narrower window.
void CallPeaks(CallingState& state, bool verbose);

}  // namespace marram
