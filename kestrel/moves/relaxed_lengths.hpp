#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// After a change of branch lengths in a clock tree that keeps its topology: the relaxed clocks of
// the tree keep the rate of every branch and the events in their places, relative to the length.
// Adds what that means for the proposal ratio; aborts when an effective length gets out of range.
void KeepBranchRates(Try& attempt, const Param& brlens);

}  // namespace kestrel
