#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Branch lengths, and the depths of a clock tree as a whole.
void Move_BrLen(Try& attempt);
void Move_TreeLen(Try& attempt);
void Move_NodeSlider(Try& attempt);
void Move_TreeStretch(Try& attempt);

}  // namespace kestrel
