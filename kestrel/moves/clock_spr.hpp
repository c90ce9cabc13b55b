#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Prunes and regrafts in strict-clock trees.
void Move_SPRClock(Try& attempt);

}  // namespace kestrel
