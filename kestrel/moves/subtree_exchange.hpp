#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Exchange subtrees of an unrooted tree, or move one to a random place.
void Move_ExtSS(Try& attempt);
void Move_RanSPR1(Try& attempt);
void Move_RanSPR2(Try& attempt);
void Move_RanSPR3(Try& attempt);
void Move_RanSPR4(Try& attempt);

}  // namespace kestrel
