#pragma once

#include "marram/calling/calling_state.hpp"

namespace marram {

// Adds calls where one base, or none, dominates over a stretch that has room for more peaks than
// were called. The calls stay in order of location.
void InsertMissingCalls(CallingState& state);

}  // namespace marram
