#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Depths of single nodes in clock trees.
void Move_NodeSliderClock(Try& attempt);
void Move_LocalClock(Try& attempt);

}  // namespace kestrel
