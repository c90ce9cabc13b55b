#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Rearrangements of unrooted trees that parsimony prefers.
void Move_ParsSPR(Try& attempt);
void Move_ParsEraser1(Try& attempt);

}  // namespace kestrel
