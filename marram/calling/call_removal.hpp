#pragma once

#include "marram/calling/calling_state.hpp"

namespace marram {

// Removes the calls that are more likely noise, or one half of a split peak, than a base of their
// own.
void RemoveSpuriousCalls(CallingState& state);

}  // namespace marram
