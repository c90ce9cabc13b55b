#pragma once

#include "marram/calling/calling_state.hpp"

namespace marram {

// The distance of the peaks over the whole trace, and their heights.
void MeasureSpacing(CallingState& state, bool verbose);

// Measures the spacing around each call and lowers its quality where the peaks stand unevenly,
// where it is low, and where its own peak is mixed or lopsided.
void RateCalls(CallingState& state);

// Sets each call's distance to the next one, and how likely no base is missing between the two.
void RateGaps(CallingState& state);

}  // namespace marram
