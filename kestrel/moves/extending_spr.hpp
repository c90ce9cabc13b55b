#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Prune a subtree of an unrooted tree and walk its attachment away from the old place.
void Move_ExtSPR(Try& attempt);
void Move_ExtTBR(Try& attempt);
void Move_ExtTBR1(Try& attempt);
void Move_ExtTBR2(Try& attempt);
void Move_ExtTBR3(Try& attempt);
void Move_ExtTBR4(Try& attempt);

}  // namespace kestrel
