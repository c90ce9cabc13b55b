#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Topologies of clock trees.
void Move_ExtSPRClock(Try& attempt);
void Move_ExtSSClock(Try& attempt);
void Move_NNIClock(Try& attempt);
void Move_ParsSPRClock(Try& attempt);

}  // namespace kestrel
